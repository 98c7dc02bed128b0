import { httpFinance } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import type { Kind } from './kind.ts'

export const payment: Kind = { hover: 1, tag: 3, title: txt('采购付款'), code: 'FKD', readNumber: httpFinance.getPaymentOrderID }
