/*
 * Gathers the kinds of document in one list and looks them up by tab and button. A kind without a
 * `tag` matches its tab whatever button is given, and an undefined tab finds nothing.
 */
import type { ButtonTag, Hover } from '#src/app/billing.ts'
import { otherExpense } from './kinds/otherExpense.ts'
import { otherIncome } from './kinds/otherIncome.ts'
import { payment } from './kinds/payment.ts'
import { purchase } from './kinds/purchase.ts'
import { purchaseReturn } from './kinds/purchaseReturn.ts'
import { receipt } from './kinds/receipt.ts'
import { reservation } from './kinds/reservation.ts'
import { sale } from './kinds/sale.ts'
import { saleReturn } from './kinds/saleReturn.ts'

/**
 * The lookup returns the first match, so order matters if two kinds share a tab and button.
 */
export const kinds = [sale, saleReturn, receipt, purchase, purchaseReturn, payment, otherIncome, otherExpense, reservation]

/** The kind that is entered on a tab, or under one of its buttons. */
export const kindOf = (hover: Hover | undefined, tag: ButtonTag) => kinds.find(kind => kind.hover === hover && (kind.tag ?? tag) === tag)
