import { withLines } from '#src/app/document/amounts.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { openGoodsPicker } from '#src/app/document/pickers.ts'
import { handleScannedCode } from '#src/app/document/scanning.ts'
import { takeCartFromPicker, withScannedProduct } from '#src/app/document/takeCart.ts'
import { storage } from '#src/runtime/storage.ts'
import { purchaseTerms, type PurchaseView } from './purchaseView.ts'

/** Replaces the lines after some were edited or removed; the discount rate stays. */
export const setItems = (purchase: PurchaseView, items: BillLine[]) => {
  purchase.saleShipment = withLines(purchase.saleShipment, items, purchaseTerms(purchase))
}

export const chooseGoodsForPurchase = ({ saleShipment, isReturn }: PurchaseView) =>
  openGoodsPicker(saleShipment, { from: 'purchase', fromPage: isReturn ? 'purchaseReturn' : 'purchaseShipment', type: 2 })

export const scanIntoPurchase = (purchase: PurchaseView, code: string) => handleScannedCode(code, goods => {
  purchase.saleShipment = withScannedProduct(purchase.saleShipment, goods, purchaseTerms(purchase))
})

/** Takes over what was chosen on other pages since this page was last shown. */
export const takePurchasePickerResults = (purchase: PurchaseView) => {
  purchase.supplier = storage.take('supplierInfo') ?? purchase.supplier
  purchase.saleShipment = takeCartFromPicker(purchase.saleShipment, purchaseTerms(purchase))
}
