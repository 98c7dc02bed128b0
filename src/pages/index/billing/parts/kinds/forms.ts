import type { MemberSetting } from '#model/member.ts'
import type { ButtonTag, Hover } from '#src/app/document/billingWays.ts'
import { newFundForm, newGoodsForm, newSettleForm, type FundForm, type GoodsForm, type SettleForm } from '#src/app/document/forms.ts'
import type { Freight } from '#src/app/document/purchase/freight.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosen.ts'
import { transDate } from '#src/utils/dates.ts'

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
  // Its two days are chosen apart.
  pageItem: { ...newGoodsForm({ WarehouseID }), DeliveryDate: transDate() },
})

/** Everything that the page holds: what is entered outlives a reload. */
export interface Billing {
  /** The tab; none without any right to bill. */
  hover?: Hover
  saleButtonTag: ButtonTag
  purchaseButtonTag: ButtonTag
  /** Whose documents are entered. */
  customer: ChosenCustomer
  supplier: ChosenSupplier
  /** The settle account; 0 = the default one. */
  buttonAccount: number
  /** The freight that was entered last, and the account that pays it. */
  purchaseExpress: Freight
  defaultReceive: boolean
  memberSetting?: MemberSetting
  forms: Forms
}
