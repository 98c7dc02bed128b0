/*
 * Lists, adds, renames and deletes the units of a store. Adding goes by name, so a name that the
 * store already has yields the existing id instead of a second row. Adding and deleting both ask
 * whether other records hold the unit's id, and a unit in use is not deleted.
 */
import { z } from 'zod'
import type { Unit } from '#model/goods.ts'
import { findTablesReferencing } from '#server/ledger/usage.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { checkNameIsUnique, upsertRecord, earlierRecordID, deleteRowsOfEarlierTry } from '#server/requests/submission.ts'
import { int, text } from '#server/requests/fields.ts'
import { maxRows } from '#server/requests/limits.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'

/** Returns the id of the unit with this name, and adds the unit if it is new. Another user may have just added the same one. */
export const findOrAddUnit = (call: Pick<Call, 'db' | 'StoreID' | 'submission'>, UnitName: string) =>
  call.db.get<Unit>('select * from unit where StoreID = ? and UnitName = ?', call.StoreID, UnitName)?.UnitID
  ?? upsertRecord(call, 'unit', { UnitID: 0 }, { UnitName })

/**
 * Trimming comes before the check, so a name of spaces only is refused and " kg " is looked up as
 * "kg".
 */
const name = text.transform(typed => typed.trim()).refine(Boolean)

/**
 * `unit` is left out because a unit's own row has its UnitID and would make it count as used.
 */
const isUnitUsed = (call: Call, UnitID: number) => findTablesReferencing(call, 'UnitID', UnitID, ['unit']).length > 0

export const unitRoutes = [
  get('/units', ({ db, StoreID }) => done(db.all<Unit>('select * from unit where StoreID = ? order by UnitID limit ?', StoreID, maxRows)), everyone),

  post('/unit', z.object({ UnitName: name }), (call, { UnitName }) => {
    // A request sent again may bring another name, so the unused row of its first try goes before
    // the name is looked up.
    const earlierID = earlierRecordID(call, 'unit')
    if (earlierID && !isUnitUsed(call, earlierID)) deleteRowsOfEarlierTry(call, 'unit')
    return created(findOrAddUnit(call, UnitName))
  }, everyone),

  put('/unit', z.object({ UnitID: int, UnitName: name }), (call, { UnitID, UnitName }) => {
    checkNameIsUnique(call, 'unit', 'UnitName', UnitName, UnitID)
    return call.db.update('unit', { UnitName }, { UnitID, StoreID: call.StoreID }) ? saved() : refuse('该记录不存在或已被删除')
  }, everyone),

  del('/unit/:unit', call => {
    const UnitID = Number(call.params.unit)
    // Nothing returns here: the delete below relies on `refuse` to throw.
    if (isUnitUsed(call, UnitID)) refuse('已被货品使用，不能删除', 205)
    return call.db.run('delete from unit where StoreID = ? and UnitID = ?', call.StoreID, UnitID) ? done() : refuse('该记录不存在或已被删除')
  }, everyone),
]
