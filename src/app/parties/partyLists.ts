import { computed } from 'vue'
import type { Customer, CustomerLabel } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { searchColumns } from '#model/searchColumns.ts'
import type { Supplier } from '#model/supplier.ts'
import { translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, partyName, type Party } from '#src/app/parties/party.ts'
import { may } from '#src/app/rights.ts'
import { createTextIndex, defineCachedList } from '#src/app/cachedList.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { errorText } from '#src/datas/http.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'

/** A customer as his pages hand him on, with the names that they add. */
export interface CustomerPageResult extends Customer {
  CustomerTypeName?: string
  /** He was deleted. */
  isDel?: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** 1 = a customer was added since his list was seen. */
    isAddCustomerSuccess: 0 | 1
    /** What became of the customer whose record was looked at. */
    editCustomerDetail: CustomerPageResult
    /** The tags that a customer has, and gets. */
    selectedLabel: CustomerLabel[]
  }
}

/** 0 = everybody's customers; whoever may not see them sees his own. */
export const customerOperatorFilter = () => may(Right.seeAllCustomers) ? 0 : storage.get('loginInfo')?.UserID ?? 0

export const customerNameIndex = createTextIndex((customer: ChosenCustomer) => searchColumns.customer.map(column => customer[column]))
export const customerPhoneIndex = createTextIndex((customer: ChosenCustomer) => searchColumns.phones.map(column => customer[column]))

const useCachedCustomers = defineCachedList(({ CustomerID }: Customer) => CustomerID, customerNameIndex, customerPhoneIndex)

export const useCustomers = (search: () => string, field: () => 'CustomerName' | 'Mobile') =>
  useCachedCustomers('', (page, text = '') => httpCustomer.getCustomerPageList({
    CustomerName: '', Mobile: '', [field()]: text, type: 0, CustomerID: 0, CustomerType: -1, LabelID: '',
    OperatorID: customerOperatorFilter(), ...page,
  }), search)

export const supplierNameIndex = createTextIndex((supplier: Supplier) => searchColumns.supplier.map(column => supplier[column]))

const useCachedSuppliers = defineCachedList(({ SupplierID }: Supplier) => SupplierID, supplierNameIndex)

export const useSuppliers = (search: () => string) => useCachedSuppliers(
  '',
  (page, SupplierName = '') =>
    httpSupplier.getPageSuppliers({ SupplierName, Payables: 0, UpDown: 0, OrderBy: 0, OrderField: '', ...page }),
  search,
)

/** Tells those of a list apart who share their name: by the phone number, else by the address. */
export const useNamesakeContacts = (parties: () => readonly Party[]) => {
  const countsByName = computed(() => {
    const counts = new Map<string, number>()
    for (const name of parties().map(partyName)) counts.set(name, (counts.get(name) ?? 0) + 1)
    return counts
  })
  return (party: Party) => (countsByName.value.get(partyName(party)) ?? 0) > 1 ? party.Mobile || party.Tel || party.Address : undefined
}

/**
 * A customer as the server has him now: what a list remembers of his kind, his level and his card prices no bill. Nothing without an
 * answer, which the person hears of.
 */
export const fetchChosenCustomer = async (customer: ChosenCustomer): Promise<ChosenCustomer | undefined> => {
  if (!isStoredCustomer(customer)) return customer
  const reply = await whileLoading(translateTxt('加载中'), () => httpCustomer.getCustomerById(customer.CustomerID))
  if (reply.ret === 200 && reply.Data) return reply.Data
  showToast(translateTxt(errorText(reply)))
  return undefined
}
