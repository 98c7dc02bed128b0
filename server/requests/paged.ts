import type { DaySum, Reply } from '#model/reply.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import type { Value } from '#server/data/db.ts'
import { limits, range } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/** A part of a list's filter, with the values that it binds. */
export type Condition = readonly [sql: string, ...values: Value[]]

export interface Source {
  columns?: string
  from: string
  /** Conditions that a request doesn't ask for are false. */
  where?: readonly (Condition | false)[]
  group?: string
  order?: string
  /** What `from` binds by number, from ?1 on. */
  values?: readonly Value[]
}

const filtered = ({ from, where = [], group, values = [] }: Source) => {
  const conditions = where.filter(condition => condition !== false)
  const matching = conditions.map(([sql]) => `(${sql})`).join(' and ')
  return {
    sql: `from ${from}${matching ? ` where ${matching}` : ''}${group ? ` group by ${group}` : ''}`,
    values: [...values, ...conditions.flatMap(([, ...bound]) => bound)],
  }
}

const newestFirst = 'OrderDate desc, OrderID desc'

/** Sums over everything that matches. */
export const totals = <Row>({ db }: Call, source: Source) => {
  const { sql, values } = filtered(source)
  return db.get<Row>(`select ${source.columns} ${sql}`, ...values)
}

/** Everything that matches. */
export const allOf = <Row>({ db }: Call, source: Source) => {
  const { sql, values } = filtered(source)
  return db.all<Row>(`select ${source.columns ?? '*'} ${sql} order by ${source.order ?? newestFirst}`, ...values)
}

interface Asked {
  Page: number
  PageSize: number
}

const rowsOf = <Row>({ db }: Call, source: Source, asked: Asked) => {
  const { sql, values } = filtered(source)
  const { limit, offset } = limits(asked)
  return db.all<Row>(
    `select ${source.columns ?? '*'} ${sql} order by ${source.order ?? newestFirst} limit ? offset ?`,
    ...values, limit, offset,
  )
}

/** The answer of a paged list: one page of what matches, and how many rows match in all. */
export const pageOf = <Row>(call: Call, source: Source, asked: Asked) => {
  const { sql, values } = filtered(source)
  return {
    ret: 200,
    Data: rowsOf<Row>(call, source, asked),
    Amount: call.db.get<{ Rows: number }>(`select count(*) as Rows from (select 1 ${sql})`, ...values)?.Rows ?? 0,
  }
}

/** The same for documents that people look through day by day: with the sum of all that match, and of each day on the page. */
export const pageByDay = <Row extends { OrderDate: string }>(call: Call, source: Source, sum: string, asked: Asked, date = 'OrderDate') => {
  const { sql, values } = filtered(source)
  // One look at everything that matches gives the days, and these all the rest.
  const days = call.db.all<DaySum>(
    `select substr(${date}, 1, 10) as Day, count(*) as Count, round(total(${sum}), 2) as Sum ${sql} group by 1`,
    ...values,
  )
  const Data = days.length ? rowsOf<Row>(call, source, asked) : []
  const shown = new Set(Data.map(({ OrderDate }) => OrderDate.slice(0, 10)))
  return {
    ret: 200,
    Data,
    Amount: sumOf(days, ({ Count }) => Count),
    Sum: cents(sumOf(days, ({ Sum }) => Sum)),
    Days: days.filter(({ Day }) => shown.has(Day)),
  } satisfies Reply<Row[]>
}

export const within = (from: string, to: string, column = 'OrderDate'): Condition => {
  const ends = range(from, to)
  return [`${column} between ? and ?`, ends.from, ends.to]
}
