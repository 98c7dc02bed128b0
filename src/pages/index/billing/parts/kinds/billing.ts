import type { MemberSetting } from '#model/member.ts'
import type { ButtonTag, Hover } from '#src/app/billing.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/chosen.ts'
import type { Terms } from '#src/app/document/amounts.ts'
import type { Freight } from '#src/app/document/freight.ts'
import { newFundForm, newGoodsForm, newSettleForm, type FundForm, type GoodsForm, type SettleForm } from '#src/app/document/forms.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import type { Entry, GoodsEntry } from './kind.ts'

/** What is entered on the page: each kind of document has a form of its own. */
export interface Forms {
  saleShipment: GoodsForm
  saleReturn: GoodsForm
  salePayment: SettleForm
  purchaseShipment: GoodsForm
  purchaseReturn: GoodsForm
  purchasePayment: SettleForm
  otherIncome: FundForm
  otherExpense: FundForm
  /** A reservation. */
  pageItem: GoodsForm
}

export const newForms = (WarehouseID?: number): Forms => ({
  saleShipment: newGoodsForm({ WarehouseID }),
  saleReturn: newGoodsForm({ WarehouseID }),
  salePayment: newSettleForm(),
  purchaseShipment: { ...newGoodsForm({ WarehouseID }), IsArrival: 1 },
  purchaseReturn: newGoodsForm({ WarehouseID }),
  purchasePayment: newSettleForm(),
  otherIncome: newFundForm(),
  otherExpense: newFundForm(),
  pageItem: newGoodsForm({ WarehouseID }),
})

/** Everything that the page holds: what is entered outlives a reload. */
export interface Billing {
  /** The tab; none without any right to bill. */
  hover?: Hover
  saleButtonTag: ButtonTag
  purchaseButtonTag: ButtonTag
  /** The day on which the forms got their dates. */
  date: string
  /** Whose documents are entered. */
  customer: ChosenCustomer
  supplier: ChosenSupplier
  /** The settle account; 0 = the default one. */
  buttonAccount: number
  /** The freight that was entered last, and the account that pays it. */
  purchaseExpress: Freight
  defaultReceive: boolean
  memberSetting?: MemberSetting
  /** The return takes back goods of one document. */
  relation: boolean
  forms: Forms
}

/** Suppliers give neither discount, card nor points, and reserved goods are paid for when they are delivered. */
export const termsOf = ({ customer, memberSetting, defaultReceive }: Billing, { form, party, isReturn = false }: Entry): Terms => {
  if (form === 'pageItem') return { isReturn, defaultReceive: true }
  return party === 'customer' ? { customer, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn } : { isReturn, defaultReceive: false }
}

/** At whose prices goods stand on a bill. Reservations know retail and wholesale only, and wholesale until it is known whose they are. */
export const buyerOf = ({ customer }: Billing, { form }: GoodsEntry): ChosenCustomer => {
  if (form !== 'pageItem') return customer
  if (!isStoredCustomer(customer)) return { CustomerID: 0, Name: '', CustomerType: 1 }
  return customer.CustomerType === 0 ? customer : { ...customer, CustomerType: 1 }
}
