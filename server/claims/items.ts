import { z } from 'zod'
import { defaultClaimTypes, type ExpensesInvoiceType } from '#model/claim.ts'
import { requireValidItemName, type ItemTable } from '#server/finance/itemTypes.ts'
import { everyone } from '#server/requests/access.ts'
import { done, refuse, saved } from '#server/requests/replies.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { int, text } from '#server/requests/fields.ts'
import { del, get, put, type Call } from '#server/requests/http.ts'

const claimItemTable: ItemTable = { table: 'expensesinvoicetype', name: 'Name' }

/** Ids below 100 are for the items that all stores have. */
export const claimItemTables = `
  create table if not exists expensesinvoicetype (
    ID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    Name text not null,
    Icon text not null default '1',
    unique (StoreID, Name)
  );
  insert into sqlite_sequence (name, seq) select 'expensesinvoicetype', 99
    where not exists (select 1 from sqlite_sequence where name = 'expensesinvoicetype');
  insert or ignore into expensesinvoicetype (ID, StoreID, Name, Icon)
    values ${defaultClaimTypes.map(([ID, Name, Icon]) => `(${ID}, 0, '${Name}', '${Icon}')`).join()};`

export const requireClaimItem = ({ db, StoreID }: Call, ID: number) =>
  db.get<ExpensesInvoiceType>('select * from expensesinvoicetype where ID = ? and StoreID in (0, ?)', ID, StoreID) ?? refuse('该项目不存在或已被删除')

const requireEditableItemID = (call: Call, ID: number) => requireClaimItem(call, ID).StoreID === 0 ? refuse('系统项目不可以删除/修改哦~') : ID

export const claimItemRoutes = [
  get('/expenses/invoice/type/list', ({ db, StoreID }) =>
    done(db.all<ExpensesInvoiceType>('select * from expensesinvoicetype where StoreID in (0, ?) order by ID', StoreID)), everyone),

  put('/expenses/invoice/type', z.object({ ID: int, Name: text, Icon: text }), (call, { Name, Icon, ...sent }) => {
    const ID = sent.ID ? requireEditableItemID(call, sent.ID) : earlierRecordID(call, claimItemTable.table)
    upsertRecord(call, claimItemTable.table, { ID }, { Name: requireValidItemName(call, claimItemTable, ID, Name), Icon: Icon || '1' })
    return saved()
  }, everyone),

  del('/expenses/invoice/type/:type', call => {
    const ID = requireEditableItemID(call, Number(call.params.type))
    if (call.db.get('select 1 from expensesinvoice where StoreID = ? and ExpensesInvoiceTypeID = ?', call.StoreID, ID)) refuse('报销单据项中存在此项')
    call.db.run('delete from expensesinvoicetype where ID = ?', ID)
    return done()
  }, everyone),
]
