import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { isStoredCustomer, WalkInRetailCustomer, WalkInWholesaleCustomer } from '#src/app/parties/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'

/** The customer of a saved document, with the name that it bears; nothing without an answer. */
export const customerOf = async ({ CustomerID, CustomerName }: { CustomerID: number, CustomerName: string }): Promise<ChosenCustomer | undefined> => {
  const walkIn = CustomerID === WalkInWholesaleCustomer.CustomerID ? WalkInWholesaleCustomer : WalkInRetailCustomer
  const named = { ...walkIn, CustomerID, Name: CustomerName || walkIn.Name }
  if (!isStoredCustomer(named)) return named
  const { ret, Data } = await httpCustomer.getCustomerById(CustomerID)
  if (ret === 0) return undefined
  return ret === 200 ? { ...named, ...Data, Name: named.Name } : named
}
