import { allocatePayments, withPaymentsInBalance, withLines } from '#src/app/document/amounts.ts'
import { refreshLinkedDebts } from '#src/app/document/settle/unpaidDocuments.ts'
import { mayHaveBeenSaved } from '#src/runtime/submission.ts'
import { refreshParty } from './billingState.ts'
import { readMemberSetting } from './takePageResults.ts'
import type { BillingState } from './kinds/billingForms.ts'
import { refreshGoodsAvailability } from './kinds/goodsAvailability.ts'
import { hasGoods, isSettleKind, type BillingKind } from './kinds/kind.ts'
import { billTerms } from './kinds/terms.ts'

const refreshMemberData = (bill: BillingState, kind: BillingKind) => Promise.all([refreshParty(bill, kind), readMemberSetting(bill)])

/**
 * Reads what others may have changed since: card and points, what these are worth, the stock, what can come back.
 * Goods and prices stay as they were entered; debts are read where they are told of.
 */
export const refreshAvailability = async (bill: BillingState, kind: BillingKind) => {
  if (hasGoods(kind)) await Promise.all([refreshMemberData(bill, kind), refreshGoodsAvailability(bill, kind)])
}

/**
 * After a refusal the form goes on with what card and points hold, with the debts that it settles,
 * or with what its goods had brought, as that is now. Answers whether it was said.
 */
export const fitToAvailability = async (bill: BillingState, kind: BillingKind) => {
  const form = bill.forms[kind.form]
  if (mayHaveBeenSaved(form)) return false
  if (isSettleKind(kind)) return refreshLinkedDebts(bill.forms[kind.form], bill.forms[kind.form].party)
  if (!hasGoods(kind)) return false
  const [goods, terms] = [bill.forms[kind.form], billTerms(bill, kind)]
  if (kind.form === 'saleShipment') Object.assign(form, withPaymentsInBalance(goods, terms))
  if (kind.isReturn) Object.assign(form, goods.returnable ? withLines(goods, goods.items, terms) : allocatePayments(goods, terms))
  return false
}

/** The same after a refusal by the server, which goes by what the phone hasn't read yet. */
export const refreshAndFit = async (bill: BillingState, kind: BillingKind) => {
  await refreshMemberData(bill, kind)
  if (hasGoods(kind) && kind.isReturn) await refreshGoodsAvailability(bill, kind)
  await fitToAvailability(bill, kind)
}
