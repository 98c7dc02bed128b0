import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { txt } from '#src/utils/written.ts'
import type { Kind } from './kind.ts'

export const purchase: Kind = { hover: 1, tag: 1, title: txt('采购进货'), code: 'JHD', readNumber: httpPurchaseOrder.getPurchaseOrderId }
