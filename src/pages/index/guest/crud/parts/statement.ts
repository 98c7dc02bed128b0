import type { StatementItem } from '#model/customer.ts'
import type { Path } from '#src/runtime/routes.ts'
import { asWritten, txt } from '#src/utils/txt.ts'

const addedLabel = txt('增加')
export const collectedLabel = txt('收回')

const kindsByType: Partial<Record<number, { prefix: string, label: string }>> = {
  1: { prefix: 'XSD', label: addedLabel },
  2: { prefix: 'XTD', label: addedLabel },
  3: { prefix: 'SKD', label: collectedLabel },
  6: { prefix: 'XSDD', label: collectedLabel },
}

/** The letters before a document's number, and whether it added to the debt or collected some of it. */
export const numberPrefixAndLabel = ({ TypeID }: StatementItem) => kindsByType[TypeID] ?? { prefix: '', label: addedLabel }

const saleReturnName = asWritten('销售退货单')
const viewPaths: Partial<Record<string, Path>> = {
  销售单: '/pages/detail/sales/saleOrder/saleOrder',
  [saleReturnName]: '/pages/detail/sales/returnOrder/returnOrder',
  收款单: '/pages/detail/sales/salePayment/salePayment',
}

/** The page that shows the document. Undefined for documents that have none. */
export const findViewPath = ({ OrderTypeName }: StatementItem) => viewPaths[OrderTypeName]

/** Negative for a return, since it lowers the debt. */
export const signedPrice = ({ OrderTypeName, Price }: StatementItem) => OrderTypeName === saleReturnName ? -Math.abs(Price) : Price

/** Money that was paid with a sale or given back with a return. The statement has no receipt for it. */
export const amountPaidAtOnce = ({ TypeID, Collected }: StatementItem) => TypeID === 1 || TypeID === 2 ? Collected : 0
