import { isWalkIn, WalkInRetailCustomerID, WalkInWholesaleCustomerID } from '#model/customer.ts'
import { walkInNames } from '#model/defaultNames.ts'
import { WalkInSupplierID } from '#model/supplier.ts'
import { nameTxt } from '#src/app/language.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'

/** The parties of the counter: known by name only, never stored, and without debts, card or points. */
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

/** Whose document it is: each kind belongs to customers or to suppliers. */
export type Party = ChosenCustomer | ChosenSupplier
export type PartyKind = 'customer' | 'supplier'

/** The counter's parties keep no account on which anything could stay open. */
export const isStoredParty = (party: Party) => 'SupplierID' in party ? party.SupplierID > WalkInSupplierID : isStoredCustomer(party)
export const partyID = (party: Party) => 'SupplierID' in party ? party.SupplierID : party.CustomerID
export const isSameParty = (one: Party, other: Party) => 'SupplierID' in one === 'SupplierID' in other && partyID(one) === partyID(other)
export const partyName = (party: Party) => 'SupplierID' in party ? party.SupplierName : party.Name
export const shownName = (party: Party) => nameTxt(partyName(party))
