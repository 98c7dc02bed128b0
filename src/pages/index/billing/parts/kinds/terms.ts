import type { Terms } from '#src/app/document/amounts.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import type { Billing } from './forms.ts'
import type { Entry, GoodsEntry } from './kind.ts'

/** Suppliers give neither discount, card nor points, and reserved goods are paid for when they are delivered. */
export const billTerms = ({ customer, memberSetting, defaultReceive }: Billing, { form, party, isReturn = false }: Entry): Terms => {
  if (form === 'pageItem') return { isReturn, defaultReceive: true }
  return party === 'customer' ? { customer, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn } : { isReturn, defaultReceive: false }
}

/** At whose prices goods stand on a bill. Reservations know retail and wholesale only, and wholesale until it is known whose they are. */
export const buyerOf = ({ customer }: Billing, { form }: GoodsEntry): ChosenCustomer => {
  if (form !== 'pageItem') return customer
  if (!isStoredCustomer(customer)) return { CustomerID: 0, Name: '', CustomerType: 1 }
  return customer.CustomerType === 0 ? customer : { ...customer, CustomerType: 1 }
}
