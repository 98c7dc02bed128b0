import type { MemberSetting } from '#model/member.ts'
import type { ButtonTag, Hover } from '#src/app/billing.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/chosen.ts'
import type { Terms } from '#src/app/document/amounts.ts'
import { newGoodsForm, newSettleForm, type GoodsForm, type SettleForm } from '#src/app/document/forms.ts'
import type { Entry } from './kind.ts'

/** What is entered on the page: each kind of document has a form of its own. */
export interface Forms {
  saleShipment: GoodsForm
  saleReturn: GoodsForm
  salePayment: SettleForm
  purchaseShipment: GoodsForm
  purchaseReturn: GoodsForm
  purchasePayment: SettleForm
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
  purchaseExpress: { Pay: number, SettleAccountID: number }
  defaultReceive: boolean
  memberSetting?: MemberSetting
  /** The return takes back goods of one document. */
  relation: boolean
  forms: Forms
}

/** Suppliers give neither discount, card nor points. */
export const termsOf = ({ customer, memberSetting, defaultReceive }: Billing, { party, isReturn = false }: Entry): Terms =>
  party === 'customer' ? { customer, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn } : { isReturn, defaultReceive: false }
