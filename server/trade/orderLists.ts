import { z } from 'zod'
import { foldForSearch } from '#model/textNormalization.ts'
import type { ProductHistoryLine } from '#model/goods.ts'
import { containsSql, inListSql } from '#server/data/search.ts'
import { accountNameSql } from '#server/ledger/documentReferences.ts'
import { versionSql } from '#server/ledger/documentNumbers.ts'
import { operatorIDFilter } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { int, dateTime, paging, withDefault, documentNumberFilter, storedNames, text } from '#server/requests/fields.ts'
import { post, type Call } from '#server/requests/http.ts'
import { pageReplyByDay, pageReply, selectTotals, betweenDates, type Condition, type ListQuery } from '#server/requests/listQuery.ts'
import type { DocumentKind } from '#server/trade/orders.ts'

/** The fields of all lists and totals of documents. Some endpoints use other names for the same thing, such as `Start` for `StartDate`. */
export const orderQuery = z.object({
  ...paging, UserID: int, OperatorID: int, OrderID: documentNumberFilter, Name: text, CustomerName: text, SupplierName: text,
  StoredNames: storedNames,
  StartDate: dateTime, EndDate: dateTime, Start: dateTime, End: dateTime,
  /** Only for purchases: 1 = arrived, 0 = on the way, -1 = all. */
  IsArrival: withDefault(-1, int),
})

type Asked = z.infer<typeof orderQuery>

const partyNameConditions = {
  CustomerName: `CustomerID in (select CustomerID from customer where StoreID = ? and ${containsSql('Name')})`,
  SupplierName: `SupplierID in (select SupplierID from supplier where StoreID = ? and ${containsSql('SupplierName')})`,
}

/**
 * Finds documents by the customer's or supplier's current name, or by the name stored in the document. `chineseNames` has
 * names such as 零售客户 that are stored in Chinese, but searched for in another language.
 */
export const createPartyNameCondition = ({ StoreID }: Call, party: DocumentKind['party'], searchText: string, chineseNames: readonly string[]): Condition =>
  [`${partyNameConditions[party]} or ${containsSql(party)} or ${inListSql(party)}`, StoreID, searchText, searchText, JSON.stringify(chineseNames)]

export const createOrderFilter = (
  call: Call,
  { Kind, party, seeAll }: Pick<DocumentKind, 'Kind' | 'party' | 'seeAll'>,
  asked: Asked,
  operator: number,
  date?: string,
) => {
  const OperatorID = operatorIDFilter(call, seeAll, operator)
  const name = asked.Name || asked.CustomerName || asked.SupplierName
  const [named, ...values] = createPartyNameCondition(call, party, foldForSearch(name), asked.StoredNames)
  return [
    ['StoreID = ?', call.StoreID],
    betweenDates(asked.StartDate || asked.Start, asked.EndDate || asked.End, date),
    OperatorID !== 0 && ['OperatorID = ?', OperatorID],
    asked.OrderID !== 0 && ['OrderID = ?', asked.OrderID],
    // The text may also be a document's number with its letters, as it is printed: XSD12.
    name !== '' && [`${named} or '${Kind}' || OrderID = ?`, ...values, name.trim().toUpperCase()],
  ] satisfies (Condition | false)[]
}

export const accountNameColumnSql = (table: string) => `${accountNameSql(`${table}.SettleAccountID`)} as SettleAccountName`

interface OrderList {
  path: string
  sumPath: string
  trade: DocumentKind
  right: number
  /** SQL for the amount that is added up over all documents. */
  sum?: string
  /**
   * The SQL source of the list, if it isn't just the table of these documents. `date` is the column for the chosen days, if
   * it isn't `OrderDate`.
   */
  source?: (call: Call) => Pick<ListQuery, 'from' | 'values'> & { columns: string, date?: string }
  /** A filter that only this kind of document has. */
  extraCondition?: (asked: Asked) => Condition | false
}

/** The endpoints for a list of documents and for its total. */
export const createOrderListRoutes = ({
  path, sumPath, trade, right,
  sum = 'TotalPriceFinal',
  source = () => ({ from: trade.orders, columns: '*' }),
  extraCondition = () => false,
}: OrderList) => {
  const buildQuery = (call: Call, asked: Asked, operator: number) => {
    const { date, ...place } = source(call)
    return { ...place, where: [...createOrderFilter(call, trade, asked, operator, date), extraCondition(asked)] }
  }
  return [
    post(path, orderQuery, (call, asked) => {
      const { columns, ...found } = buildQuery(call, asked, asked.OperatorID)
      return pageReplyByDay<{ OrderDate: string }>(call, {
        ...found, columns: `${columns}, ${accountNameColumnSql(trade.orders)}, ${versionSql(trade.orders, trade.Kind)}`,
      }, sum, asked)
    }, { right }),
    // For totals, the app sends the operator as `UserID`.
    post(sumPath, orderQuery, (call, asked) => done(selectTotals(call, {
      ...buildQuery(call, asked, asked.OperatorID || asked.UserID), columns: `round(total(${sum}), 2) as TotalPriceFinal`,
    })), { right }),
  ]
}

const sameDaySql = 'partition by substr(OrderDate, 1, 10)'

/** The sales, purchases or returns of one product, each with the quantity and amount of its whole day. */
export const createGoodsHistoryRoute = (path: string, { orders, lines, party, read, seeAll }: DocumentKind) =>
  post(`${path}/:store`, z.object({ ...paging, ProductID: int, StartDate: dateTime, EndDate: dateTime }), (call, asked) => {
    const OperatorID = operatorIDFilter(call, seeAll)
    return pageReply<ProductHistoryLine>(call, {
      columns: `OrderID, OrderProductID, OrderDate, ${party} as SupplierOrCustomerName,
        Spec, Price, Amount, ${lines}.TotalPrice, ${lines}.TotalPriceFinal, UnitID,
        round(sum(Amount) over (${sameDaySql}), 4) as DayAmount, round(sum(${lines}.TotalPriceFinal) over (${sameDaySql}), 2) as DayMoney`,
      from: `${lines} join ${orders} using (StoreID, OrderID)`,
      where: [
        ['StoreID = ? and ProductID = ?', call.StoreID, asked.ProductID],
        betweenDates(asked.StartDate, asked.EndDate),
        OperatorID !== 0 && ['OperatorID = ?', OperatorID],
      ],
      order: 'OrderDate desc, OrderID desc, OrderProductID',
    }, asked)
  }, { right: read })
