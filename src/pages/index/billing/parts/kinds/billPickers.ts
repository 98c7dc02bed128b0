import { chooseGoods, chooseParty, openPicker } from '#src/app/document/pickers.ts'
import { translateTxt } from '#src/app/language.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import type { BillingState } from './billingForms.ts'
import type { GoodsKind } from './kind.ts'
import { customerForPrices } from './terms.ts'

/** Goods are sold at the customer's prices, and bought at their own. */
export const pickGoodsForBill = (bill: BillingState, kind: GoodsKind) => {
  const { form, from } = kind
  const buyer = customerForPrices(bill, kind)
  chooseGoods(bill.forms[form], buyer
    ? { from, type: buyer.CustomerType, customerid: buyer.CustomerID }
    : { from: 'purchase', fromPage: from, type: 2 })
}

/** Goods that come back from a document belong to its party. */
export const choosePartyForBill = ({ forms }: BillingState, { form, party }: GoodsKind, isDefault = false) => {
  if (forms[form].returnable) showToast(translateTxt('退货单属于原单据的客户或供应商，不能更换'))
  else chooseParty(party, isDefault)
}

export const editIncomeFees = ({ forms: { saleShipment } }: BillingState) => {
  if (saleShipment.otherIncome) storage.set('otherIncome', saleShipment.otherIncome)
  openPicker('selectOtherIncome/selectOtherIncome')
}

export const editExpendFees = ({ forms: { saleShipment } }: BillingState) => {
  if (saleShipment.otherExpend) storage.set('otherExpend', saleShipment.otherExpend)
  openPicker('selectOtherExpend/selectOtherExpend')
}
