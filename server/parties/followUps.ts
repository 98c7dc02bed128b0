import { z } from 'zod'
import type { FollowUpLog } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { userOf } from '#server/accounts/users.ts'
import { seenCustomer } from '#server/parties/customers.ts'
import { created, refuse, saved } from '#server/requests/answers.ts'
import { keepRecord, madeBefore } from '#server/requests/entries.ts'
import { int, moment, paging, stamp, text } from '#server/requests/fields.ts'
import { del, post, put, type Call } from '#server/requests/http.ts'
import { pageOf } from '#server/requests/paged.ts'

const content = text.refine(Boolean)

const note = z.object({ CustomerID: int, FollowUpContent: content, FollowUpDate: moment })

const day = 24 * 60 * 60 * 1000

const noteOf = (call: Call, ID: number) => {
  const note = call.db.get<FollowUpLog>('select * from followuplog where StoreID = ? and ID = ?', call.StoreID, ID) ?? refuse('该记录不存在或已被删除')
  seenCustomer(call, note.CustomerID)
  return note
}

export const followUpRoutes = [
  post('/customer/followuplogbycustomeridget', z.object({ ...paging, CustomerID: int }), (call, asked) => pageOf<FollowUpLog>(call, {
    columns: `followuplog.*, replace(FollowUpDate, 'T', ' ') as FollowUpDate, coalesce(UserPic, '') as UserPic`,
    from: 'followuplog left join user on UserID = FollowUpID',
    where: [['StoreID = ? and CustomerID = ?', call.StoreID, seenCustomer(call, asked.CustomerID).CustomerID]],
    order: 'ID desc',
  }, asked), { right: Right.seeCustomers }),

  post('/customer/followuplogpost', note, (call, body) => {
    const { db, UserID, now } = call
    return created(keepRecord(call, 'followuplog', { ID: madeBefore(call, 'followuplog') }, {
      ...body,
      CustomerName: seenCustomer(call, body.CustomerID).Name,
      FollowUpID: UserID,
      FollowUpName: userOf(db, UserID).UserName,
      FollowUpDate: body.FollowUpDate || stamp(now),
    }))
  }, { right: Right.seeCustomers }),

  put('/customer/followuplogpost', z.object({ ID: int, FollowUpContent: content }), (call, { ID, FollowUpContent }) => {
    // It keeps its day, from which its author's right to take it back counts.
    call.db.update('followuplog', { FollowUpContent }, { ID: noteOf(call, ID).ID })
    return saved()
  }, { right: Right.seeCustomers }),

  // Staff may take back a note of today; older ones are the owner's.
  del('/customer/followuplogdel/:note/:store', call => {
    const { ID, FollowUpDate } = noteOf(call, Number(call.params.note))
    if (call.Role !== 1 && call.now.getTime() - new Date(FollowUpDate).getTime() >= day) refuse('抱歉！您无权删除该记录')
    call.db.run('delete from followuplog where ID = ?', ID)
    return created()
  }, { right: Right.seeCustomers }),
]
