import type { ReserveOrder } from '#model/reserve.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { versionSql } from '#server/ledger/documentNumbers.ts'
import { mutualStorePairsSql } from '#server/parties/storeLinks.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { amountDueSql } from '#server/sales/fields.ts'

/** SQL for a total over all returns of a delivery, such as their quantity or amount. */
const returnedTotalSql = (expression: string) =>
  `(select total(${expression}) from salesreturnorder as back
    where back.StoreID = sold.StoreID and back.SalesOrderID = sold.OrderID and back.SalesOrderID > 0)`

/**
 * A delivery from the supplier's own store that this store hasn't copied into a purchase yet. Returns are already deducted,
 * and what card or points paid. `SalesOtherIncome` is freight and other fees.
 */
export interface Delivery extends Record<'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay', number> {
  OrderID: number
  OrderDate: string
}

/** The deliveries of a reservation that aren't in a purchase yet, and have products left after their returns. */
const findDeliveriesWithoutPurchase = (
  { db }: Call,
  { StoreID, OrderID }: Pick<ReserveOrder, 'StoreID' | 'OrderID'>,
) => db.all<Delivery & { Left: number, Due: number }>(`
  select OrderID, OrderDate, SalesOtherIncome, round(Count - ${returnedTotalSql('Count')}, 4) as Left,
    max(0, ${amountDueSql} - ${returnedTotalSql('TotalPriceFinal - CardPay - PointTransPrice')}) as Due, max(0, Pay + EarnestPay - ${returnedTotalSql('Pay')}) as Pay
  from salesorder as sold where StoreID = ? and ReserveOrderID = ? and ReserveOrderID > 0 and CustomerPurchaseID = 0`, StoreID, OrderID)
  .filter(({ Left }) => Left > 0)
  .map(({ OrderID, OrderDate, SalesOtherIncome, Due, Pay }): Delivery => {
    const fees = Math.min(SalesOtherIncome, Due)
    return { OrderID, OrderDate, TotalPriceFinal: cents(Due - fees), SalesOtherIncome: cents(fees), Pay: cents(Pay) }
  })

/** SQL for the price of what is still to be delivered of a reserved line. */
export const undeliveredTotalSql = 'iif(line.Amount > SendedAmount, round(TotalPrice - SendedTotalPrice, 2), 0)'

/** A reservation in the supplier's own store, made for this store. */
interface SupplierReservation extends ReserveOrder {
  SupplierID: number
  SupplierName: string
  /** The date of the last delivery. */
  Delivered: string | null
  ToCome: number
}

/**
 * A supplier's reservation that this store can copy into a purchase. Its amounts are those of the deliveries that aren't in
 * a purchase yet. If there are none, they are those of what is still to come.
 */
interface PendingPurchase extends SupplierReservation {
  SalesOtherIncome: number
  Pay: number
  deliveries: Delivery[]
}

/** SQL for a value from the deliveries of a reservation. */
const selectFromDeliveriesSql = (expression: string, condition = '') =>
  `(select ${expression} from salesorder as sold
    where sold.StoreID = reserveorder.StoreID and sold.ReserveOrderID = reserveorder.OrderID and sold.ReserveOrderID > 0 ${condition})`

/**
 * Reservations that suppliers with their own store in this system hold for this store. They appear in the list of purchases,
 * with the supplier's number and store, until all products are copied into purchases. Leaves out what was reserved before
 * the two stores were linked, or before this store erased its data: people enter that by hand. Also leaves out what was
 * reserved before the supplier's owner proved their phone number, since it may come from a stranger.
 */
export const findReservationsWithoutPurchase = (call: Call) => call.db.all<SupplierReservation>(`
  select reserveorder.*, substr(ProductNames, 1, 1000) as ProductNames, SupplierID, SupplierName, ${versionSql('reserveorder', 'XSDD')}, ${selectFromDeliveriesSql('max(OrderDate)')} as Delivered,
    (select round(total(${undeliveredTotalSql}), 2) from reserveorderproduct as line
      where line.StoreID = reserveorder.StoreID and line.OrderID = reserveorder.OrderID) as ToCome
  from ${mutualStorePairsSql('storelink')} cross join store as own on own.StoreID = pair.StoreID
    cross join customer on customer.StoreID = SellerID and CustomerStoreID = pair.StoreID and CustomerStoreID > 0
    cross join reserveorder on reserveorder.CustomerID = customer.CustomerID and reserveorder.StoreID = seller.StoreID
      and reserveorder.Created >= max(Since, own.BookSince, owner.Proved)
  where pair.StoreID = ? and seller.Status = 1 and PurchaseOrderID = 0
    and (reserveorder.Status <> 2 or exists ${selectFromDeliveriesSql('1', 'and CustomerPurchaseID = 0')})`, call.StoreID)
  .map((order): PendingPurchase => {
    const deliveries = findDeliveriesWithoutPurchase(call, order)
    const sumDeliveries = (field: 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay') => cents(sumOf(deliveries, each => each[field]))
    return deliveries.length
      ? { ...order, deliveries, TotalPriceFinal: sumDeliveries('TotalPriceFinal'), SalesOtherIncome: sumDeliveries('SalesOtherIncome'), Pay: sumDeliveries('Pay') }
      : { ...order, deliveries, TotalPriceFinal: order.ToCome, SalesOtherIncome: 0, Pay: order.RemainEarnestMoney ?? 0 }
  })
  .filter(({ deliveries, Status }) => deliveries.length > 0 || Status !== 2)

/** The day of the last delivery, or the planned one if there was none. */
export const deliveryDay = ({ Delivered, DeliveryDate }: SupplierReservation) => Delivered ?? DeliveryDate

const columns = [
  'OrderID', 'OrderDate', 'OperatorID', 'WarehouseID', 'SettleAccountID', 'ProductNames', 'Count',
  'TotalPrice', 'TotalPriceFinal', 'SalesOtherIncome', 'Pay', 'Desc', 'SupplierID', 'SupplierName', 'IsArrival', 'IsReserveOrder',
]
const listedColumns = ['StoreID', 'SellerID', 'ListedAt', ...columns]

const purchasesAndPendingSql = `(
  select StoreID, StoreID as SellerID, OrderDate as ListedAt, ${columns.join()} from purchaseorder
  union all
  select ${listedColumns.map(name => `value ->> '${name}'`).join()} from json_each(?1)
) as purchaseorder`

/**
 * What the list of purchases reads: the purchases, and the reservations in suppliers' own stores. Few stores have such
 * reservations, so most read only their own table.
 */
export const createPurchaseListSource = (call: Call) => {
  const waiting = findReservationsWithoutPurchase(call)
  if (!waiting.length) return { from: 'purchaseorder', columns: '*' }
  const today = stamp(call.now)
  const rows = waiting.map(order => {
    const OrderDate = deliveryDay(order)
    return {
      ...order, StoreID: call.StoreID, SellerID: order.StoreID,
      // Deliveries that are planned for later are listed under today, since users don't look for purchases under future dates.
      ListedAt: OrderDate < today ? OrderDate : today, OrderDate,
      OperatorID: 0, WarehouseID: 0, SettleAccountID: 0, IsArrival: 0, IsReserveOrder: 1,
    }
  })
  return { from: purchasesAndPendingSql, columns: `SellerID as StoreID, ${columns.join()}`, date: 'ListedAt', values: [JSON.stringify(rows)] }
}
