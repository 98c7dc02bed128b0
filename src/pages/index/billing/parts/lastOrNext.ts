import { isSameParty, type Party } from '#src/app/parties/walkIns.ts'
import { beginSent, mayBeSaved } from '#src/runtime/sent.ts'
import type { Forms } from './kinds/forms.ts'

type AnyForm = Forms[keyof Forms]

const partyOf = (form: AnyForm) => 'otherCompany' in form ? form.otherCompany : form.party
const isSame = (one?: Party, other?: Party) => one && other ? isSameParty(one, other) : one === other

/** By what a document is known again when no answer comes to it. */
export const sentNow = (form: AnyForm): AnyForm['sent'] => ({
  party: partyOf(form),
  goods: 'items' in form ? form.items.map(({ ProductID }) => ProductID) : [],
})

/**
 * A customer or supplier as a form takes him. What got no answer may have moved his balances itself:
 * there he stays as he was when it was sent.
 */
export const asSent = (form: AnyForm, party: Party) => mayBeSaved(form) && isSame(form.sent?.party, party) ? form.sent?.party : party

/** Whether what stands in a form that got no answer may be the next document: it is somebody else's, or none of the goods is left. */
export const mayBeNext = (form: AnyForm) => {
  if (!form.isUnanswered) return false
  if (!form.sent || !isSame(form.sent.party, partyOf(form))) return true
  const { goods } = form.sent
  return 'items' in form && !form.items.some(({ ProductID }) => goods.includes(ProductID))
}

/** The form goes on with a document of its own, whatever became of the one that was sent. */
export const beginNext = (form: AnyForm) => {
  beginSent(form)
  Object.assign(form, { PurchaseExpressFeeID: undefined })
}
