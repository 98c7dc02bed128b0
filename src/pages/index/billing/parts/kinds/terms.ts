import { customerForReservation } from '#src/app/document/lines.ts'
import { reservationTerms, type Terms } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import type { BillingState } from './billingForms.ts'
import type { GoodsKind } from './kind.ts'

/** Suppliers give neither discount, card nor points. */
export const billTerms = ({ forms, memberSetting, defaultReceive }: BillingState, { form, isReturn = false }: GoodsKind): Terms => {
  const { party } = forms[form]
  if (form === 'pageItem') return reservationTerms
  return 'SupplierID' in party
    ? { isReturn, defaultReceive: false }
    : { customer: party, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn }
}

/** At whose prices goods stand on a bill; what is bought has its own. */
export const customerForPrices = ({ forms }: BillingState, { form }: GoodsKind): ChosenCustomer | undefined => {
  const { party } = forms[form]
  if ('SupplierID' in party) return undefined
  return form === 'pageItem' ? customerForReservation(party) : party
}
