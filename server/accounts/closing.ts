import type { Db } from '#server/db.ts'

/** Whether a document of any store names a person as who made it. A new table needs no line here. */
const isNamed = (db: Db, UserID: number) =>
  db.all<{ name: string, column: string }>(`
    select tables.name, columns.name as column from pragma_table_list as tables join pragma_table_info(tables.name) as columns
    where tables.schema = 'main' and tables.type = 'table' and columns.name in ('OperatorID', 'Operator')`)
    .some(({ name, column }) => db.get(`select 1 from "${name}" where "${column}" = ? limit 1`, UserID))

/** Ends an account. Of whoever made documents that a store keeps, the name stays, and nothing else. */
export const closeAccount = (db: Db, UserID: number) => {
  const { UserName = '' } = db.get<{ UserName: string }>('select UserName from user where UserID = ?', UserID) ?? {}
  db.run('delete from user where UserID = ?', UserID)
  if (isNamed(db, UserID)) db.insert('user', { UserID, UserName, Status: 0, IsClosed: 1, Created: '' })
}

/** Once documents are erased, so are the names that stayed only for them. */
export const forgetNames = (db: Db) => {
  for (const { UserID } of db.all<{ UserID: number }>('select UserID from user where IsClosed = 1')) if (!isNamed(db, UserID)) db.run('delete from user where UserID = ?', UserID)
}
