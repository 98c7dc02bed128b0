import { DatabaseSync, type SQLInputValue, type StatementSync } from 'node:sqlite'
import { equivalentBarCodes } from '#model/barCodes.ts'
import { foldForSearch, removeInvisibleCharacters } from '#model/textNormalization.ts'
import { cents } from '#model/rounding.ts'

export type Value = SQLInputValue | boolean | undefined
type Row = Record<string, unknown>

const toSqlValue = (value: unknown): SQLInputValue => {
  if (typeof value === 'boolean') return Number(value)
  if (typeof value === 'number' || typeof value === 'string' || typeof value === 'bigint' || value === null) return value
  if (value === undefined) return null
  throw new TypeError(`A ${typeof value} can't be stored`)
}

const hasErrorCode = (error: unknown, errcode: number) => error instanceof Error && 'errcode' in error && error.errcode === errcode

/** Another program has locked the database. */
export const isBusyError = (error: unknown) => hasErrorCode(error, 5)

/** No space is left, for the database or for another file. */
export const isDiskFullError = (error: unknown) =>
  hasErrorCode(error, 13) || error instanceof Error && 'code' in error && (error.code === 'ENOSPC' || error.code === 'EDQUOT')

/** A request reads more than it may. */
export class ReadLimitError extends Error {}

/** Opens the database. Statements are prepared once, and all values are bound. */
export const openDb = (file: string, { readOnly = false } = {}) => {
  // Waits up to five seconds while another program has locked the database, such as a backup or a second server.
  const sqlite = new DatabaseSync(file, { timeout: 5000, readOnly })
  // With `synchronous = full`, a document that the phone shows as saved survives a power cut.
  sqlite.exec('pragma journal_mode = wal; pragma synchronous = full; pragma foreign_keys = on')
  // Reports run with `readOnly`. They sort years of sales, which could fill the memory.
  sqlite.exec(`pragma temp_store = ${readOnly ? 'file' : 'memory'}`)
  // The cache, in KiB. Reports keep a busy month in memory; all other requests need the same few pages again and again.
  sqlite.exec(`pragma cache_size = ${readOnly ? -32000 : -12000}`)
  // Measures the tables, otherwise queries on a large store use the wrong index.
  if (!readOnly) sqlite.exec('pragma optimize = 0x10002')

  /** Characters that the current request may still read. Outside of requests there is no limit. */
  let readableLength = Infinity
  const countRead = (length: number) => {
    readableLength -= length
    if (readableLength < 0) throw new ReadLimitError('A request reads too much')
  }

  sqlite.function('folded', { deterministic: true }, value => {
    const text = String(value ?? '')
    // Node keeps the text in memory until the whole statement has ended.
    countRead(text.length / 2)
    return foldForSearch(text)
  })
  sqlite.function('withoutUnseen', { deterministic: true }, text => removeInvisibleCharacters(String(text)))
  sqlite.function('readAs', { deterministic: true }, code => JSON.stringify(equivalentBarCodes(String(code ?? ''))))
  sqlite.function('cents', { deterministic: true }, amount => cents(Number(amount)))
  // Unix seconds of a local time. SQLite's own `utc` and `localtime` ask the system, and Windows doesn't know time zones by name.
  sqlite.function('instant', { deterministic: true }, time => Date.parse(String(time)) / 1000)
  const statements = new Map<string, StatementSync>()
  const columns = new Map<string, Set<string>>()

  const prepare = (sql: string) => {
    const prepared = statements.get(sql)
    if (prepared) return prepared
    const statement = sqlite.prepare(sql)
    statements.set(sql, statement)
    return statement
  }

  /** The columns for which the row has a value. Throws for a name that isn't a column: its value would be lost, or change the SQL. */
  const columnsOf = (table: string, row: Row) => {
    let tableColumns = columns.get(table)
    if (!tableColumns) {
      tableColumns = new Set(prepare('select name from pragma_table_info(?)').all(table).map(({ name }) => String(name)))
      columns.set(table, tableColumns)
    }
    const names = Object.keys(row).filter(name => row[name] !== undefined)
    for (const name of names) if (!tableColumns.has(name)) throw new TypeError(`The table ${table} has no column ${name}`)
    return names
  }

  /** Reads row by row. After an error it closes the statement: otherwise the next caller would get this error again. */
  const readRows = function* (sql: string, values: SQLInputValue[]) {
    const rows = prepare(sql).iterate(...values)
    try {
      yield* rows
    } finally {
      rows.return?.()
    }
  }

  const readRowsWithinLimit = (sql: string, values: SQLInputValue[]) => {
    const rows: Row[] = []
    for (const row of readRows(sql, values)) {
      // Even a row of numbers takes memory.
      countRead(50)
      for (const value of Object.values(row)) if (typeof value === 'string') countRead(value.length)
      rows.push(row)
    }
    return rows
  }

  let isDiskFull = false

  /** Logs a full disk only once, until something can be written again. */
  const reportFullDisk = (isFull: boolean) => {
    if (isFull && !isDiskFull) console.error('The disk is full: nothing can be saved')
    isDiskFull = isFull
  }

  return {
    exec: (sql: string) => sqlite.exec(sql),
    all: <T>(sql: string, ...values: Value[]) => {
      const bound = values.map(toSqlValue)
      return (readableLength === Infinity ? prepare(sql).all(...bound) : readRowsWithinLimit(sql, bound)) as T[]
    },
    /** For more rows than fit in memory. Run no other statement until the last one is read. */
    each: <T>(sql: string, ...values: Value[]) => readRows(sql, values.map(toSqlValue)) as Iterable<T>,
    get: <T>(sql: string, ...values: Value[]) => prepare(sql).get(...values.map(toSqlValue)) as T | undefined,
    run: (sql: string, ...values: Value[]) => Number(prepare(sql).run(...values.map(toSqlValue)).changes),

    /**
     * For writes that aren't important, such as when a session was last used: on a full disk they are skipped, so that
     * reading still works.
     */
    tryRun: (sql: string, ...values: Value[]) => {
      const isPart = sqlite.isTransaction
      try {
        prepare(sql).run(...values.map(toSqlValue))
        if (!isPart) reportFullDisk(false)
      } catch (error) {
        if (isPart || !isDiskFullError(error)) throw error
        reportFullDisk(true)
      }
    },

    /** Whether the last write failed because the disk was full. */
    isFull: () => isDiskFull,

    /** Returns the id of the new row. */
    insert: (table: string, row: object) => {
      const fields: Row = { ...row }
      const names = columnsOf(table, fields)
      const sql = `insert into ${table} (${names.map(name => `"${name}"`).join()}) values (${names.map(() => '?').join()})`
      return Number(prepare(sql).run(...names.map(name => toSqlValue(fields[name]))).lastInsertRowid)
    },

    /** Updates the rows that match `key`, and returns how many there were. */
    update: (table: string, row: object, key: Record<string, Value>) => {
      const fields: Row = { ...row }
      const names = columnsOf(table, fields).filter(name => !(name in key))
      if (!names.length) return 0
      const keys = columnsOf(table, key)
      const sql = `update ${table} set ${names.map(name => `"${name}" = ?`).join()}
          where ${keys.map(name => `"${name}" = ?`).join(' and ')}`
      return Number(prepare(sql).run(...names.map(name => toSqlValue(fields[name])), ...keys.map(name => toSqlValue(key[name]))).changes)
    },

    /** Runs a request that may read so many characters. Above that it throws a `ReadLimitError`. */
    limitReads: <T>(maxLength: number, request: () => T): T => {
      readableLength = maxLength
      try {
        return request()
      } finally {
        readableLength = Infinity
      }
    },

    /** Saves either everything or nothing. Inside another transaction it is a part of that one. */
    transaction: <T>(work: () => T): T => {
      if (sqlite.isTransaction) return work()
      sqlite.exec(readOnly ? 'begin' : 'begin immediate')
      try {
        const result = work()
        sqlite.exec('commit')
        return result
      } catch (error) {
        // On a full disk SQLite has already rolled back.
        if (sqlite.isTransaction) sqlite.exec('rollback')
        if (isDiskFullError(error)) reportFullDisk(true)
        throw error
      }
    },
    close: () => sqlite.close(),
  }
}

export type Db = ReturnType<typeof openDb>

/** For rules about all tables with this column, so that they include tables that are added later. */
export const tablesWithColumn = (db: Db, column: string) => db.all<{ name: string }>(`
  select tables.name from pragma_table_list as tables join pragma_table_info(tables.name) as columns
  where tables.schema = 'main' and tables.type = 'table' and columns.name = ?`, column).map(({ name }) => name)
