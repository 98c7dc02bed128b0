import type { Terms } from '#src/app/document/amounts.ts'
import { reserving } from '#src/app/document/lines.ts'
import type { Billing } from './forms.ts'
import type { Kind, GoodsKind } from './kind.ts'

/** Suppliers give neither discount, card nor points, and reserved goods are paid for when they are delivered. */
export const billTerms = ({ customer, memberSetting, defaultReceive }: Billing, { form, party, isReturn = false }: Kind): Terms => {
  if (form === 'pageItem') return { isReturn, defaultReceive: true }
  return party === 'customer' ? { customer, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn } : { isReturn, defaultReceive: false }
}

/** At whose prices goods stand on a bill. */
export const buyerOf = ({ customer }: Billing, { form }: GoodsKind) => form === 'pageItem' ? reserving(customer) : customer
