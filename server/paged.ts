import type { Value } from '#server/db.ts'
import { limits, range } from '#server/fields.ts'
import type { Call } from '#server/http.ts'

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
  return {
    sql: `from ${from}${conditions.length ? ` where ${conditions.map(([sql]) => `(${sql})`).join(' and ')}` : ''}${group ? ` group by ${group}` : ''}`,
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

/** The answer of a paged list: one page of what matches, and how many rows match in all. */
export const pageOf = <Row>({ db }: Call, source: Source, asked: { Page: number, PageSize: number }) => {
  const { sql, values } = filtered(source)
  const { limit, offset } = limits(asked)
  return {
    ret: 200,
    Data: db.all<Row>(`select ${source.columns ?? '*'} ${sql} order by ${source.order ?? newestFirst} limit ? offset ?`, ...values, limit, offset),
    Amount: db.get<{ Rows: number }>(`select count(*) as Rows from (select 1 ${sql})`, ...values)?.Rows ?? 0,
  }
}

export const within = (from: string, to: string, column = 'OrderDate'): Condition => {
  const ends = range(from, to)
  return [`${column} between ? and ?`, ends.from, ends.to]
}
