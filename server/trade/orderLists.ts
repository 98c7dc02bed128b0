import { z } from 'zod'
import { folded } from '#model/folding.ts'
import type { ProductHistoryLine } from '#model/goods.ts'
import { holds, isAmong } from '#server/data/search.ts'
import { accountNamed } from '#server/ledger/named.ts'
import { versionOf } from '#server/ledger/numbers.ts'
import { operatorSeen } from '#server/requests/access.ts'
import { done } from '#server/requests/answers.ts'
import { int, moment, paging, preset, sought, storedNames, text } from '#server/requests/fields.ts'
import { post, type Call } from '#server/requests/http.ts'
import { pageByDay, pageOf, totals, within, type Condition, type Source } from '#server/requests/paged.ts'
import type { Trade } from '#server/trade/orders.ts'

/** The lists and sums of documents ask the same things under several names. */
export const orderQuery = z.object({
  ...paging, UserID: int, OperatorID: int, OrderID: sought, Name: text, CustomerName: text, SupplierName: text, StoredNames: storedNames,
  StartDate: moment, EndDate: moment, Start: moment, End: moment,
  /** -1 = all. */
  IsArrival: preset(-1, int),
})

type Asked = z.infer<typeof orderQuery>

const parties = {
  CustomerName: `CustomerID in (select CustomerID from customer where StoreID = ? and ${holds('Name')})`,
  SupplierName: `SupplierID in (select SupplierID from supplier where StoreID = ? and ${holds('SupplierName')})`,
}

/** The documents of whoever bears a name today, whatever he was called when they were written, and those that bear it themselves. */
export const billedTo = ({ StoreID }: Call, party: Trade['party'], wanted: string, stored: readonly string[]): Condition =>
  [`${parties[party]} or ${holds(party)} or ${isAmong(party)}`, StoreID, wanted, wanted, JSON.stringify(stored)]

export const orderFilter = (
  call: Call,
  { Kind, party, seeAll }: Pick<Trade, 'Kind' | 'party' | 'seeAll'>,
  asked: Asked,
  operator: number,
  date?: string,
) => {
  const OperatorID = operatorSeen(call, seeAll, operator)
  const name = asked.Name || asked.CustomerName || asked.SupplierName
  const [named, ...values] = billedTo(call, party, folded(name), asked.StoredNames)
  return [
    ['StoreID = ?', call.StoreID],
    within(asked.StartDate || asked.Start, asked.EndDate || asked.End, date),
    OperatorID !== 0 && ['OperatorID = ?', OperatorID],
    asked.OrderID !== 0 && ['OrderID = ?', asked.OrderID],
    // People also type a number as it is printed, with its letters.
    name !== '' && [`${named} or '${Kind}' || OrderID = ?`, ...values, name.trim().toUpperCase()],
  ] satisfies (Condition | false)[]
}

export const accountName = (table: string) => `${accountNamed(`${table}.SettleAccountID`)} as SettleAccountName`

interface OrderList {
  path: string
  sumPath: string
  trade: Trade
  right: number
  /** What the documents together come to. */
  sum?: string
  /**
   * Where the list reads, when it isn't just the documents' own table;
   * `date` is the day at which a document is looked for, if that isn't its own.
   */
  source?: (call: Call) => Pick<Source, 'from' | 'values'> & { columns: string, date?: string }
  /** A condition that only this kind of document knows. */
  further?: (asked: Asked) => Condition | false
}

/** A list of documents, with its own address for the sum. */
export const orderList = ({
  path, sumPath, trade, right,
  sum = 'TotalPriceFinal',
  source = () => ({ from: trade.orders, columns: '*' }),
  further = () => false,
}: OrderList) => {
  const matching = (call: Call, asked: Asked, operator: number) => {
    const { date, ...place } = source(call)
    return { ...place, where: [...orderFilter(call, trade, asked, operator, date), further(asked)] }
  }
  return [
    post(path, orderQuery, (call, asked) => {
      const { columns, ...found } = matching(call, asked, asked.OperatorID)
      return pageByDay<{ OrderDate: string }>(call, {
        ...found, columns: `${columns}, ${accountName(trade.orders)}, ${versionOf(trade.orders, trade.Kind)}`,
      }, sum, asked)
    }, { right }),
    // Here the phone names the operator as the user.
    post(sumPath, orderQuery, (call, asked) => done(totals(call, {
      ...matching(call, asked, asked.OperatorID || asked.UserID), columns: `round(total(${sum}), 2) as TotalPriceFinal`,
    })), { right }),
  ]
}

const day = 'partition by substr(OrderDate, 1, 10)'

/** In which documents goods were sold, bought or returned, each with what its whole day comes to. */
export const goodsHistory = (path: string, { orders, lines, party, read, seeAll }: Trade) =>
  post(`${path}/:store`, z.object({ ...paging, ProductID: int, StartDate: moment, EndDate: moment }), (call, asked) => {
    const OperatorID = operatorSeen(call, seeAll)
    return pageOf<ProductHistoryLine>(call, {
      columns: `OrderID, OrderProductID, OrderDate, ${party} as SupplierOrCustomerName,
        Spec, Price, Amount, ${lines}.TotalPrice, ${lines}.TotalPriceFinal, UnitID,
        round(sum(Amount) over (${day}), 4) as DayAmount, round(sum(${lines}.TotalPriceFinal) over (${day}), 2) as DayMoney`,
      from: `${lines} join ${orders} using (StoreID, OrderID)`,
      where: [
        ['StoreID = ? and ProductID = ?', call.StoreID, asked.ProductID],
        within(asked.StartDate, asked.EndDate),
        OperatorID !== 0 && ['OperatorID = ?', OperatorID],
      ],
      order: 'OrderDate desc, OrderID desc, OrderProductID',
    }, asked)
  }, { right: read })
