/*
 * Lists, adds, edits and deletes the notes that employees write about contacts with a customer.
 * Each request first makes sure that the caller may see the customer: with the customer's number
 * for the list and a new note, and through the stored note for an edit or a deletion.
 */
import { z } from 'zod'
import type { FollowUpLog } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { requireUserAccount } from '#server/accounts/users.ts'
import { requireVisibleCustomer } from '#server/parties/customers.ts'
import { created, refuse, saved } from '#server/requests/replies.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { int, dateTime, paging, stamp, text } from '#server/requests/fields.ts'
import { del, post, put, type Call } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'

/**
 * Boolean('') is false, so an empty text is refused for new and for edited notes.
 */
const content = text.refine(Boolean)

const note = z.object({ CustomerID: int, FollowUpContent: content, FollowUpDate: dateTime })

const millisecondsPerDay = 24 * 60 * 60 * 1000

/**
 * Looks only in the caller's store, so a number from another store counts as not found. The
 * customer comes from the stored note, not from the request.
 */
const requireFollowUpNote = (call: Call, ID: number) => {
  const note = call.db.get<FollowUpLog>('select * from followuplog where StoreID = ? and ID = ?', call.StoreID, ID) ?? refuse('该记录不存在或已被删除')
  requireVisibleCustomer(call, note.CustomerID)
  return note
}

export const followUpRoutes = [
  post('/customer/followuplogbycustomeridget', z.object({ ...paging, CustomerID: int }), (call, asked) => pageReply<FollowUpLog>(call, {
    columns: `followuplog.*, replace(FollowUpDate, 'T', ' ') as FollowUpDate, coalesce(UserPic, '') as UserPic`,
    from: 'followuplog left join user on UserID = FollowUpID',
    where: [['StoreID = ? and CustomerID = ?', call.StoreID, requireVisibleCustomer(call, asked.CustomerID).CustomerID]],
    order: 'ID desc',
  }, asked), { right: Right.seeCustomers }),

  post('/customer/followuplogpost', note, (call, body) => {
    const { db, UserID, now } = call
    // FollowUpDate has to follow ...body: in front of it, an empty date from the request would
    // replace the current time.
    return created(upsertRecord(call, 'followuplog', { ID: earlierRecordID(call, 'followuplog') }, {
      ...body,
      CustomerName: requireVisibleCustomer(call, body.CustomerID).Name,
      FollowUpID: UserID,
      FollowUpName: requireUserAccount(db, UserID).UserName,
      FollowUpDate: body.FollowUpDate || stamp(now),
    }))
  }, { right: Right.seeCustomers }),

  put('/customer/followuplogpost', z.object({ ID: int, FollowUpContent: content }), (call, { ID, FollowUpContent }) => {
    // The note keeps its date, since its author can delete it only for a day.
    call.db.update('followuplog', { FollowUpContent }, { ID: requireFollowUpNote(call, ID).ID })
    return saved()
  }, { right: Right.seeCustomers }),

  // Employees can delete a note for 24 hours, the owner at any time.
  del('/customer/followuplogdel/:note/:store', call => {
    const { ID, FollowUpDate } = requireFollowUpNote(call, Number(call.params.note))
    // The age counts from the note's own date. At exactly 24 hours it is already too late.
    if (call.Role !== 1 && call.now.getTime() - new Date(FollowUpDate).getTime() >= millisecondsPerDay) refuse('抱歉！您无权删除该记录')
    // The number alone is enough here, since requireFollowUpNote has found the note in this store.
    call.db.run('delete from followuplog where ID = ?', ID)
    return created()
  }, { right: Right.seeCustomers }),
]
