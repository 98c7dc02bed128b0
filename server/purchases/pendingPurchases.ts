import type { ReserveOrder } from '#model/reserve.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { versionSql } from '#server/ledger/documentNumbers.ts'
import { knownSellersSql } from '#server/parties/storeLinks.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { amountDueSql } from '#server/sales/fields.ts'

/** What of a delivery came back already: how many pieces, what they were worth, or what was given back. */
const returnedTotalSql = (what: string) =>
  `(select total(${what}) from salesreturnorder as back
    where back.StoreID = sold.StoreID and back.SalesOrderID = sold.OrderID and back.SalesOrderID > 0)`

/** A delivery that stands in no purchase yet, as it is by now: what is asked for its goods and beside them, in money, and what was paid. */
export interface Delivery extends Record<'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay', number> {
  OrderID: number
  OrderDate: string
}

/** Those of a reservation that have goods left. What card or points paid isn't asked for. */
const findUnrecordedDeliveries = (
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

/** What the rest of a line costs. */
export const undeliveredTotalSql = 'iif(line.Amount > SendedAmount, round(TotalPrice - SendedTotalPrice, 2), 0)'

/** A reservation of a supplier's store, as it is stored there. */
interface SupplierReservation extends ReserveOrder {
  SupplierID: number
  SupplierName: string
  /** When goods came last, if any did. */
  Delivered: string | null
  ToCome: number
}

/** The same with what this store waits for: what was delivered and not taken in yet, else what is still to come. */
interface PendingPurchase extends SupplierReservation {
  SalesOtherIncome: number
  Pay: number
  deliveries: Delivery[]
}

/** Something about the deliveries of a reservation in a row. */
const deliveriesSql = (what: string, which = '') =>
  `(select ${what} from salesorder as sold
    where sold.StoreID = reserveorder.StoreID and sold.ReserveOrderID = reserveorder.OrderID and sold.ReserveOrderID > 0 ${which})`

/**
 * A supplier that keeps its own store in the system reserves goods for this one, its customer. Until all of them were taken in, such a
 * reservation stands among this store's purchases, under the supplier's number and store. What was reserved before both knew one another,
 * or before this store began its books anew, is entered there by hand;
 * and before the supplier's owner had proved his number, it may be somebody else's.
 */
export const findPendingPurchases = (call: Call) => call.db.all<SupplierReservation>(`
  select reserveorder.*, SupplierID, SupplierName, ${versionSql('reserveorder', 'XSDD')}, ${deliveriesSql('max(OrderDate)')} as Delivered,
    (select round(total(${undeliveredTotalSql}), 2) from reserveorderproduct as line
      where line.StoreID = reserveorder.StoreID and line.OrderID = reserveorder.OrderID) as ToCome
  from ${knownSellersSql('storelink')} cross join store as own on own.StoreID = pair.StoreID
    cross join customer on customer.StoreID = SellerID and CustomerStoreID = pair.StoreID and CustomerStoreID > 0
    cross join reserveorder on reserveorder.CustomerID = customer.CustomerID and reserveorder.StoreID = seller.StoreID
      and reserveorder.Created >= max(Since, own.BookSince, owner.Proved)
  where pair.StoreID = ? and seller.Status = 1 and PurchaseOrderID = 0
    and (reserveorder.Status <> 2 or exists ${deliveriesSql('1', 'and CustomerPurchaseID = 0')})`, call.StoreID)
  .map((order): PendingPurchase => {
    const deliveries = findUnrecordedDeliveries(call, order)
    const all = (what: 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay') => cents(sumOf(deliveries, each => each[what]))
    return deliveries.length
      ? { ...order, deliveries, TotalPriceFinal: all('TotalPriceFinal'), SalesOtherIncome: all('SalesOtherIncome'), Pay: all('Pay') }
      : { ...order, deliveries, TotalPriceFinal: order.ToCome, SalesOtherIncome: 0, Pay: order.RemainEarnestMoney ?? 0 }
  })
  .filter(({ deliveries, Status }) => deliveries.length > 0 || Status !== 2)

/** It stands at the day on which goods came last, or are to come. */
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

/** Where the list of purchases reads: few stores have a supplier for whom they wait. */
export const purchaseSource = (call: Call) => {
  const waiting = findPendingPurchases(call)
  if (!waiting.length) return { from: 'purchaseorder', columns: '*' }
  const today = stamp(call.now)
  const rows = waiting.map(order => {
    const OrderDate = deliveryDay(order)
    return {
      ...order, StoreID: call.StoreID, SellerID: order.StoreID,
      // What is planned for later is listed today: nobody looks for purchases in the days to come.
      ListedAt: OrderDate < today ? OrderDate : today, OrderDate,
      OperatorID: 0, WarehouseID: 0, SettleAccountID: 0, IsArrival: 0, IsReserveOrder: 1,
    }
  })
  return { from: purchasesAndPendingSql, columns: `SellerID as StoreID, ${columns.join()}`, date: 'ListedAt', values: [JSON.stringify(rows)] }
}
