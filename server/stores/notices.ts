import { z } from 'zod'
import type { StoreNotice } from '#model/store.ts'
import { everyone } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { ids, dateTime, paging } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'
import { pageReply, betweenDates } from '#server/requests/listQuery.ts'

export const storeNoticeRoutes = [
  post('/store/notice/page', z.object({ StartDate: dateTime, EndDate: dateTime, ...paging }), (call, asked) => pageReply<StoreNotice>(call, {
    columns: `storenotice.NoticeID, Title, Context, replace(Created, 'T', ' ') as Created, UserName, OperatorID,
      reading.NoticeID is not null as IsReading`,
    from: 'storenotice left join storenoticeread as reading on reading.NoticeID = storenotice.NoticeID and reading.UserID = ?1',
    values: [call.UserID],
    where: [['storenotice.StoreID = ?', call.StoreID], betweenDates(asked.StartDate, asked.EndDate, 'storenotice.Created')],
    order: 'storenotice.Created desc, storenotice.NoticeID desc',
  }, asked), everyone),

  post('/store/notice/reading', z.object({ Noticeids: ids }), ({ db, StoreID, UserID }, { Noticeids }) => {
    for (const id of Noticeids) {
      db.run(`
        insert or ignore into storenoticeread (StoreID, NoticeID, UserID)
        select StoreID, NoticeID, ? from storenotice where NoticeID = ? and StoreID = ?`, UserID, id, StoreID)
    }
    return done()
  }, everyone),
]
