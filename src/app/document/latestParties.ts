import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import {
  isStoredCustomer, isStoredParty, WalkInRetailCustomer, WalkInSupplier, WalkInWholesaleCustomer, type Party,
} from '#src/app/parties/party.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpSupplier } from '#src/datas/supplier.ts'

/** The customer of a saved document as he is today; nothing without an answer. Who can't be read keeps the name that the document bears. */
export const fetchLatestCustomer = async (
  { CustomerID, CustomerName }: { CustomerID: number, CustomerName?: string },
): Promise<ChosenCustomer | undefined> => {
  const walkIn = CustomerID === WalkInWholesaleCustomer.CustomerID ? WalkInWholesaleCustomer : WalkInRetailCustomer
  const named = { ...walkIn, CustomerID, Name: CustomerName || walkIn.Name }
  if (!isStoredCustomer(named)) return named
  const { ret, Data } = await httpCustomer.getCustomerById(CustomerID)
  return ret ? { ...named, ...ret === 200 && Data } : undefined
}

/** The same under the name that the document bears. */
export const fetchDocumentCustomer = async (order: { CustomerID: number, CustomerName: string }) => {
  const customer = await fetchLatestCustomer(order)
  return customer && { ...customer, Name: order.CustomerName || customer.Name }
}

/** The supplier of a saved document, as above. */
export const fetchLatestSupplier = async (
  { SupplierID, SupplierName }: { SupplierID: number, SupplierName?: string },
): Promise<ChosenSupplier | undefined> => {
  const named = { SupplierID, SupplierName: SupplierName || WalkInSupplier.SupplierName }
  if (!isStoredParty(named)) return named
  const { ret, Data } = await httpSupplier.getSupplierById(SupplierID)
  return ret ? { ...named, ...ret === 200 && Data } : undefined
}

export const fetchDocumentSupplier = async (order: { SupplierID: number, SupplierName: string }) => {
  const supplier = await fetchLatestSupplier(order)
  return supplier && { ...supplier, SupplierName: order.SupplierName || supplier.SupplierName }
}

/** Whoever was chosen, with today's debts, card and points; nothing without an answer. */
export const fetchLatestParty = async (party: Party): Promise<Party | undefined> => {
  const { ret, Data } = await ('SupplierID' in party
    ? httpSupplier.getSupplierById(party.SupplierID)
    : httpCustomer.getCustomerById(party.CustomerID))
  return ret === 200 ? Data : undefined
}
