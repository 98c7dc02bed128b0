/*
 * Defines the table of sale labels, fills it with the usual ones for a store and serves it page by
 * page. A label's position in the list becomes its `Rank`, which the paged query sorts by.
 */
import { z } from 'zod'
import type { SalesLabel } from '#model/sales.ts'
import type { Db } from '#server/data/db.ts'
import { everyone } from '#server/requests/access.ts'
import { paging } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'
import { pageOf } from '#server/requests/paged.ts'

/**
 * `ID` repeats from store to store, so a label is identified by `StoreID` and `ID` together.
 */
export const labelTables = `
  create table if not exists saleslabel (
    StoreID integer not null,
    ID integer not null,
    LabelName text not null,
    Rank integer not null,
    primary key (StoreID, ID)
  ) without rowid;`

/** In the order in which phones show them: they tick the third one by themselves when a sale isn't fully paid. */
const usual: [ID: number, LabelName: string][] = [
  [1, '加急'], [2, '已结清'], [6, '未付清'], [3, '已发货'], [4, '待发货'], [5, '待开票'], [7, '已开票'], [8, '其他'],
]

/**
 * `Rank` counts from 0: label 6 gets 2 and label 3 gets 3.
 */
export const seedLabels = (db: Db, StoreID: number) =>
  usual.forEach(([ID, LabelName], Rank) => db.insert('saleslabel', { StoreID, ID, LabelName, Rank }))

export const labelRoutes = [
  post('/saleslabelgetbypage', z.object(paging), (call, asked) => pageOf<SalesLabel>(call, { columns: 'ID, StoreID, LabelName', from: 'saleslabel', where: [['StoreID = ?', call.StoreID]], order: 'Rank' }, asked), everyone),
]
