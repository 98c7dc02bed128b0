import { pricingCustomerForReservation } from '#src/app/document/lines.ts'
import { reservationTerms, type Terms } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import type { BillingState } from './billingForms.ts'
import type { GoodsKind } from './kind.ts'

/**
 * What decides how a document is paid, such as the customer and the store's member settings. Purchases have no member
 * discount, card or points.
 */
export const billTerms = ({ forms, memberSetting, defaultReceive }: BillingState, { form, isReturn = false }: GoodsKind): Terms => {
  const { party } = forms[form]
  if (form === 'pageItem') return reservationTerms
  return 'SupplierID' in party
    ? { isReturn, defaultReceive: false }
    : { customer: party, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn }
}

/** The customer whose prices the products get. Undefined for purchases, which use purchase prices. */
export const customerForPrices = ({ forms }: BillingState, { form }: GoodsKind): ChosenCustomer | undefined => {
  const { party } = forms[form]
  if ('SupplierID' in party) return undefined
  return form === 'pageItem' ? pricingCustomerForReservation(party) : party
}
