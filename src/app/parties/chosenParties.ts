import type { ExpensesInvoiceType } from '#model/claim.ts'
import type { Customer } from '#model/customer.ts'
import type { ExpenditureType, IncomeType } from '#model/finance.ts'
import type { Supplier } from '#model/supplier.ts'

/** The customer that a page chose: a stored one, or one of the counter's, who have a name and a price class only. */
export type ChosenCustomer = Pick<Customer, 'CustomerID' | 'Name' | 'CustomerType'> & Partial<Customer>

export type ChosenSupplier = Pick<Supplier, 'SupplierID' | 'SupplierName'> & Partial<Supplier>

export interface ChosenUser {
  /** 0 = nobody. */
  id: number
  name: string
  /** Isn't employed any more. */
  hasLeft?: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    guestInfo: ChosenCustomer
    supplierInfo: ChosenSupplier
    selectedUserInfo: ChosenUser
    otherItem: IncomeType | ExpenditureType | ExpensesInvoiceType
  }
}
