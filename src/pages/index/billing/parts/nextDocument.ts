import { isSameParty, type Party } from '#src/app/parties/party.ts'
import { resetSubmission, mayHaveBeenSaved } from '#src/runtime/submission.ts'
import type { BillingForms } from './kinds/billingForms.ts'

type AnyForm = BillingForms[keyof BillingForms]

const findFormParty = (form: AnyForm) => 'otherCompany' in form ? form.otherCompany : form.party
const isSamePartyOrNone = (one?: Party, other?: Party) => one && other ? isSameParty(one, other) : one === other

/** The party and products of a form. If its reply is lost, they tell later whether the form still holds the same document. */
export const pickPartyAndGoods = (form: AnyForm): AnyForm['sent'] => ({
  party: findFormParty(form),
  goods: 'items' in form ? form.items.map(({ ProductID }) => ProductID) : [],
})

/**
 * The party to store in a form. If the document may already be saved, it may itself have changed the party's balances, so
 * the form keeps those from before it was sent.
 */
export const sentOrLatestParty = (form: AnyForm, latestParty: Party) =>
  mayHaveBeenSaved(form) && isSamePartyOrNone(form.sent?.party, latestParty) ? form.sent?.party : latestParty

/** Whether an unanswered form may hold the next document by now: it has another party, or none of the products that were sent. */
export const mayAlreadyBeNextDocument = (form: AnyForm) => {
  if (!form.isUnanswered) return false
  if (!form.sent || !isSamePartyOrNone(form.sent.party, findFormParty(form))) return true
  const { goods } = form.sent
  return 'items' in form && !form.items.some(({ ProductID }) => goods.includes(ProductID))
}

/** Makes the form a new document, whether the one that was sent is saved or not. */
export const treatAsNextDocument = (form: AnyForm) => {
  resetSubmission(form)
  Object.assign(form, { PurchaseExpressFeeID: undefined })
}
