import type { Customer } from './customer.ts'
import type { Product } from './goods.ts'
import type { Supplier } from './supplier.ts'

/** The columns in which lists and pickers search, on the server and on the phone. */
export const searchColumns = {
  customer: ['Name', 'Initials', 'Code', 'CustomerNumber'],
  phones: ['Mobile', 'Tel'],
  supplier: ['SupplierName', 'Initials', 'Code'],
  goods: ['ProductName', 'Initials', 'Code', 'ProductNumber', 'BarCode', 'Spec'],
} as const satisfies {
  customer: (keyof Customer)[]
  phones: (keyof Customer)[]
  supplier: (keyof Supplier)[]
  goods: (keyof Product)[]
}
