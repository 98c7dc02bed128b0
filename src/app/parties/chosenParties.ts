import type { ExpensesInvoiceType } from '#model/claim.ts'
import type { Customer } from '#model/customer.ts'
import type { ExpenditureType, IncomeType } from '#model/finance.ts'
import type { Supplier } from '#model/supplier.ts'

/** The customer that was chosen on a page. Walk-in customers have only a name and a price class. */
export type ChosenCustomer = Pick<Customer, 'CustomerID' | 'Name' | 'CustomerType'> & Partial<Customer>

export type ChosenSupplier = Pick<Supplier, 'SupplierID' | 'SupplierName'> & Partial<Supplier>

export interface ChosenUser {
  /** 0 = none. */
  id: number
  name: string
  /** A former employee. */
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
