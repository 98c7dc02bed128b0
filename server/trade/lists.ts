import { z } from 'zod'
import type { ProductHistoryLine } from '#model/goods.ts'
import type { Value } from '#server/db.ts'
import { containing, int, limits, moment, paging, preset, range, text } from '#server/fields.ts'
import { done, may, post, type Call } from '#server/http.ts'
import type { Trade } from '#server/trade/orders.ts'

/** A part of a list's filter, with the values that it binds. */
export type Condition = readonly [sql: string, ...values: Value[]]

interface Source {
  columns?: string
  from: string
  /** Conditions that a request doesn't ask for are false. */
  where: readonly (Condition | false)[]
  group?: string
  order?: string
}

const filtered = ({ from, where, group }: Source) => {
  const conditions = where.filter(condition => condition !== false)
  return {
    sql: `from ${from} where ${conditions.map(([sql]) => `(${sql})`).join(' and ')}${group ? ` group by ${group}` : ''}`,
    values: conditions.flatMap(([, ...values]) => values),
  }
}

const newestFirst = 'OrderDate desc, OrderID desc'

/** Sums over everything that matches. */
export const totals = <Row>({ db }: Call, source: Source) => {
  const { sql, values } = filtered(source)
  return db.get<Row>(`select ${source.columns} ${sql}`, ...values)
}

/** One page of what matches, and how many rows match in all. */
export const pageOf = <Row>(call: Call, source: Source, asked: { Page: number, PageSize: number }) => {
  const { sql, values } = filtered(source)
  const { limit, offset } = limits(asked)
  return {
    rows: call.db.all<Row>(`select ${source.columns ?? '*'} ${sql} order by ${source.order ?? newestFirst} limit ? offset ?`, ...values, limit, offset),
    Amount: call.db.get<{ Rows: number }>(`select count(*) as Rows from (select 1 ${sql})`, ...values)?.Rows ?? 0,
  }
}

export const within = (from: string, to: string, column = 'OrderDate'): Condition => {
  const ends = range(from, to)
  return [`${column} between ? and ?`, ends.from, ends.to]
}

/** The lists and sums of documents ask the same things under several names. */
export const orderQuery = z.object({
  ...paging, UserID: int, OperatorID: int, OrderID: int, Name: text, CustomerName: text, SupplierName: text,
  StartDate: moment, EndDate: moment, Start: moment, End: moment,
  /** -1 = all. */
  IsArrival: preset(-1, int),
})

type Asked = z.infer<typeof orderQuery>

/** Whoever may not see everybody's documents sees the own ones, whatever the phone asks for. */
export const operatorSeen = (call: Call, seeAll: number, asked: number) => may(call, seeAll) ? asked : call.UserID

export const orderFilter = (call: Call, { Kind, party }: Pick<Trade, 'Kind' | 'party'>, seeAll: number, asked: Asked, operator: number) => {
  const OperatorID = operatorSeen(call, seeAll, operator)
  const name = asked.Name || asked.CustomerName || asked.SupplierName
  return [
    ['StoreID = ?', call.StoreID],
    within(asked.StartDate || asked.Start, asked.EndDate || asked.End),
    OperatorID !== 0 && ['OperatorID = ?', OperatorID],
    asked.OrderID !== 0 && ['OrderID = ?', asked.OrderID],
    // People also type a number as it is printed, with its letters.
    name !== '' && [`${party} like ? escape '\\' or '${Kind}' || OrderID = ?`, containing(name), name.trim().toUpperCase()],
  ] satisfies (Condition | false)[]
}

export const accountName = (table: string) =>
  `(select SettleAccountName from settleaccount where settleaccount.SettleAccountID = ${table}.SettleAccountID) as SettleAccountName`

interface OrderList {
  path: string
  sumPath: string
  trade: Trade
  seeAll: number
  /** Where the list reads, when it isn't just the documents' own table. */
  source?: (call: Call) => { from: string, columns: string }
  /** A condition that only this kind of document knows. */
  further?: (asked: Asked) => Condition | false
}

/** A list of documents, with its own address for the sum. */
export const orderList = ({ path, sumPath, trade, seeAll, source = () => ({ from: trade.orders, columns: '*' }), further = () => false }: OrderList) => {
  const matching = (call: Call, asked: Asked, operator: number) =>
    ({ ...source(call), where: [...orderFilter(call, trade, seeAll, asked, operator), further(asked)] })
  return [
    post(path, orderQuery, (call, asked) => {
      const { columns, ...found } = matching(call, asked, asked.OperatorID)
      const { rows, Amount } = pageOf(call, { ...found, columns: `${columns}, ${accountName(trade.orders)}` }, asked)
      return { ...done(rows), Amount }
    }),
    // Here the phone names the operator as the user.
    post(sumPath, orderQuery, (call, asked) => done(totals(call, {
      ...matching(call, asked, asked.OperatorID || asked.UserID), columns: 'round(total(TotalPriceFinal), 2) as TotalPriceFinal',
    }))),
  ]
}

/** In which documents goods were sold, bought or returned. */
export const goodsHistory = (path: string, { orders, lines, party }: Trade, seeAll: number) =>
  post(`${path}/:store`, z.object({ ...paging, ProductID: int, StartDate: moment, EndDate: moment }), (call, asked) => {
    const OperatorID = operatorSeen(call, seeAll, 0)
    const { rows, Amount } = pageOf<ProductHistoryLine>(call, {
      columns: `OrderID, OrderDate, ${party} as SupplierOrCustomerName, Price, Amount, ${lines}.TotalPrice, ${lines}.TotalPriceFinal, UnitID`,
      from: `${lines} join ${orders} using (StoreID, OrderID)`,
      where: [
        ['StoreID = ? and ProductID = ?', call.StoreID, asked.ProductID],
        within(asked.StartDate, asked.EndDate),
        OperatorID !== 0 && ['OperatorID = ?', OperatorID],
      ],
    }, asked)
    return { ...done(rows), Amount }
  })
