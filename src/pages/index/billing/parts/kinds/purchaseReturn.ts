import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { txt } from '#src/utils/written.ts'
import type { Kind } from './kind.ts'

export const purchaseReturn: Kind = { hover: 1, tag: 2, title: txt('采购退货'), code: 'JTD', readNumber: httpPurchaseOrder.getPurchaseReturnOrderId }
