/*
 * Sets up one customer list and one supplier list for the whole module, each from a row's id and
 * its text indexes. A use adds the request for a page and the search text. For customers,
 * `field()` is read at each request and overwrites one of the two empty search fields, so the text
 * is sent as either a name or a phone number.
 */
import type { Customer, CustomerPageQuery } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import type { Supplier } from '#model/supplier.ts'
import type { ChosenCustomer } from '#src/app/chosen.ts'
import { may } from '#src/app/rights.ts'
import { textIndex, wholeList } from '#src/app/wholeList.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { storage } from '#src/runtime/storage.ts'
import { initials } from '#src/utils/initials.ts'

/**
 * What `initials` makes of the name is indexed beside the name itself, as for suppliers below.
 */
export const customerNames = textIndex(({ Name, Code, CustomerNumber }: ChosenCustomer) => [Name, initials(Name), Code, CustomerNumber])
export const customerPhones = textIndex(({ Mobile, Tel }: ChosenCustomer) => [Mobile, Tel])

const customers = wholeList(({ CustomerID }: Customer) => CustomerID, customerNames, customerPhones)

/** Whoever may not see everybody's customers chooses among his own. */
export const useCustomers = (type: CustomerPageQuery['type'], search: () => string, field: () => 'CustomerName' | 'Mobile') =>
  customers(String(type), (page, text) => httpCustomer.getCustomerPageList({
    CustomerName: '', Mobile: '', [field()]: text, type, CustomerID: 0, CustomerType: -1, LabelID: '',
    OperatorID: may(Right.seeAllCustomers) ? 0 : storage.get('loginInfo')?.UserID ?? 0, ...page,
  }), search)

export const supplierNames = textIndex(({ SupplierName, Code }: Supplier) => [SupplierName, initials(SupplierName), Code])

/**
 * Has no phone index, unlike the customers.
 */
const suppliers = wholeList(({ SupplierID }: Supplier) => SupplierID, supplierNames)

/**
 * The text is sent only as `SupplierName`; the other filters are fixed.
 */
export const useSuppliers = (search: () => string) =>
  suppliers('', (page, SupplierName) => httpSupplier.getPageSuppliers({ SupplierName, Payables: 0, UpDown: 0, OrderBy: 0, OrderField: '', ...page }), search)
