import { z } from 'zod'
import type { StoreNotice } from '#model/store.ts'
import { ids, limits, moment, paging, range } from '#server/fields.ts'
import { done, everyone, post } from '#server/http.ts'

export const storeNoticeRoutes = [
  post('/store/notice/page', z.object({ StartDate: moment, EndDate: moment, ...paging }), ({ db, StoreID, UserID }, body) => {
    const { from, to } = range(body.StartDate, body.EndDate)
    const { limit, offset } = limits(body)
    const Data = db.all<StoreNotice>(`
      select NoticeID, Title, Context, replace(Created, 'T', ' ') as Created, UserName, OperatorID,
        exists (select 1 from storenoticeread as reading where reading.NoticeID = storenotice.NoticeID and reading.UserID = ?) as IsReading
      from storenotice where StoreID = ? and Created between ? and ?
      order by Created desc, NoticeID desc limit ? offset ?`, UserID, StoreID, from, to, limit, offset)
    const { Amount } = db.get<{ Amount: number }>('select count(*) as Amount from storenotice where StoreID = ? and Created between ? and ?', StoreID, from, to) ?? { Amount: 0 }
    return { ...done(Data), Amount }
  }, everyone),

  post('/store/notice/reading', z.object({ Noticeids: ids }), ({ db, StoreID, UserID }, { Noticeids }) => {
    for (const id of Noticeids) {
      db.run('insert or ignore into storenoticeread (StoreID, NoticeID, UserID) select StoreID, NoticeID, ? from storenotice where NoticeID = ? and StoreID = ?', UserID, id, StoreID)
    }
    return done()
  }, everyone),
]
