import { z } from 'zod'
import type { ReserveOrder, ReserveOrderInfo, ReserveOrderProduct } from '#model/reserve.ts'
import { Right } from '#model/rights.ts'
import { created, done, refuse } from '#server/answers.ts'
import { int, stamp } from '#server/fields.ts'
import { del, get, post, type Call } from '#server/http.ts'
import { takeNumber } from '#server/ledger/numbers.ts'
import { savePurchase } from '#server/purchases/saving.ts'
import { removeReservation } from '#server/reserve/saving.ts'
import { purchase } from '#server/trade/orders.ts'

/**
 * A supplier that keeps its own store in the system reserves goods for this one, its customer.
 * Until they have arrived, such a reservation stands among this store's purchases, under the
 * supplier's number and store. Any shop may take any name: a supplier is known by the mobile number
 * that its owner has proved, and that this store keeps with it.
 */
const reserved = `
  from customer join reserveorder on reserveorder.CustomerID = customer.CustomerID and reserveorder.StoreID = customer.StoreID
  join store on store.StoreID = reserveorder.StoreID
  join user as owner on owner.UserID = Creator and owner.Mobile <> ''
  join supplier on SupplierID = (select min(SupplierID) from supplier as known where known.StoreID = CustomerStoreID and owner.Mobile in (known.Mobile, known.Tel))
  where CustomerStoreID <> customer.StoreID and PurchaseOrderID = 0`

const columns = 'OrderDate, OperatorID, WarehouseID, SettleAccountID, ProductNames, Count, TotalPrice, TotalPriceFinal, Pay, Desc, SupplierID, SupplierName, IsArrival, IsReserveOrder'

const withReserved = `(
  select StoreID, StoreID as SellerID, OrderID, ${columns} from purchaseorder
  union all
  select CustomerStoreID, reserveorder.StoreID, OrderID, OrderDate, 0, 0, 0, ProductNames, Count, TotalPrice, TotalPriceFinal, EarnestMoney, Desc, SupplierID, SupplierName, 0, 1 ${reserved}
) as purchaseorder`

/** Where the list of purchases reads: most stores have no such supplier. */
export const purchaseSource = ({ db, StoreID }: Call) => db.get('select 1 from customer where CustomerStoreID = ?', StoreID)
  ? { from: withReserved, columns: '*, SellerID as StoreID' }
  : { from: 'purchaseorder', columns: '*' }

type Reserved = ReserveOrder & { SupplierName: string, SupplierID: number }

/** The reservation that a supplier's store took for this one. */
const reservedFor = ({ db, StoreID }: Call, OrderID: number, SellerID: number): ReserveOrderInfo & { ReserveOrder: Reserved } => {
  const ReserveOrder = db.get<Reserved>(`
    select reserveorder.*, SupplierName, SupplierID ${reserved} and CustomerStoreID = ? and reserveorder.StoreID = ? and OrderID = ?`, StoreID, SellerID, OrderID)
  ?? refuse('订单不存在，或已转为采购单')
  const ReserveOrderProducts = db.all<ReserveOrderProduct>(
    'select * from reserveorderproduct where StoreID = ? and OrderID = ? order by OrderProductID', SellerID, OrderID)
  return { ReserveOrder, ReserveOrderProducts }
}

/** The same goods in this store: by their barcode, else by name. */
const ownGoods = ({ db, StoreID }: Call, SellerID: number, { ProductID, ProductName }: ReserveOrderProduct) => db.get<{ ProductID: number }>(`
  select own.ProductID from product as own left join product as theirs on theirs.ProductID = ? and theirs.StoreID = ?
  where own.StoreID = ? and (own.BarCode <> '' and own.BarCode = theirs.BarCode or own.ProductName = ?)
  order by own.BarCode = theirs.BarCode desc`, ProductID, SellerID, StoreID, ProductName)?.ProductID ?? refuse('本店还没有货品“{}”，请先新建', -1, ProductName)

/** Turns goods that have arrived into a purchase, paid with the deposit. */
const convert = (call: Call, { ReserveOrder, ReserveOrderProducts }: ReturnType<typeof reservedFor>) => {
  const { db, StoreID, UserID, now } = call
  const { SupplierName, SupplierID, TotalPrice, TotalPriceFinal, EarnestMoney, Desc } = ReserveOrder
  const { SettleAccountID } = db.get<{ SettleAccountID: number }>('select SettleAccountID from settleaccount where StoreID = ? order by IsDefault desc', StoreID)
    ?? refuse('请先添加结算账户')
  const RequestID = call.entry?.name ?? ''
  const OrderID = takeNumber(call, purchase.Kind, RequestID)
  savePurchase(call, OrderID, {
    PurchaseOrder: {
      OrderID, Version: 0, SupplierID, SupplierName, OrderDate: stamp(now), WarehouseID: 0, SettleAccountID, OperatorID: UserID,
      TotalPrice, TotalPriceFinal, Pay: EarnestMoney, Desc, ExpressID: '', PurchaseOrderImg: '', PurchaseExpressFeeID: 0, IsArrival: 1,
    },
    PurchaseOrderProducts: ReserveOrderProducts.map(line => {
      const { ProductName, ProductPic, Spec = '', Amount, Price, TotalPrice, TotalPriceFinal, Desc } = line
      const ProductID = ownGoods(call, ReserveOrder.StoreID, line)
      return { OrderProductID: 0, ProductID, ProductName, ProductPic, BarCode: '', UnitID: 0, Spec, Amount, Price, TotalPrice, TotalPriceFinal, Desc }
    }),
    RequestID,
  })
  db.update('reserveorder', { PurchaseOrderID: OrderID }, { StoreID: ReserveOrder.StoreID, OrderID: ReserveOrder.OrderID })
  return OrderID
}

export const reservedRoutes = [
  get('/sales/reserveorder/:order/:store', call => done(reservedFor(call, Number(call.params.order), Number(call.params.store))), { right: Right.seePurchases }),

  post('/salesreserveordertopurchaseorder', z.object({ ReserveOrder: z.object({ OrderID: int, StoreID: int }) }), (call, { ReserveOrder: { OrderID, StoreID } }) =>
    created(convert(call, reservedFor(call, OrderID, StoreID))), { right: Right.editPurchases }),

  /** Calls an order off, as long as no money was paid for it. */
  del('/sales/reserveorder/:order/:store', call => {
    const { OrderID, StoreID, EarnestMoney } = reservedFor(call, Number(call.params.order), Number(call.params.store)).ReserveOrder
    if (EarnestMoney) refuse('该订单已付订金，请联系供应商取消', 205)
    removeReservation({ db: call.db, StoreID }, OrderID)
    return done()
  }, { right: Right.editPurchases }),
]
