import { z } from 'zod'
import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { bears } from '#server/goods/records.ts'
import { takeNumber, versionOf } from '#server/ledger/numbers.ts'
import { linkedCustomers } from '#server/parties/links.ts'
import { savePurchase } from '#server/purchases/saving.ts'
import { created, done, refuse } from '#server/requests/answers.ts'
import { checkVersion } from '#server/requests/edits.ts'
import { mayCorrect } from '#server/requests/entries.ts'
import { int, stamp } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { removeReservation } from '#server/reserve/saving.ts'
import { due } from '#server/sales/fields.ts'
import { purchase } from '#server/trade/orders.ts'

/** The deliveries of a reservation; those that this store has not taken in yet are `open`. */
const delivered = (what: string, open = false) => `(
  select ${what} from salesorder as sold
  where sold.StoreID = reserveorder.StoreID and ReserveOrderID = reserveorder.OrderID and ReserveOrderID > 0 ${open ? 'and CustomerPurchaseID = 0' : ''}
)`

/** What a supplier got of the money that he asks for. */
const paid = 'Pay + EarnestPay'

/**
 * A supplier that keeps its own store in the system reserves goods for this one, its customer. Until all of them were taken in, such a
 * reservation stands among this store's purchases, under the supplier's number and store. What was reserved before both knew one another,
 * or before this store began its books anew, is entered there by hand; and before the supplier's owner had proved his number, it may be somebody else's.
 */
const reserved = `
  from ${linkedCustomers} cross join storelink on storelink.StoreID = CustomerStoreID and SellerID = seller.StoreID
  cross join store as own on own.StoreID = CustomerStoreID
  cross join reserveorder on reserveorder.CustomerID = customer.CustomerID and reserveorder.StoreID = seller.StoreID and reserveorder.Created >= max(Since, own.BookSince, owner.Proved)
  where seller.Status = 1 and PurchaseOrderID = 0 and (reserveorder.Status <> 2 or ${delivered('count(*)', true)})`

/** It stands at the day on which goods came last, or are to come. */
const day = `coalesce(${delivered('max(OrderDate)')}, DeliveryDate)`

/** What the rest of a line costs. */
const toCome = 'iif(line.Amount > SendedAmount, round(TotalPrice - SendedTotalPrice, 2), 0)'

/** What was delivered and not taken in yet, else what is still to come. */
const amount = `coalesce(${delivered(`round(sum(${due}), 2)`, true)}, (
  select round(sum(${toCome}), 2)
  from reserveorderproduct as line where line.StoreID = reserveorder.StoreID and line.OrderID = reserveorder.OrderID
))`

const columns = 'OrderDate, OperatorID, WarehouseID, SettleAccountID, ProductNames, Count, TotalPrice, TotalPriceFinal, Pay, Desc, SupplierID, SupplierName, IsArrival, IsReserveOrder'

/** What is planned for later is listed today: nobody looks for purchases in the days to come. */
const withReserved = `(
  select StoreID, StoreID as SellerID, OrderDate as ListedAt, OrderID, ${columns} from purchaseorder
  union all
  select CustomerStoreID, reserveorder.StoreID, min(${day}, ?1), OrderID, ${day}, 0, 0, 0, ProductNames, Count, TotalPrice, ${amount},
    coalesce(${delivered(`round(sum(${paid}), 2)`, true)}, RemainEarnestMoney), Desc, SupplierID, SupplierName, 0, 1 ${reserved}
) as purchaseorder`

/** Where the list of purchases reads: most stores have no such supplier. */
export const purchaseSource = ({ db, StoreID, now }: Call) => db.get('select 1 from customer where CustomerStoreID = ? and CustomerStoreID > 0', StoreID)
  ? { from: withReserved, columns: `SellerID as StoreID, OrderID, ${columns}`, date: 'ListedAt', values: [stamp(now)] }
  : { from: 'purchaseorder', columns: '*' }

interface Line extends Pick<ReserveOrderProduct, 'ProductID' | 'ProductName' | 'ProductPic' | 'Amount' | 'Price' | 'TotalPrice' | 'TotalPriceFinal' | 'Desc'> {
  OrderProductID: number
  Spec: string
  /** Of the supplier's goods: each store has units of its own. */
  UnitName: string
  BarCode: string
}

interface Reserved extends ReserveOrder {
  SupplierName: string
  SupplierID: number
}

/** The lines of a supplier's documents, without what they cost him. */
const linesOf = ({ db }: Call, table: string, amounts: string, SellerID: number, OrderIDs: readonly number[]) => db.all<Line>(`
  select OrderProductID, line.ProductID, line.ProductName, line.ProductPic, line.Spec, line.Price, ${amounts}, line.Desc,
    coalesce(UnitName, '') as UnitName, coalesce(product.BarCode, '') as BarCode
  from ${table} as line left join product using (StoreID, ProductID) left join unit on unit.StoreID = line.StoreID and unit.UnitID = line.UnitID
  where line.StoreID = ? and OrderID in (select value from json_each(?)) order by OrderProductID`, SellerID, JSON.stringify(OrderIDs)).filter(({ Amount }) => Amount > 0)

/**
 * The reservation that a supplier's store took for this one, as it can be taken in: what was delivered and stands in no
 * purchase yet. Before the first delivery that is the whole order; after it, what is still to come has to wait.
 */
const reservedFor = (call: Call, OrderID: number, SellerID: number, seen = 0) => {
  const { db, StoreID } = call
  const order = db.get<Reserved>(`
    select reserveorder.*, ${day} as OrderDate, SupplierName, SupplierID, ${versionOf('reserveorder', 'XSDD')}
    ${reserved} and CustomerStoreID = ? and reserveorder.StoreID = ? and OrderID = ?`, StoreID, SellerID, OrderID)
  ?? refuse('订单不存在，或已转为采购单')
  checkVersion(call, order, seen)
  const sales = db.all<{ OrderID: number, CustomerPurchaseID: number, Due: number, Paid: number }>(
    `select OrderID, CustomerPurchaseID, ${due} as Due, ${paid} as Paid from salesorder where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0`, SellerID, OrderID)
  const deliveries = sales.filter(({ CustomerPurchaseID }) => !CustomerPurchaseID)
  const lines = deliveries.length
    ? linesOf(call, 'saleorderproduct', 'line.Amount, TotalPrice, TotalPriceFinal', SellerID, deliveries.map(sold => sold.OrderID))
    : linesOf(call, 'reserveorderproduct', `round(line.Amount - SendedAmount, 4) as Amount, ${toCome} as TotalPrice, ${toCome} as TotalPriceFinal`, SellerID, [OrderID])
  const TotalPrice = cents(sumOf(lines, line => line.TotalPrice))
  const money = deliveries.length
    ? { TotalPriceFinal: cents(sumOf(deliveries, ({ Due }) => Due)), EarnestMoney: cents(sumOf(deliveries, ({ Paid }) => Paid)) }
    : { TotalPriceFinal: TotalPrice, EarnestMoney: order.RemainEarnestMoney ?? 0 }
  return { order: { ...order, TotalPrice, ...money }, lines, deliveries, isWaiting: sales.length > 0 && !deliveries.length }
}

/** The same goods in this store: copied from the supplier's, else with their bar code, else with their name. Unit and specification have to fit too. */
const ownGoods = ({ db, StoreID }: Call, { ProductID, ProductName, BarCode, Spec, UnitName }: Line) => {
  const fitting = db.all<{ ProductID: number, Fit: number }>(`
    select ProductID, case when CopiedFrom = ?2 then 1 when ${bears('?3')} then 2 when ProductName = ?4 then 3 end as Fit
    from product left join unit using (StoreID, UnitID)
    where StoreID = ?1 and Fit is not null and coalesce(UnitName, '') = ?5 and (Spec = ?6 or '' in (Spec, ?6)) order by Fit limit 2`, StoreID, ProductID, BarCode, ProductName, UnitName, Spec)
  const [first, second] = fitting
  if (!first) return refuse('本店还没有货品“{}”（规格：{}，单位：{}），请先新建', -1, ProductName, Spec || '-', UnitName || '-')
  if (first.Fit === second?.Fit) refuse('本店有多个货品符合“{}”（规格：{}，单位：{}），请先修改', -1, ProductName, Spec || '-', UnitName || '-')
  return first.ProductID
}

/** Turns goods that have arrived into a purchase, paid with what the supplier got for them. */
const convert = (call: Call, { order, lines, deliveries, isWaiting }: ReturnType<typeof reservedFor>) => {
  const { db, StoreID, UserID, now } = call
  if (isWaiting) refuse('供应商还没有发货，发货后才能入库')
  const { SupplierName, SupplierID, TotalPrice, TotalPriceFinal, EarnestMoney, Desc } = order
  const { SettleAccountID } = db.get<{ SettleAccountID: number }>('select SettleAccountID from settleaccount where StoreID = ? order by IsDefault desc', StoreID)
    ?? refuse('请先添加结算账户')
  const RequestID = call.entry?.name ?? ''
  const OrderID = takeNumber(call, purchase.Kind, RequestID, mayCorrect(call, Right.editPurchases))
  savePurchase(call, OrderID, {
    PurchaseOrder: {
      OrderID, Version: 0, SupplierID, SupplierName, OrderDate: stamp(now), WarehouseID: 0, SettleAccountID, OperatorID: UserID,
      TotalPrice, TotalPriceFinal, Pay: EarnestMoney, Desc, ExpressID: '', PurchaseOrderImg: '', PurchaseExpressFeeID: 0, IsArrival: 1,
    },
    PurchaseOrderProducts: lines.map(line => {
      const { ProductName, ProductPic, Spec, Amount, Price, TotalPrice, TotalPriceFinal, Desc } = line
      return { OrderProductID: 0, ProductID: ownGoods(call, line), ProductName, ProductPic, BarCode: '', UnitID: 0, Spec, Amount, Price, TotalPrice, TotalPriceFinal, Desc }
    }),
    RequestID,
  })
  for (const sold of deliveries) db.update('salesorder', { CustomerPurchaseID: OrderID, PurchaseStoreID: StoreID }, { StoreID: order.StoreID, OrderID: sold.OrderID })
  if (!deliveries.length) db.update('reserveorder', { PurchaseOrderID: OrderID, PurchaseStoreID: StoreID }, { StoreID: order.StoreID, OrderID: order.OrderID })
  return OrderID
}

export const reservedRoutes = [
  get('/sales/reserveorder/:order/:store', call => {
    const { order, lines } = reservedFor(call, Number(call.params.order), Number(call.params.store))
    return done({ ReserveOrder: order, ReserveOrderProducts: lines })
  }, { right: Right.seePurchases }),

  post('/salesreserveordertopurchaseorder', z.object({ ReserveOrder: z.object({ OrderID: int, StoreID: int, Version: int }) }), (call, { ReserveOrder: { OrderID, StoreID, Version } }) =>
    created(convert(call, reservedFor(call, OrderID, StoreID, Version))), { right: Right.editPurchases }),

  /** Calls an order off, as long as no money was paid for it. */
  del('/sales/reserveorder/:order/:store', call => {
    const { OrderID, StoreID, EarnestMoney, Status } = reservedFor(call, Number(call.params.order), Number(call.params.store)).order
    if (Status) refuse('该订单已发货，不能删除')
    if (EarnestMoney) refuse('该订单已付订金，请联系供应商取消')
    removeReservation({ db: call.db, StoreID }, OrderID)
    return done()
  }, { right: Right.editPurchases }),
]
