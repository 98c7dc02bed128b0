import { isWalkIn, WalkInRetailCustomerID, WalkInWholesaleCustomerID } from '#model/customer.ts'
import { walkInNames } from '#model/defaultNames.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { nameTxt } from '#src/app/language.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'

/** Walk-in customers and suppliers. They have only a name, are never stored, and can't have debts, a card or points. */
export const WalkInRetailCustomer: ChosenCustomer = {
  CustomerID: WalkInRetailCustomerID, Name: walkInNames.retail, CustomerType: 0,
}
export const WalkInWholesaleCustomer: ChosenCustomer = {
  CustomerID: WalkInWholesaleCustomerID, Name: walkInNames.wholesale, CustomerType: 1,
}
export const WalkInSupplier: ChosenSupplier = {
  SupplierID: WalkInSupplierID, SupplierName: walkInNames.supplier,
}

export const isStoredCustomer = (customer?: ChosenCustomer) => !isWalkIn(customer?.CustomerID ?? 0)

/** The customer or supplier of a document. */
export type Party = ChosenCustomer | ChosenSupplier
export type PartyKind = 'customer' | 'supplier'

/** Walk-in customers and suppliers aren't stored, so they can't have debts. */
export const isStoredParty = (party: Party) => 'SupplierID' in party ? party.SupplierID > WalkInSupplierID : isStoredCustomer(party)
export const partyID = (party: Party) => 'SupplierID' in party ? party.SupplierID : party.CustomerID
export const isSameParty = (one: Party, other: Party) => 'SupplierID' in one === 'SupplierID' in other && partyID(one) === partyID(other)
export const partyName = (party: Party) => 'SupplierID' in party ? party.SupplierName : party.Name
export const shownName = (party: Party) => nameTxt(partyName(party))
