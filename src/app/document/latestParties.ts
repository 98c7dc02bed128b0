import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import {
  isStoredCustomer, isStoredParty, WalkInRetailCustomer, WalkInSupplier, WalkInWholesaleCustomer, type Party,
} from '#src/app/parties/party.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpSupplier } from '#src/datas/supplier.ts'

/**
 * The latest data of a document's customer; undefined without a reply. If the server refuses to show the customer, only the
 * name from the document is known.
 */
export const fetchLatestCustomer = async (
  { CustomerID, CustomerName }: { CustomerID: number, CustomerName?: string },
): Promise<ChosenCustomer | undefined> => {
  const walkIn = CustomerID === WalkInWholesaleCustomer.CustomerID ? WalkInWholesaleCustomer : WalkInRetailCustomer
  const named = { ...walkIn, CustomerID, Name: CustomerName || walkIn.Name }
  if (!isStoredCustomer(named)) return named
  const { ret, Data } = await httpCustomer.getCustomerById(CustomerID)
  return ret ? { ...named, ...ret === 200 && Data } : undefined
}

/** The latest data of a document's customer, but with the name that the document has. */
export const fetchDocumentCustomer = async (order: { CustomerID: number, CustomerName: string }) => {
  const customer = await fetchLatestCustomer(order)
  return customer && { ...customer, Name: order.CustomerName || customer.Name }
}

/**
 * The latest data of a document's supplier; undefined without a reply. If the server refuses to show the supplier, only the
 * name from the document is known.
 */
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

/** Reads a customer or supplier again, with the latest debt, card balance and points. Undefined if that fails. */
export const fetchLatestParty = async (party: Party): Promise<Party | undefined> => {
  const { ret, Data } = await ('SupplierID' in party
    ? httpSupplier.getSupplierById(party.SupplierID)
    : httpCustomer.getCustomerById(party.CustomerID))
  return ret === 200 ? Data : undefined
}
