import { computed } from 'vue'
import type { Customer, CustomerLabel } from '#model/customer.ts'
import { Right } from '#model/rights.ts'
import { searched } from '#model/searched.ts'
import type { Supplier } from '#model/supplier.ts'
import { translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { isStoredCustomer, partyName, type Party } from '#src/app/parties/walkIns.ts'
import { may } from '#src/app/rights.ts'
import { textIndex, wholeList } from '#src/app/wholeList.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { troubleOf } from '#src/datas/http.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'

/** A customer as his pages hand him on, with the names that they add. */
export interface HandedCustomer extends Customer {
  CustomerTypeName?: string
  /** He was deleted. */
  isDel?: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** 1 = a customer was added since his list was seen. */
    isAddCustomerSuccess: 0 | 1
    /** What became of the customer whose record was looked at. */
    editCustomerDetail: HandedCustomer
    /** The tags that a customer has, and gets. */
    selectedLabel: CustomerLabel[]
  }
}

/** 0 = everybody's customers; whoever may not see them sees his own. */
export const operatorSeen = () => may(Right.seeAllCustomers) ? 0 : storage.get('loginInfo')?.UserID ?? 0

export const customerNames = textIndex((customer: ChosenCustomer) => searched.customer.map(column => customer[column]))
export const customerPhones = textIndex((customer: ChosenCustomer) => searched.phones.map(column => customer[column]))

const customers = wholeList(({ CustomerID }: Customer) => CustomerID, customerNames, customerPhones)

export const useCustomers = (search: () => string, field: () => 'CustomerName' | 'Mobile') =>
  customers('', (page, text = '') => httpCustomer.getCustomerPageList({
    CustomerName: '', Mobile: '', [field()]: text, type: 0, CustomerID: 0, CustomerType: -1, LabelID: '',
    OperatorID: operatorSeen(), ...page,
  }), search)

export const supplierNames = textIndex((supplier: Supplier) => searched.supplier.map(column => supplier[column]))

const suppliers = wholeList(({ SupplierID }: Supplier) => SupplierID, supplierNames)

export const useSuppliers = (search: () => string) => suppliers(
  '',
  (page, SupplierName = '') =>
    httpSupplier.getPageSuppliers({ SupplierName, Payables: 0, UpDown: 0, OrderBy: 0, OrderField: '', ...page }),
  search,
)

/** Tells those of a list apart who share their name: by the phone number, else by the address. */
export const useNamesakes = (parties: () => readonly Party[]) => {
  const bearers = computed(() => {
    const counts = new Map<string, number>()
    for (const name of parties().map(partyName)) counts.set(name, (counts.get(name) ?? 0) + 1)
    return counts
  })
  return (party: Party) => (bearers.value.get(partyName(party)) ?? 0) > 1 ? party.Mobile || party.Tel || party.Address : undefined
}

/**
 * A customer as the server has him now: what a list remembers of his kind, his level and his card prices no bill. Nothing without an
 * answer, which the person hears of.
 */
export const pickedCustomer = async (customer: ChosenCustomer): Promise<ChosenCustomer | undefined> => {
  if (!isStoredCustomer(customer)) return customer
  const reply = await whileLoading(translateTxt('加载中'), () => httpCustomer.getCustomerById(customer.CustomerID))
  if (reply.ret === 200 && reply.Data) return reply.Data
  showToast(translateTxt(troubleOf(reply)))
  return undefined
}
