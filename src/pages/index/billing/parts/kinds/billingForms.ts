import type { MemberSetting } from '#model/member.ts'
import type { ButtonTag, Hover } from '#src/app/document/billingLinks.ts'
import { newFundForm, newGoodsForm, newSettleForm, type FundForm, type GoodsForm, type SettleForm } from '#src/app/document/forms.ts'
import type { Freight } from '#src/app/document/purchase/freight.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer, WalkInSupplier, type Party } from '#src/app/parties/party.ts'
import { transDate } from '#src/utils/dates.ts'

/** What the billing page stores with each form, besides the document itself. */
interface FormContext {
  /** The payment account; 0 = the default one. */
  buttonAccount: number
  /** The `ProductID` of the product that was scanned on the home screen. */
  scanned?: number
  /** Party and product ids of the form when it was last sent. They tell later whether the form still holds the same document. */
  sent?: { party?: Party, goods: number[] }
  /** Dates that the user chose ahead and that are now today's. They stay when the next day begins. */
  reached?: Partial<Record<'date' | 'DeliveryDate', string>>
}

type WithCustomer<Form> = Form & FormContext & { party: ChosenCustomer }
type WithSupplier<Form> = Form & FormContext & { party: ChosenSupplier }
/** The party of other income and expenses is in `otherCompany`. */
type FundFormInContext = FundForm & FormContext & { party?: undefined }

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
    // Set from the start, so that another order date doesn't change the delivery date.
    pageItem: { ...newGoodsForm({ WarehouseID }), ...walkInCustomer, DeliveryDate: transDate() },
  }
}

/** All data of the billing page. It survives a reload. */
export interface BillingState {
  /** The number of the open tab; undefined if no tab is open, as for a user without the rights. */
  hover?: Hover
  saleButtonTag: ButtonTag
  purchaseButtonTag: ButtonTag
  /** The freight that was entered last for a purchase, and the account that pays it. Both are suggested for the next purchase. */
  purchaseExpress: Freight
  defaultReceive: boolean
  memberSetting?: MemberSetting
  forms: BillingForms
}

/**
 * Applies an edit to its form. If the form was emptied meanwhile, the edit is dropped: the field that had the cursor reports
 * its old text once more when it disappears.
 */
export const updateIfSameForm = <Form extends { RequestID: string }>(form: Form, editedForm: Form) => {
  if (editedForm.RequestID === form.RequestID) Object.assign(form, editedForm)
}
