import { httpOtherIncome } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import { fundEntry } from './fund.ts'
import type { Kind } from './kind.ts'

const entry = fundEntry({
  form: 'otherIncome',
  type: 1,
  saved: txt('新增收入单成功'),
  create: (order, IncomeTypeID) => httpOtherIncome.createOtherIncome({ IncomeID: 0, IncomeTypeID, ...order }),
})

export const otherIncome: Kind = { hover: 2, title: txt('其他收入'), code: 'SRD', readNumber: httpOtherIncome.getOtherIncomeId, entry }
