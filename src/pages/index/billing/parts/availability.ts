import { allocatePayments, withPaymentsWithinBalance, withLines } from '#src/app/document/amounts.ts'
import { refreshLinkedDebts } from '#src/app/document/settle/unpaidDocuments.ts'
import { mayHaveBeenSaved } from '#src/runtime/submission.ts'
import { refreshPartyBalances } from './billingState.ts'
import { readMemberSetting } from './takePageResults.ts'
import type { BillingState } from './kinds/billingForms.ts'
import { refreshStockAndReturnable } from './kinds/goodsAvailability.ts'
import { hasGoods, isSettleKind, type BillingKind } from './kinds/kind.ts'
import { billTerms } from './kinds/terms.ts'

const refreshBalancesAndMemberSetting = (bill: BillingState, kind: BillingKind) =>
  Promise.all([refreshPartyBalances(bill, kind), readMemberSetting(bill)])

/**
 * Reads what other users may have changed: card balance, points and their value, stock, and what can still be returned.
 * Products and prices stay as entered. Linked debts are read in `adjustPaymentsAndLinkedDebts`.
 */
export const refreshBalancesAndStock = async (bill: BillingState, kind: BillingKind) => {
  if (hasGoods(kind)) await Promise.all([refreshBalancesAndMemberSetting(bill, kind), refreshStockAndReturnable(bill, kind)])
}

/**
 * Adjusts a refused form to the latest data: payments by card and points, linked debts, and what can still be returned.
 * Returns whether a dialog has told the user what changed.
 */
export const adjustPaymentsAndLinkedDebts = async (bill: BillingState, kind: BillingKind) => {
  const form = bill.forms[kind.form]
  if (mayHaveBeenSaved(form)) return false
  if (isSettleKind(kind)) return refreshLinkedDebts(bill.forms[kind.form], bill.forms[kind.form].party)
  if (!hasGoods(kind)) return false
  const [goods, terms] = [bill.forms[kind.form], billTerms(bill, kind)]
  if (kind.form === 'saleShipment') Object.assign(form, withPaymentsWithinBalance(goods, terms))
  if (kind.isReturn) Object.assign(form, goods.returnable ? withLines(goods, goods.items, terms) : allocatePayments(goods, terms))
  return false
}

/** Reads the latest data and adjusts the form to it, after the server has refused the document. */
export const refreshRefusedForm = async (bill: BillingState, kind: BillingKind) => {
  await refreshBalancesAndMemberSetting(bill, kind)
  if (hasGoods(kind) && kind.isReturn) await refreshStockAndReturnable(bill, kind)
  await adjustPaymentsAndLinkedDebts(bill, kind)
}
