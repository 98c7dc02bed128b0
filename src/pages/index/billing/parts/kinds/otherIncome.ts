import { httpOtherIncome } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import type { Kind } from './kind.ts'

export const otherIncome: Kind = { hover: 2, title: txt('其他收入'), code: 'SRD', readNumber: httpOtherIncome.getOtherIncomeId }
