import type { Db } from '#server/data/db.ts'

const ignoredColumns = /^(OrderProductID|GeneralizeOfferOrderID|Version|RequestID|Created|Updated|UpdateDate|PasswordHash)$/

/**
 * The content of all records, to compare two stores. Leaves out what may differ between them, such as row ids, times and the
 * number of times that a record was saved.
 */
export const dumpRecords = (db: Db) => {
  const tables = db.all<{ name: string }>(`
    select name from sqlite_master
    where type = 'table' and name not like 'sqlite_%' and name not in ('answer', 'session', 'attempt', 'lastnumber')`)
  return Object.fromEntries(tables.map(({ name }) => {
    const keyColumns = db.all<{ name: string }>('select name from pragma_table_info(?) where pk = 1 and type = \'INTEGER\' collate nocase', name)
    const rows = db.all<Record<string, unknown>>(`select * from "${name}"`).filter(({ Kind, Units }) => Kind !== 'QC' && Units !== 0)
    return [name, rows
      .map(row => JSON.stringify(Object.entries(row).filter(([column, value]) => !ignoredColumns.test(column)
        && !(keyColumns.length === 1 && keyColumns[0]?.name === column)
        && !(typeof value === 'number' && value > 1e10))))
      .sort()
      .join('\n')]
  }))
}
