import type { ClaimCommonRemark } from '#model/claim.ts'
import { everyone } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { del, get, type Call } from '#server/requests/http.ts'

export const remarkTables = `
  create table if not exists eicomoondesc (
    ID integer primary key autoincrement,
    StoreID integer not null,
    Desc text not null,
    unique (StoreID, Desc)
  );`

/** A longer list of suggestions would cover the form. */
const maxRemarks = 20

/** Saves a remark as the latest suggestion for further claims. */
export const rememberRemark = ({ db, StoreID }: Call, Desc: string) => {
  if (!Desc) return
  db.run('delete from eicomoondesc where StoreID = ? and Desc = ?', StoreID, Desc)
  db.insert('eicomoondesc', { StoreID, Desc })
}

export const remarkRoutes = [
  get('/expenses/eicomoondesc/list', ({ db, StoreID }) => done(db.all<ClaimCommonRemark>(
    'select ID, Desc from eicomoondesc where StoreID = ? order by ID desc limit ?',
    StoreID, maxRemarks,
  ).reverse()), everyone),

  del('/expenses/eicomoondesc/:remark', ({ db, StoreID, params }) => {
    db.run('delete from eicomoondesc where StoreID = ? and ID = ?', StoreID, Number(params.remark))
    return done()
  }, everyone),
]
