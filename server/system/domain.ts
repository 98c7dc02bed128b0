/*
 * Serves data that isn't tied to one store: reference lists, notices with a read mark for each
 * user, and enquiries from callers who may have no account. The reference lists come straight from
 * constants, while notices and enquiries use the tables declared here. Opening a notice writes the
 * row in `noticeread` that the notice list later joins.
 */
import { z } from 'zod'
import type { SystemNotice } from '#model/store.ts'
import { networkOf, exceedsLimitElseCountAttempt } from '#server/accounts/rateLimits.ts'
import { minutesPerDay } from '#server/data/steadyTime.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { trackCreatedRecord, deleteRowsOfEarlierTry } from '#server/requests/submission.ts'
import { paging, unixSeconds, stamp, textFieldOf } from '#server/requests/fields.ts'
import { get, post } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'
import { replyTables } from '#server/requests/idempotency.ts'
import { areas, expressCompanies, industries } from '#server/system/referenceData.ts'

const tables = `${replyTables}

  create table if not exists notice (
    NoticeID integer primary key autoincrement,
    Title text not null,
    Content text not null,
    UserName text not null default '',
    OperatorID integer not null default 0,
    Created integer not null
  );

  create table if not exists noticeread (
    NoticeID integer not null,
    UserID integer not null,
    ReadTime integer not null,
    primary key (NoticeID, UserID)
  ) without rowid;

  create table if not exists enquiry (
    ID integer primary key autoincrement,
    CustomerName text not null,
    Mobile text not null,
    Desc text not null,
    Created text not null
  );`

/**
 * The notice list matches the user in the join condition, not in a filter, so notices that this
 * user hasn't opened stay in the list, with ReadTime 0.
 */
export const system: Domain = {
  tables,
  routes: [
    get('/system/areabase/list', () => done(areas), { storeless: true }),
    get('/industrys', () => done(industries), { storeless: true }),
    get('/expresscompanys', () => done(expressCompanies), { storeless: true }),

    post('/notices/:kind/:state', z.object(paging), (call, asked) => pageReply<SystemNotice>(call, {
      columns: 'notice.NoticeID, Title, Created, coalesce(ReadTime, 0) as ReadTime',
      from: 'notice left join noticeread on noticeread.NoticeID = notice.NoticeID and noticeread.UserID = ?1',
      values: [call.UserID],
      order: 'Created desc, notice.NoticeID desc',
    }, asked), { storeless: true }),

    // Opening a notice marks it as read.
    get('/notice/:notice', ({ db, params, UserID, now }) => {
      const notice = db.get<SystemNotice>('select *, UserName as OperatorName from notice where NoticeID = ?', params.notice)
        ?? refuse('该记录不存在或已被删除', 404)
      // A second opening meets the existing primary key and is ignored, so ReadTime stays that of
      // the first opening.
      db.run('insert or ignore into noticeread (NoticeID, UserID, ReadTime) values (?, ?, ?)', notice.NoticeID, UserID, unixSeconds(now))
      return done(notice)
    }, { storeless: true }),

    post(
      '/openapi/shopdevelopconsult',
      z.object({ CustomerName: textFieldOf('callerName'), Mobile: textFieldOf('anyPhone'), Desc: textFieldOf('remark') }),
      (call, enquiry) => {
        // The row of an earlier try goes first, so that a repeated submission leaves one enquiry,
        // not two.
        deleteRowsOfEarlierTry(call, 'enquiry')
        // One network may send 20 a day and one typed phone number 5 a day. The last key holds
        // nothing about the caller, so its 100 in 60 minutes are shared by everybody.
        if (exceedsLimitElseCountAttempt(
          call,
          [`enquiry from ${networkOf(call)}`, 20, minutesPerDay],
          [`enquiry of ${enquiry.Mobile}`, 5, minutesPerDay],
          ['enquiries', 100, 60],
        )) refuse('请求太频繁，稍后再试')
        trackCreatedRecord(call.submission, 'enquiry', 'ID', call.db.insert('enquiry', { ...enquiry, Created: stamp(call.now) }))
        return created()
      },
      { open: true },
    ),
  ],
}
