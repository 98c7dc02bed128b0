import type { Unit } from '#model/goods.ts'
import type { Db } from '#server/db.ts'
import { done, get } from '#server/http.ts'

const usual = ['个', '件', '箱', '盒', '包', '瓶', '袋', '条', '支', '台', '套', '双', '张', '米', '斤', '公斤']

export const seedUnits = (db: Db, StoreID: number) => {
  for (const UnitName of usual) db.insert('unit', { StoreID, UnitName })
}

export const unitRoutes = [
  get('/units', ({ db, StoreID }) => done(db.all<Unit>('select * from unit where StoreID = ? order by UnitID', StoreID))),
]
