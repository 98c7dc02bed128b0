/*
 * Defines other expenses through `createFundKind`, with items from list 2.
 */
import { httpOtherExpense } from '#src/datas/finance.ts'
import { txt } from '#src/utils/txt.ts'
import { createFundKind } from './fund.ts'

export const otherExpense = createFundKind({
  hover: 3, title: txt('其他支出'), code: 'ZCD', readNumber: httpOtherExpense.getOtherExpenseId,
  form: 'otherExpense',
  type: 2,
  savedText: txt('新增支出单成功'),
  // `order` is spread last, so its fields would win over these two.
  create: (order, ExpenditureTypeID) => httpOtherExpense.createOtherExpense({ ExpenditureID: 0, ExpenditureTypeID, ...order }),
})
