import { openGoodsPicker, openPartyPicker, openPicker } from '#src/app/document/pickers.ts'
import { translateTxt } from '#src/app/language.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import type { BillingState } from './billingForms.ts'
import type { GoodsKind } from './kind.ts'
import { customerForPrices } from './terms.ts'

/** Opens the product picker, with the customer's prices for sales and with purchase prices for purchases. */
export const openGoodsPickerForBill = (bill: BillingState, kind: GoodsKind) => {
  const { form, from } = kind
  const buyer = customerForPrices(bill, kind)
  openGoodsPicker(bill.forms[form], buyer
    ? { from, type: buyer.CustomerType, customerid: buyer.CustomerID }
    : { from: 'purchase', fromPage: from, type: 2 })
}

/** Opens the list of customers or suppliers. A return of a sale or purchase keeps the party of that document. */
export const openPartyPickerForBill = ({ forms }: BillingState, { form, party }: GoodsKind, withoutWalkIns = false) => {
  if (forms[form].returnable) showToast(translateTxt('退货单属于原单据的客户或供应商，不能更换'))
  else openPartyPicker(party, withoutWalkIns)
}

export const openExtraFees = ({ forms: { saleShipment } }: BillingState) => {
  if (saleShipment.otherIncome) storage.set('otherIncome', saleShipment.otherIncome)
  openPicker('selectOtherIncome/selectOtherIncome')
}

export const openSaleCosts = ({ forms: { saleShipment } }: BillingState) => {
  if (saleShipment.otherExpend) storage.set('otherExpend', saleShipment.otherExpend)
  openPicker('selectOtherExpend/selectOtherExpend')
}
