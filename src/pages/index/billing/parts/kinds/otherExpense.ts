import { httpOtherExpense } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import type { Kind } from './kind.ts'

export const otherExpense: Kind = { hover: 3, title: txt('其他支出'), code: 'ZCD', readNumber: httpOtherExpense.getOtherExpenseId }
