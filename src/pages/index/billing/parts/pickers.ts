/*
 * Opens the pages for a sale's other income, other expenses and express. An entry already on the
 * form is put into storage before its page opens; without one, storage is left as it is.
 */
import { openPicker } from '#src/app/document/pickers.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import { storage } from '#src/runtime/storage.ts'
import type { Billing } from './billing.ts'

export const editIncomeFees = ({ saleShipment }: Billing) => {
  if (saleShipment.otherIncome) storage.set('otherIncome', saleShipment.otherIncome)
  openPicker('selectOtherIncome/selectOtherIncome')
}

export const editExpendFees = ({ saleShipment }: Billing) => {
  if (saleShipment.otherExpend) storage.set('otherExpend', saleShipment.otherExpend)
  openPicker('selectOtherExpend/selectOtherExpend')
}

export const editExpress = ({ saleShipment, customer }: Billing) => {
  // An existing express entry goes first: the early return means that customer details are passed
  // only when there is none.
  if (saleShipment.expressItem) {
    storage.set('billExpressItem', saleShipment.expressItem)
    return openPicker('express', { hasitem: 1 })
  }
  const isKnown = isStoredCustomer(customer)
  openPicker('express', { CustomerMobile: isKnown ? customer.Mobile : '', CustomerName: isKnown ? customer.Name : '' })
}
