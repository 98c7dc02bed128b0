import { httpOtherExpense } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import { fundKind } from './fund.ts'

export const otherExpense = fundKind({
  hover: 3, title: txt('其他支出'), code: 'ZCD', readNumber: httpOtherExpense.getOtherExpenseId,
  form: 'otherExpense',
  type: 2,
  saved: txt('新增支出单成功'),
  create: (order, ExpenditureTypeID) => httpOtherExpense.createOtherExpense({ ExpenditureID: 0, ExpenditureTypeID, ...order }),
})
