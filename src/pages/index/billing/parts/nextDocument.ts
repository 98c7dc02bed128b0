import { isSameParty, type Party } from '#src/app/parties/party.ts'
import { resetSubmission, mayHaveBeenSaved } from '#src/runtime/submission.ts'
import type { BillingForms } from './kinds/billingForms.ts'

type AnyForm = BillingForms[keyof BillingForms]

const findFormParty = (form: AnyForm) => 'otherCompany' in form ? form.otherCompany : form.party
const isSamePartyOrNone = (one?: Party, other?: Party) => one && other ? isSameParty(one, other) : one === other

/** By what a document is known again when no answer comes to it. */
export const pickPartyAndGoods = (form: AnyForm): AnyForm['sent'] => ({
  party: findFormParty(form),
  goods: 'items' in form ? form.items.map(({ ProductID }) => ProductID) : [],
})

/**
 * A customer or supplier as a form takes him. What got no answer may have moved his balances itself:
 * there he stays as he was when it was sent.
 */
export const partyForForm = (form: AnyForm, party: Party) =>
  mayHaveBeenSaved(form) && isSamePartyOrNone(form.sent?.party, party) ? form.sent?.party : party

/** Whether what stands in a form that got no answer may be the next document: it is somebody else's, or none of the goods is left. */
export const mayBeNextDocument = (form: AnyForm) => {
  if (!form.isUnanswered) return false
  if (!form.sent || !isSamePartyOrNone(form.sent.party, findFormParty(form))) return true
  const { goods } = form.sent
  return 'items' in form && !form.items.some(({ ProductID }) => goods.includes(ProductID))
}

/** The form goes on with a document of its own, whatever became of the one that was sent. */
export const startNextDocument = (form: AnyForm) => {
  resetSubmission(form)
  Object.assign(form, { PurchaseExpressFeeID: undefined })
}
