import { computed } from 'vue'
import type { Customer, CustomerLabel } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { searchColumns } from '#model/searchColumns.ts'
import type { Supplier } from '#model/supplier.ts'
import { translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, partyName, type Party } from '#src/app/parties/party.ts'
import { may } from '#src/app/rights.ts'
import { createSearchIndex, defineCachedList } from '#src/app/cachedList.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { errorText } from '#src/datas/http.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'

/** A customer as their page passes them back to the list, which updates their row or, with `isDel`, removes it. */
export interface CustomerPageResult extends Customer {
  CustomerTypeName?: string
  isDel?: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** 1 = a customer was added since the list was shown. */
    isAddCustomerSuccess: 0 | 1
    /** The customer that was opened from a list, after they were edited or deleted. */
    editCustomerDetail: CustomerPageResult
    /** Passed to the page that chooses a customer's labels, and back. */
    selectedLabel: CustomerLabel[]
  }
}

/** The `OperatorID` to filter customers by; 0 = no filter. Without the right `seeAllCustomers`, users see only their own. */
export const customerOperatorFilter = () => may(Right.seeAllCustomers) ? 0 : storage.get('loginInfo')?.UserID ?? 0

export const customerNameIndex = createSearchIndex((customer: ChosenCustomer) => searchColumns.customer.map(column => customer[column]))
export const customerPhoneIndex = createSearchIndex((customer: ChosenCustomer) => searchColumns.phones.map(column => customer[column]))

const useCachedCustomers = defineCachedList(({ CustomerID }: Customer) => CustomerID, customerNameIndex, customerPhoneIndex)

export const useCustomers = (search: () => string, field: () => 'CustomerName' | 'Mobile') =>
  useCachedCustomers('', (page, text = '') => httpCustomer.getCustomerPageList({
    CustomerName: '', Mobile: '', [field()]: text, type: 0, CustomerID: 0, CustomerType: -1, LabelID: '',
    OperatorID: customerOperatorFilter(), ...page,
  }), search)

export const supplierNameIndex = createSearchIndex((supplier: Supplier) => searchColumns.supplier.map(column => supplier[column]))

const useCachedSuppliers = defineCachedList(({ SupplierID }: Supplier) => SupplierID, supplierNameIndex)

export const useSuppliers = (search: () => string) => useCachedSuppliers(
  '',
  (page, SupplierName = '') =>
    httpSupplier.getPageSuppliers({ SupplierName, Payables: 0, UpDown: 0, OrderBy: 0, OrderField: '', ...page }),
  search,
)

/** Returns a phone number or address for each party whose name appears more than once in the list, to tell them apart. */
export const useNamesakeContacts = (parties: () => readonly Party[]) => {
  const countsByName = computed(() => {
    const counts = new Map<string, number>()
    for (const name of parties().map(partyName)) counts.set(name, (counts.get(name) ?? 0) + 1)
    return counts
  })
  return (party: Party) => (countsByName.value.get(partyName(party)) ?? 0) > 1 ? party.Mobile || party.Tel || party.Address : undefined
}

/**
 * Reads the latest version of a customer for a document: their price class, member level and card balance may have changed
 * since the list was loaded. If no reply comes, shows a notice and returns undefined.
 */
export const fetchCustomerOrNotify = async (customer: ChosenCustomer): Promise<ChosenCustomer | undefined> => {
  if (!isStoredCustomer(customer)) return customer
  const reply = await whileLoading(translateTxt('加载中'), () => httpCustomer.getCustomerById(customer.CustomerID))
  if (reply.ret === 200 && reply.Data) return reply.Data
  showToast(translateTxt(errorText(reply)))
  return undefined
}
