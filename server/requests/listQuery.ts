import type { DaySum, Reply } from '#model/reply.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import type { Value } from '#server/data/db.ts'
import { limitAndOffset, dateRange } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/** A part of a list's filter, with the values for its `?`. */
export type Condition = readonly [sql: string, ...values: Value[]]

export interface ListQuery {
  columns?: string
  from: string
  /** `false` stands for a filter that the request doesn't use. */
  where?: readonly (Condition | false)[]
  group?: string
  order?: string
  /** The values for ?1, ?2 and so on in `from`. */
  values?: readonly Value[]
}

const buildFilter = ({ from, where = [], group, values = [] }: ListQuery) => {
  const conditions = where.filter(condition => condition !== false)
  const matching = conditions.map(([sql]) => `(${sql})`).join(' and ')
  return {
    sql: `from ${from}${matching ? ` where ${matching}` : ''}${group ? ` group by ${group}` : ''}`,
    values: [...values, ...conditions.flatMap(([, ...bound]) => bound)],
  }
}

const newestFirst = 'OrderDate desc, OrderID desc'

export const selectTotals = <Row>({ db }: Call, source: ListQuery) => {
  const { sql, values } = buildFilter(source)
  return db.get<Row>(`select ${source.columns} ${sql}`, ...values)
}

export const selectAll = <Row>({ db }: Call, source: ListQuery) => {
  const { sql, values } = buildFilter(source)
  return db.all<Row>(`select ${source.columns ?? '*'} ${sql} order by ${source.order ?? newestFirst}`, ...values)
}

interface PageRequest {
  Page: number
  PageSize: number
}

const selectPage = <Row>({ db }: Call, source: ListQuery, page: PageRequest) => {
  const { sql, values } = buildFilter(source)
  const { limit, offset } = limitAndOffset(page)
  return db.all<Row>(
    `select ${source.columns ?? '*'} ${sql} order by ${source.order ?? newestFirst} limit ? offset ?`,
    ...values, limit, offset,
  )
}

/** One page of the matching rows. `Amount` is the number of all matching rows. */
export const pageReply = <Row>(call: Call, source: ListQuery, page: PageRequest) => {
  const { sql, values } = buildFilter(source)
  return {
    ret: 200,
    Data: selectPage<Row>(call, source, page),
    Amount: call.db.get<{ Rows: number }>(`select count(*) as Rows from (select 1 ${sql})`, ...values)?.Rows ?? 0,
  }
}

/**
 * Like `pageReply`, for documents that people look through day by day. Adds the sum of all matching documents, and the sum
 * of each day on the page.
 */
export const pageReplyByDay = <Row extends { OrderDate: string }>(call: Call, source: ListQuery, sum: string, page: PageRequest, date = 'OrderDate') => {
  const { sql, values } = buildFilter(source)
  // One query groups all matching rows by day. Their number and sum are then added up from the days.
  const days = call.db.all<DaySum>(
    `select substr(${date}, 1, 10) as Day, count(*) as Count, round(total(${sum}), 2) as Sum ${sql} group by 1`,
    ...values,
  )
  const Data = days.length ? selectPage<Row>(call, source, page) : []
  const shown = new Set(Data.map(({ OrderDate }) => OrderDate.slice(0, 10)))
  return {
    ret: 200,
    Data,
    Amount: sumOf(days, ({ Count }) => Count),
    Sum: cents(sumOf(days, ({ Sum }) => Sum)),
    Days: days.filter(({ Day }) => shown.has(Day)),
  } satisfies Reply<Row[]>
}

export const betweenDates = (from: string, to: string, column = 'OrderDate'): Condition => {
  const ends = dateRange(from, to)
  return [`${column} between ? and ?`, ends.from, ends.to]
}
