import type { StatementItem } from '#model/customer.ts'
import type { Path } from '#src/runtime/routes.ts'
import { asWritten, txt } from '#src/utils/written.ts'

const added = txt('增加')
export const collected = txt('收回')

const kinds: Partial<Record<number, { prefix: string, label: string }>> = {
  1: { prefix: 'XSD', label: added },
  2: { prefix: 'XTD', label: added },
  3: { prefix: 'SKD', label: collected },
  6: { prefix: 'XSDD', label: collected },
}

/** The letters before a document's number, and what it did to the debt. */
export const statementKind = ({ TypeID }: StatementItem) => kinds[TypeID] ?? { prefix: '', label: added }

const returned = asWritten('销售退货单')
const views: Partial<Record<string, Path>> = {
  销售单: '/pages/detail/sales/saleOrder/saleOrder',
  [returned]: '/pages/detail/sales/returnOrder/returnOrder',
  收款单: '/pages/detail/sales/salePayment/salePayment',
}

/** Where a tap leads; other documents have no view. */
export const viewOf = ({ OrderTypeName }: StatementItem) => views[OrderTypeName]

/** Goods that came back make the debt smaller. */
export const signedPrice = ({ OrderTypeName, Price }: StatementItem) => OrderTypeName === returned ? -Math.abs(Price) : Price

/** What was paid along with goods, or given back with them: money that no receipt of its own tells of. */
export const paidWith = ({ TypeID, Collected }: StatementItem) => TypeID === 1 || TypeID === 2 ? Collected : 0
