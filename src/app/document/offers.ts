import type { CustomerOffer } from '#model/customer.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import type { ChosenCustomer } from '#src/runtime/handovers.ts'

/** What a customer was promised; nobody promises the counter's customers anything. */
export const readOffers = async (customer: ChosenCustomer): Promise<CustomerOffer[]> => {
  const { ret, Data } = isStoredCustomer(customer) ? await httpCustomer.getOffersCustomer(customer.CustomerID) : {}
  return ret === 200 ? Data ?? [] : []
}
