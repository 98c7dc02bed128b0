import { z } from 'zod'
import { maxLength } from '#model/textLimits.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { checkNameIsUnique, upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { int, text } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'

/** A table with items; `name` is the column with their names. Items of store 0 exist in all stores. */
export interface ItemTable {
  table: string
  name: string
}

/** Returns the trimmed name. Refuses one that is too long or already in use. */
export const requireValidItemName = (call: Call, { table, name }: ItemTable, itemID: number, typed: string) => {
  const trimmed = typed.trim() || refuse('名称不能为空')
  const limit = maxLength('itemName')
  if (trimmed.length > limit) refuse('内容太长，最多{}个字', -1, limit)
  checkNameIsUnique(call, table, name, trimmed, itemID)
  return trimmed
}

/** The items to choose from for other incomes, or for other expenses. */
interface ItemType extends ItemTable {
  table: 'incometype' | 'expendituretype'
  ID: 'IncomeTypeID' | 'ExpenditureTypeID'
  name: 'IncomeTypeName' | 'ExpenditureTypeName'
  /** The table of the documents that use these items. */
  orders: 'otherincome' | 'otherexpenditure'
}

const incomeType: ItemType = {
  table: 'incometype', ID: 'IncomeTypeID', name: 'IncomeTypeName', orders: 'otherincome',
}

const expenseType: ItemType = {
  table: 'expendituretype', ID: 'ExpenditureTypeID', name: 'ExpenditureTypeName', orders: 'otherexpenditure',
}

/** The ids begin at 3, since reports use 1 for products and 2 for debts. */
const createItemTypeTableSql = ({ table, ID, name }: ItemType) => `
  create table if not exists ${table} (
    ${ID} integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    ${name} text not null,
    Icon text not null default '1',
    unique (StoreID, ${name})
  );
  insert into sqlite_sequence (name, seq) select '${table}', 2 where not exists (select 1 from sqlite_sequence where name = '${table}');`

export const itemTypeTables = createItemTypeTableSql(incomeType) + createItemTypeTableSql(expenseType)

const sentItemType = z.object({ IncomeTypeID: int, IncomeTypeName: text, ExpenditureTypeID: int, ExpenditureTypeName: text, Icon: text })

const createItemTypeRoutes = (kind: ItemType) => {
  const { table, ID, name, orders } = kind
  return [
    get(`/${table}s`, ({ db, StoreID }) => done(db.all(`select * from ${table} where StoreID = ? order by ${ID}`, StoreID)), everyone),

    post(`/${table}`, sentItemType, (call, type) => {
      const before = earlierRecordID(call, table)
      return created(upsertRecord(call, table, { [ID]: before }, {
        [name]: requireValidItemName(call, kind, before, type[name]), Icon: type.Icon || '1',
      }))
    }, everyone),

    put(`/${table}`, sentItemType, (call, type) => {
      const row = { [name]: requireValidItemName(call, kind, type[ID], type[name]), Icon: type.Icon || '1' }
      return call.db.update(table, row, { StoreID: call.StoreID, [ID]: type[ID] }) ? saved() : refuse('该项目不存在或已被删除')
    }, everyone),

    del(`/${table}/:type`, ({ db, StoreID, params }) => {
      const type = Number(params.type)
      if (db.get(`select 1 from ${orders} where StoreID = ? and ${ID} = ?`, StoreID, type)) return { ret: 205, Msg: '已发生业务数据，无法直接删除' }
      db.run(`delete from ${table} where StoreID = ? and ${ID} = ?`, StoreID, type)
      return done()
    }, everyone),
  ]
}

export const itemTypeRoutes = [...createItemTypeRoutes(incomeType), ...createItemTypeRoutes(expenseType)]
