import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'
import { equivalentBarCodes } from '#model/barCodes.ts'
import { folded, withoutUnseen } from '#model/textNormalization.ts'
import { cents } from '#model/rounding.ts'

export type Value = SQLInputValue | boolean | undefined
type Row = Record<string, unknown>

const bind = (value: unknown): SQLInputValue => {
  if (typeof value === 'boolean') return Number(value)
  if (typeof value === 'number' || typeof value === 'string' || typeof value === 'bigint' || value === null) return value
  if (value === undefined) return null
  throw new TypeError(`A ${typeof value} can't be stored`)
}

const isFailure = (error: unknown, errcode: number) => error instanceof Error && 'errcode' in error && error.errcode === errcode

/** Whether an error says that somebody else holds the data. */
export const isBusyError = (error: unknown) => isFailure(error, 5)

/** Whether an error says that there is no room left, be it for the data or for a file. */
export const isDiskFullError = (error: unknown) =>
  isFailure(error, 13) || error instanceof Error && 'code' in error && (error.code === 'ENOSPC' || error.code === 'EDQUOT')

/** The one way to the data: statements are prepared once and every value is bound. */
export const openDb = (file: string, { readOnly = false } = {}) => {
  // Another program may be at the data: a copy that is being made, or a second server.
  const sqlite = new DatabaseSync(file, { timeout: 5000, readOnly })
  // A document that was answered as saved survives a power cut.
  sqlite.exec('pragma journal_mode = wal; pragma synchronous = full; pragma foreign_keys = on')
  // Reports sort years of sales: that would fill the memory.
  sqlite.exec(`pragma temp_store = ${readOnly ? 'file' : 'memory'}`)
  // Reports find a busy month still in memory; at the counter the same few pages are asked for.
  sqlite.exec(`pragma cache_size = ${readOnly ? -32000 : -12000}`)
  // Without knowing how many rows are alike, queries on a large store take the wrong index.
  if (!readOnly) sqlite.exec('pragma optimize = 0x10002')
  sqlite.function('folded', { deterministic: true }, text => folded(String(text ?? '')))
  sqlite.function('withoutUnseen', { deterministic: true }, text => withoutUnseen(String(text)))
  sqlite.function('readAs', { deterministic: true }, code => JSON.stringify(equivalentBarCodes(String(code ?? ''))))
  sqlite.function('cents', { deterministic: true }, amount => cents(Number(amount)))
  // The Unix seconds of a local time. SQLite's own `utc` and `localtime` ask the system, and Windows knows no zone by its name.
  sqlite.function('instant', { deterministic: true }, time => Date.parse(String(time)) / 1000)
  const statements = new Map<string, StatementSync>()
  const columns = new Map<string, Set<string>>()

  const prepare = (sql: string) => {
    const known = statements.get(sql)
    if (known) return known
    const statement = sqlite.prepare(sql)
    statements.set(sql, statement)
    return statement
  }

  /** The columns of a table that a record fills. A name that the table doesn't know would be lost in silence, or reach the SQL. */
  const columnsOf = (table: string, row: Row) => {
    let known = columns.get(table)
    if (!known) {
      known = new Set(prepare('select name from pragma_table_info(?)').all(table).map(({ name }) => String(name)))
      columns.set(table, known)
    }
    const names = Object.keys(row).filter(name => row[name] !== undefined)
    for (const name of names) if (!known.has(name)) throw new TypeError(`The table ${table} has no column ${name}`)
    return names
  }

  let isDiskFull = false

  /** Whoever runs the server hears of a full disk once, until something could be written again. */
  const reportFullDisk = (isNow: boolean) => {
    if (isNow && !isDiskFull) console.error('The disk is full: nothing can be saved')
    isDiskFull = isNow
  }

  return {
    exec: (sql: string) => sqlite.exec(sql),
    all: <T>(sql: string, ...values: Value[]) => prepare(sql).all(...values.map(bind)) as T[],
    get: <T>(sql: string, ...values: Value[]) => prepare(sql).get(...values.map(bind)) as T | undefined,
    run: (sql: string, ...values: Value[]) => Number(prepare(sql).run(...values.map(bind)).changes),

    /** Writes what can wait until a full disk has room again: whoever only reads goes on reading. */
    tryRun: (sql: string, ...values: Value[]) => {
      const isPart = sqlite.isTransaction
      try {
        prepare(sql).run(...values.map(bind))
        if (!isPart) reportFullDisk(false)
      } catch (error) {
        if (isPart || !isDiskFullError(error)) throw error
        reportFullDisk(true)
      }
    },

    /** Whether the last that was written found no room. */
    isFull: () => isDiskFull,

    /** Adds a record and returns its row id. */
    insert: (table: string, row: object) => {
      const fields: Row = { ...row }
      const names = columnsOf(table, fields)
      const sql = `insert into ${table} (${names.map(name => `"${name}"`).join()}) values (${names.map(() => '?').join()})`
      return Number(prepare(sql).run(...names.map(name => bind(fields[name]))).lastInsertRowid)
    },

    /** Changes the record that has the key's values; returns how many there were. */
    update: (table: string, row: object, key: Record<string, Value>) => {
      const fields: Row = { ...row }
      const names = columnsOf(table, fields).filter(name => !(name in key))
      if (!names.length) return 0
      const keys = columnsOf(table, key)
      const sql = `update ${table} set ${names.map(name => `"${name}" = ?`).join()}
          where ${keys.map(name => `"${name}" = ?`).join(' and ')}`
      return Number(prepare(sql).run(...names.map(name => bind(fields[name])), ...keys.map(name => bind(key[name]))).changes)
    },

    /** All of it or nothing; inside another transaction it is part of that one. */
    transaction: <T>(work: () => T): T => {
      if (sqlite.isTransaction) return work()
      sqlite.exec(readOnly ? 'begin' : 'begin immediate')
      try {
        const result = work()
        sqlite.exec('commit')
        return result
      } catch (error) {
        // A full disk has ended it already.
        if (sqlite.isTransaction) sqlite.exec('rollback')
        if (isDiskFullError(error)) reportFullDisk(true)
        throw error
      }
    },
    close: () => sqlite.close(),
  }
}

export type Db = ReturnType<typeof openDb>

/** The tables that have a column: what holds for all of them needs no line for a new one. */
export const tablesWithColumn = (db: Db, column: string) => db.all<{ name: string }>(`
  select tables.name from pragma_table_list as tables join pragma_table_info(tables.name) as columns
  where tables.schema = 'main' and tables.type = 'table' and columns.name = ?`, column).map(({ name }) => name)
