import type { MemberSetting } from '#model/member.ts'
import type { ButtonTag, Hover } from '#src/app/document/billingLinks.ts'
import { newFundForm, newGoodsForm, newSettleForm, type FundForm, type GoodsForm, type SettleForm } from '#src/app/document/forms.ts'
import type { Freight } from '#src/app/document/purchase/freight.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer, WalkInSupplier, type Party } from '#src/app/parties/party.ts'
import { transDate } from '#src/utils/dates.ts'

/** What the page knows of each document beside its contents. */
interface FormContext {
  /** The settle account; 0 = the default one. */
  buttonAccount: number
  /** The goods that the scan on the home screen has put there. */
  scanned?: number
  /** Whose it was, and with which goods, when it was sent: until an answer comes. */
  sent?: { party?: Party, goods: number[] }
  /** Dates that were chosen ahead, once their day has come. */
  reached?: Partial<Record<'date' | 'DeliveryDate', string>>
}

type WithCustomer<Form> = Form & FormContext & { party: ChosenCustomer }
type WithSupplier<Form> = Form & FormContext & { party: ChosenSupplier }
/** Names whom it concerns itself. */
type FundFormInContext = FundForm & FormContext & { party?: undefined }

/** What is entered on the page: each kind of document has a form of its own. */
export interface BillingForms {
  saleShipment: WithCustomer<GoodsForm>
  saleReturn: WithCustomer<GoodsForm>
  salePayment: WithCustomer<SettleForm>
  purchaseShipment: WithSupplier<GoodsForm>
  purchaseReturn: WithSupplier<GoodsForm>
  purchasePayment: WithSupplier<SettleForm>
  otherIncome: FundFormInContext
  otherExpense: FundFormInContext
  /** A reservation. */
  pageItem: WithCustomer<GoodsForm>
}

export const newForms = (WarehouseID?: number): BillingForms => {
  const walkInCustomer = { party: WalkInRetailCustomer, buttonAccount: 0 }
  const walkInSupplier = { party: WalkInSupplier, buttonAccount: 0 }
  return {
    saleShipment: { ...newGoodsForm({ WarehouseID }), ...walkInCustomer },
    saleReturn: { ...newGoodsForm({ WarehouseID }), ...walkInCustomer },
    salePayment: { ...newSettleForm(), ...walkInCustomer },
    purchaseShipment: { ...newGoodsForm({ WarehouseID }), ...walkInSupplier, IsArrival: 1 },
    purchaseReturn: { ...newGoodsForm({ WarehouseID }), ...walkInSupplier },
    purchasePayment: { ...newSettleForm(), ...walkInSupplier },
    otherIncome: { ...newFundForm(), buttonAccount: 0 },
    otherExpense: { ...newFundForm(), buttonAccount: 0 },
    // Its two days are chosen apart.
    pageItem: { ...newGoodsForm({ WarehouseID }), ...walkInCustomer, DeliveryDate: transDate() },
  }
}

/** Everything that the page holds: what is entered outlives a reload. */
export interface BillingState {
  /** The tab; none without any right to bill. */
  hover?: Hover
  saleButtonTag: ButtonTag
  purchaseButtonTag: ButtonTag
  /** The freight that was entered last, and the account that pays it. */
  purchaseExpress: Freight
  defaultReceive: boolean
  memberSetting?: MemberSetting
  forms: BillingForms
}

/**
 * Takes what a screen has changed. An emptied bill takes the field away in which the cursor stood:
 * what that still says belongs to the one before.
 */
export const changeForm = <Form extends { RequestID: string }>(form: Form, changed: Form) => {
  if (changed.RequestID === form.RequestID) Object.assign(form, changed)
}
