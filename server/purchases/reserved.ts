import { z } from 'zod'
import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import { withoutGoods } from '#model/returns.ts'
import { Right } from '#model/rights.ts'
import { cents, round } from '#model/rounding.ts'
import { shareOut, sumOf } from '#server/data/amounts.ts'
import { bears } from '#server/goods/records.ts'
import { takeNumber, versionOf } from '#server/ledger/numbers.ts'
import { linkedCustomers } from '#server/parties/links.ts'
import { savePurchase } from '#server/purchases/saving.ts'
import { created, done, refuse } from '#server/requests/answers.ts'
import { checkVersion } from '#server/requests/edits.ts'
import { datedNow, int, stamp } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { removeReservation } from '#server/reserve/saving.ts'
import { due } from '#server/sales/fields.ts'
import { purchase, sale, salesReturn } from '#server/trade/orders.ts'

/** What of a delivery came back already: how many pieces, what they were worth, or what was given back. */
const back = (what: string) =>
  `(select total(${what}) from salesreturnorder as back where back.StoreID = sold.StoreID and back.SalesOrderID = sold.OrderID and back.SalesOrderID > 0)`

/** A delivery that stands in no purchase yet, as it is by now: what is asked for its goods and beside them, in money, and what was paid. */
interface Delivery extends Record<'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay', number> {
  OrderID: number
  OrderDate: string
}

/** Those of a reservation that have goods left. What card or points paid isn't asked for. */
const openDeliveries = ({ db }: Call, { StoreID, OrderID }: Pick<ReserveOrder, 'StoreID' | 'OrderID'>) => db.all<Delivery & { Left: number, Due: number }>(`
  select OrderID, OrderDate, SalesOtherIncome, round(Count - ${back('Count')}, 4) as Left,
    max(0, ${due} - ${back('TotalPriceFinal - CardPay - PointTransPrice')}) as Due, max(0, Pay + EarnestPay - ${back('Pay')}) as Pay
  from salesorder as sold where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0 and CustomerPurchaseID = 0`, StoreID, OrderID)
  .filter(({ Left }) => Left > 0)
  .map(({ OrderID, OrderDate, SalesOtherIncome, Due, Pay }): Delivery => {
    const fees = Math.min(SalesOtherIncome, Due)
    return { OrderID, OrderDate, TotalPriceFinal: cents(Due - fees), SalesOtherIncome: cents(fees), Pay: cents(Pay) }
  })

/** What the rest of a line costs. */
const toCome = 'iif(line.Amount > SendedAmount, round(TotalPrice - SendedTotalPrice, 2), 0)'

/** A reservation of a supplier's store, as it is stored there. */
interface Reserved extends ReserveOrder {
  SupplierID: number
  SupplierName: string
  /** When goods came last, if any did. */
  Delivered: string | null
  ToCome: number
}

/** What this store can take in of a reservation: what was delivered and not taken in yet, else what is still to come. */
interface Offer extends Reserved {
  SalesOtherIncome: number
  Pay: number
  deliveries: Delivery[]
}

const deliveriesOf = (what: string, which = '') =>
  `(select ${what} from salesorder as sold where sold.StoreID = reserveorder.StoreID and sold.ReserveOrderID = reserveorder.OrderID and sold.ReserveOrderID > 0 ${which})`

/**
 * A supplier that keeps its own store in the system reserves goods for this one, its customer. Until all of them were taken in, such a
 * reservation stands among this store's purchases, under the supplier's number and store. What was reserved before both knew one another,
 * or before this store began its books anew, is entered there by hand; and before the supplier's owner had proved his number, it may be somebody else's.
 */
const offersFor = (call: Call) => call.db.all<Reserved>(`
  select reserveorder.*, SupplierID, SupplierName, ${versionOf('reserveorder', 'XSDD')}, ${deliveriesOf('max(OrderDate)')} as Delivered,
    (select round(total(${toCome}), 2) from reserveorderproduct as line where line.StoreID = reserveorder.StoreID and line.OrderID = reserveorder.OrderID) as ToCome
  from ${linkedCustomers} cross join storelink on storelink.StoreID = CustomerStoreID and SellerID = seller.StoreID
    cross join store as own on own.StoreID = CustomerStoreID
    cross join reserveorder on reserveorder.CustomerID = customer.CustomerID and reserveorder.StoreID = seller.StoreID and reserveorder.Created >= max(Since, own.BookSince, owner.Proved)
  where CustomerStoreID = ? and seller.Status = 1 and PurchaseOrderID = 0 and (reserveorder.Status <> 2 or exists ${deliveriesOf('1', 'and CustomerPurchaseID = 0')})`, call.StoreID)
  .map((order): Offer => {
    const deliveries = openDeliveries(call, order)
    const all = (what: 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay') => cents(sumOf(deliveries, each => each[what]))
    return deliveries.length
      ? { ...order, deliveries, TotalPriceFinal: all('TotalPriceFinal'), SalesOtherIncome: all('SalesOtherIncome'), Pay: all('Pay') }
      : { ...order, deliveries, TotalPriceFinal: order.ToCome, SalesOtherIncome: 0, Pay: order.RemainEarnestMoney ?? 0 }
  })
  .filter(({ deliveries, Status }) => deliveries.length > 0 || Status !== 2)

/** It stands at the day on which goods came last, or are to come. */
const dayOf = ({ Delivered, DeliveryDate }: Reserved) => Delivered ?? DeliveryDate

const columns = ['OrderID', 'OrderDate', 'OperatorID', 'WarehouseID', 'SettleAccountID', 'ProductNames', 'Count', 'TotalPrice', 'TotalPriceFinal', 'SalesOtherIncome', 'Pay', 'Desc', 'SupplierID', 'SupplierName', 'IsArrival', 'IsReserveOrder']
const listed = ['StoreID', 'SellerID', 'ListedAt', ...columns]

const withOffers = `(
  select StoreID, StoreID as SellerID, OrderDate as ListedAt, ${columns.join()} from purchaseorder
  union all
  select ${listed.map(name => `value ->> '${name}'`).join()} from json_each(?1)
) as purchaseorder`

/** Where the list of purchases reads: few stores have a supplier for whom they wait. */
export const purchaseSource = (call: Call) => {
  const offers = offersFor(call)
  if (!offers.length) return { from: 'purchaseorder', columns: '*' }
  const today = stamp(call.now)
  const rows = offers.map(offer => {
    const OrderDate = dayOf(offer)
    // What is planned for later is listed today: nobody looks for purchases in the days to come.
    return { ...offer, StoreID: call.StoreID, SellerID: offer.StoreID, ListedAt: OrderDate < today ? OrderDate : today, OrderDate, OperatorID: 0, WarehouseID: 0, SettleAccountID: 0, IsArrival: 0, IsReserveOrder: 1 }
  })
  return { from: withOffers, columns: `SellerID as StoreID, ${columns.join()}`, date: 'ListedAt', values: [JSON.stringify(rows)] }
}

interface Line extends Pick<ReserveOrderProduct, 'ProductID' | 'ProductName' | 'ProductPic' | 'Amount' | 'Price' | 'TotalPrice' | 'TotalPriceFinal' | 'Desc'> {
  OrderProductID: number
  Spec: string
  /** Of the supplier's goods: each store has units of its own. */
  UnitName: string
  BarCode: string
}

/** The lines of a supplier's document, without what they cost him. */
const linesOf = ({ db }: Call, table: string, amounts: string, { StoreID, OrderID }: Pick<ReserveOrder, 'StoreID' | 'OrderID'>) => db.all<Line>(`
  select OrderProductID, line.ProductID, line.ProductName, line.ProductPic, line.Spec, line.Price, ${amounts}, line.Desc,
    coalesce(UnitName, '') as UnitName, coalesce(product.BarCode, '') as BarCode
  from ${table} as line left join product using (StoreID, ProductID) left join unit on unit.StoreID = line.StoreID and unit.UnitID = line.UnitID
  where line.StoreID = ? and OrderID = ? order by OrderProductID`, StoreID, OrderID).filter(({ Amount }) => Amount > 0)

/** What is left of the goods of a delivery, with what is asked for them. */
const goodsLeft = (call: Call, StoreID: number, { OrderID, TotalPriceFinal }: Delivery) => {
  const returned = call.db.all<Line>(`
    select line.ProductID, Spec, Price, Amount from ${salesReturn.orders} join ${salesReturn.lines} as line using (StoreID, OrderID)
    where StoreID = ? and SalesOrderID = ? and SalesOrderID > 0`, StoreID, OrderID)
  const sold = linesOf(call, sale.lines, 'line.Amount, TotalPrice, TotalPriceFinal', { StoreID, OrderID }).map(line => ({ ...line, Sold: line.Amount }))
  const left = withoutGoods(sold, returned)
  const shares = shareOut(TotalPriceFinal, left.map(line => line.TotalPriceFinal * line.Amount / line.Sold))
  return left.map(({ Sold, ...line }, place): Line => ({ ...line, TotalPrice: cents(line.TotalPrice * line.Amount / Sold), TotalPriceFinal: shares[place] ?? 0 }))
}

const rateOf = (lines: readonly Line[]) => {
  const [before = 0, after = 0] = (['TotalPrice', 'TotalPriceFinal'] as const).map(sum => sumOf(lines, line => line[sum]))
  return before ? round(after / before, 3) : 1
}

/** A purchase has one rate. Where its deliveries have several, or ask for more than their prices, these are what the goods really cost: so each can go back for its own. */
const atOneRate = (deliveries: readonly Line[][]) => {
  const lines = deliveries.flat()
  const rates = new Set(deliveries.map(rateOf))
  if (rates.size === 1 && Math.max(...rates) <= 1) return lines
  return lines.map(line => ({ ...line, Price: round(line.TotalPriceFinal / line.Amount, 4), TotalPrice: line.TotalPriceFinal }))
}

/**
 * A reservation as it can be taken in, at the day of the last delivery in it, and never at a day to come. Before the first
 * delivery that is the whole order; after it, what is still to come has to wait.
 */
const reservedFor = (call: Call, OrderID: number, SellerID: number, seen = 0) => {
  const { deliveries, ...order } = offersFor(call).find(offer => offer.OrderID === OrderID && offer.StoreID === SellerID) ?? refuse('订单不存在，或已转为采购单')
  checkVersion(call, order, seen)
  const lines = deliveries.length
    ? atOneRate(deliveries.map(delivery => goodsLeft(call, SellerID, delivery)))
    : linesOf(call, 'reserveorderproduct', `round(line.Amount - SendedAmount, 4) as Amount, ${toCome} as TotalPrice, ${toCome} as TotalPriceFinal`, order)
  const now = stamp(call.now)
  const last = deliveries.map(({ OrderDate }) => OrderDate).sort().at(-1) ?? now
  return {
    // Staff have three days from when it came, or was to come.
    order: { ...order, TotalPrice: cents(sumOf(lines, line => line.TotalPrice)), EarnestMoney: order.Pay, OrderDate: last < now ? last : now, DeliveryDate: dayOf(order) },
    lines, deliveries, isWaiting: order.Delivered !== null && !deliveries.length,
  }
}

/**
 * The same goods in this store: copied from the supplier's, else with their bar code, else with their name. Unit and specification have to
 * fit too. A copy that lists other ones stands for whichever of the supplier's sizes was chosen, unless there is a record of just that one.
 */
const ownGoods = ({ db, StoreID }: Call, { ProductID, ProductName, BarCode, Spec, UnitName }: Line) => {
  const known = db.all<{ ProductID: number, Fit: number, Spec: string }>(`
    select ProductID, Spec, case when CopiedFrom = ?2 then 1 when ${bears('?3')} then 2 when ProductName = ?4 then 3 end as Fit
    from product left join unit using (StoreID, UnitID)
    where StoreID = ?1 and Fit is not null and coalesce(UnitName, '') = ?5 and (Fit = 1 or Spec = ?6 or '' in (Spec, ?6)) order by Fit`, StoreID, ProductID, BarCode, ProductName, UnitName, Spec)
  const fitting = known.filter(goods => !Spec || !goods.Spec || goods.Spec === Spec)
  const isCopied = known[0]?.Fit === 1 && fitting[0]?.Fit !== 1
  const ofThisSize = fitting.filter(goods => goods.Spec === Spec)
  const [first, second] = !isCopied ? fitting : ofThisSize.length ? ofThisSize : known
  if (!first) return refuse('本店还没有货品“{}”（规格：{}，单位：{}），请先新建', -1, ProductName, Spec || '-', UnitName || '-')
  if (first.Fit === second?.Fit) refuse('本店有多个货品符合“{}”（规格：{}，单位：{}），请先修改', -1, ProductName, Spec || '-', UnitName || '-')
  return first.ProductID
}

/** Turns goods that have arrived into a purchase of its own, paid with what the supplier got for them. */
const convert = (call: Call, { order, lines, deliveries, isWaiting }: ReturnType<typeof reservedFor>) => {
  const { db, StoreID, UserID, now } = call
  if (isWaiting) refuse('供应商还没有发货，发货后才能入库')
  const { SupplierName, SupplierID, OrderDate, TotalPrice, TotalPriceFinal, Pay, Desc } = order
  const { SettleAccountID } = db.get<{ SettleAccountID: number }>('select SettleAccountID from settleaccount where StoreID = ? order by IsDefault desc', StoreID)
    ?? refuse('请先添加结算账户')
  // What was delivered since a first try comes on top of what that one took: its purchase stays.
  const OrderID = takeNumber(call, purchase.Kind)
  call.entry?.made.push({ table: 'posting', key: { StoreID, Kind: purchase.Kind, OrderID } })
  savePurchase(call, OrderID, {
    PurchaseOrder: {
      OrderID, Version: 0, SupplierID, SupplierName, OrderDate: datedNow(OrderDate, now), WarehouseID: 0, SettleAccountID, OperatorID: UserID,
      TotalPrice, TotalPriceFinal, Pay, Desc, ExpressID: '', PurchaseOrderImg: '', PurchaseExpressFeeID: 0, IsArrival: 1,
    },
    PurchaseOrderProducts: lines.map(line => {
      const { ProductName, ProductPic, Spec, Amount, Price, TotalPrice, TotalPriceFinal, Desc } = line
      return { OrderProductID: 0, ProductID: ownGoods(call, line), ProductName, ProductPic, BarCode: '', UnitID: 0, Spec, Amount, Price, TotalPrice, TotalPriceFinal, Desc }
    }),
    RequestID: '',
  }, order.SalesOtherIncome)
  const taken = { CustomerPurchaseID: OrderID, PurchaseStoreID: StoreID }
  for (const sold of deliveries) {
    db.update(sale.orders, taken, { StoreID: order.StoreID, OrderID: sold.OrderID })
    db.run(`update ${salesReturn.orders} set CustomerPurchaseID = ?, PurchaseStoreID = ? where StoreID = ? and SalesOrderID = ? and SalesOrderID > 0`, OrderID, StoreID, order.StoreID, sold.OrderID)
  }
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
