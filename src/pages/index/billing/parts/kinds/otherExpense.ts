import { httpOtherExpense } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import { fundEntry } from './fund.ts'
import type { Kind } from './kind.ts'

const entry = fundEntry({
  form: 'otherExpense',
  type: 2,
  saved: txt('新增支出单成功'),
  create: (order, ExpenditureTypeID) => httpOtherExpense.createOtherExpense({ ExpenditureID: 0, ExpenditureTypeID, ...order }),
})

export const otherExpense: Kind = { hover: 3, title: txt('其他支出'), code: 'ZCD', readNumber: httpOtherExpense.getOtherExpenseId, entry }
