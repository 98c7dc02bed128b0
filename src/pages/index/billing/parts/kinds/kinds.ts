import type { ButtonTag, Hover } from '#src/app/document/billingLinks.ts'
import { otherExpense } from './otherExpense.ts'
import { otherIncome } from './otherIncome.ts'
import { payment } from './payment.ts'
import { purchase } from './purchase.ts'
import { purchaseReturn } from './purchaseReturn.ts'
import { receipt } from './receipt.ts'
import { reservation } from './reservation.ts'
import { sale } from './sale.ts'
import { saleReturn } from './saleReturn.ts'

export const billingKinds = [sale, saleReturn, receipt, purchase, purchaseReturn, payment, otherIncome, otherExpense, reservation]

/** The kind of document on a tab. Sales and purchases have several; the `tag` of a button tells which. */
export const findKind = (hover: Hover | undefined, tag: ButtonTag) =>
  billingKinds.find(kind => kind.hover === hover && (kind.tag ?? tag) === tag)
