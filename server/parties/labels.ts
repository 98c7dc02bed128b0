/*
 * Lists a store's customer labels and adds new ones, whose names are trimmed and checked before
 * they are stored.
 */
import { z } from 'zod'
import type { CustomerLabel } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { maxLength } from '#model/textLimits.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { checkNameIsUnique, upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { text } from '#server/requests/fields.ts'
import { maxRows } from '#server/requests/limits.ts'
import { get, post } from '#server/requests/http.ts'

export const labelRoutes = [
  get('/customer/customerlabelget', ({ db, StoreID }) =>
    done(db.all<CustomerLabel>('select * from customerlabel where StoreID = ? order by ID limit ?', StoreID, maxRows)), { right: Right.seeCustomers }),

  post('/customer/customerlabelpost', z.object({ LabelName: text }), (call, sent) => {
    const LabelName = sent.LabelName.trim()
    // Needed before the name check, since both the check and the upsert take this ID.
    const ID = earlierRecordID(call, 'customerlabel')
    const limit = maxLength('labelName')
    // Counts the characters after trimming, so a name of spaces is refused as empty, while spaces
    // around a name don't use up the limit.
    if (!LabelName || LabelName.length > limit) refuse('请输入1到{}个字的标签', -1, limit)
    checkNameIsUnique(call, 'customerlabel', 'LabelName', LabelName, ID)
    return created(upsertRecord(call, 'customerlabel', { ID }, { LabelName }))
  }, { right: Right.seeCustomers }),
]
