import { httpReserveOrder } from '#src/datas/reserve.ts'
import { txt } from '#src/utils/written.ts'
import type { Kind } from './kind.ts'

export const reservation: Kind = { hover: 4, title: txt('预订单'), code: 'XSDD', readNumber: httpReserveOrder.getReserveOrderId }
