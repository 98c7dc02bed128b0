import { z } from 'zod'
import type { CustomerLabel } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { longest } from '#model/textLimits.ts'
import { created, done, refuse } from '#server/requests/answers.ts'
import { checkName, keepRecord, madeBefore } from '#server/requests/entries.ts'
import { text } from '#server/requests/fields.ts'
import { get, post } from '#server/requests/http.ts'

export const labelRoutes = [
  get('/customer/customerlabelget', ({ db, StoreID }) =>
    done(db.all<CustomerLabel>('select * from customerlabel where StoreID = ? order by ID', StoreID)), { right: Right.seeCustomers }),

  post('/customer/customerlabelpost', z.object({ LabelName: text }), (call, sent) => {
    const LabelName = sent.LabelName.trim()
    const ID = madeBefore(call, 'customerlabel')
    const most = longest('labelName')
    if (!LabelName || LabelName.length > most) refuse('请输入1到{}个字的标签', -1, most)
    checkName(call, 'customerlabel', 'LabelName', LabelName, ID)
    return created(keepRecord(call, 'customerlabel', { ID }, { LabelName }))
  }, { right: Right.seeCustomers }),
]
