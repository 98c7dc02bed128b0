/*
 * Defines other income through `createFundKind`, with items from list 1.
 */
import { httpOtherIncome } from '#src/datas/finance.ts'
import { txt } from '#src/utils/txt.ts'
import { createFundKind } from './fund.ts'

export const otherIncome = createFundKind({
  hover: 2, title: txt('其他收入'), code: 'SRD', readNumber: httpOtherIncome.getOtherIncomeId,
  form: 'otherIncome',
  type: 1,
  savedText: txt('新增收入单成功'),
  // The chosen item's id arrives separately from the order, 0 without one.
  create: (order, IncomeTypeID) => httpOtherIncome.createOtherIncome({ IncomeID: 0, IncomeTypeID, ...order }),
})
