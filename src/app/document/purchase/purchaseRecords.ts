import { unpaidPurchaseAmount } from '#model/unpaidAmount.ts'
import type { PurchaseExpressFee, PurchaseOrder, PurchaseOrderInfo } from '#model/purchase.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { dateToSend, headerToSend, printedPayment, printedLines, lineToSend, type Choices, type SettlingDocument } from '#src/app/document/records.ts'
import type { ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { isStoredParty, WalkInSupplier } from '#src/app/parties/party.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'

/** Without a supplier, the purchase is from the walk-in supplier. */
const supplierFields = ({ SupplierID, SupplierName }: ChosenSupplier) =>
  ({ SupplierID: SupplierID || WalkInSupplier.SupplierID, SupplierName: SupplierName || WalkInSupplier.SupplierName })

const purchaseOnlyFields = (form: GoodsForm) => ({
  PurchaseOrderImg: form.imgArr.join(';'),
  IsArrival: form.IsArrival,
  IsReserveOrder: 1,
} as const)

export const purchaseOrderInfo = (form: GoodsForm, supplier: ChosenSupplier, choices: Choices, isReturn: boolean): PurchaseOrderInfo => {
  const PurchaseOrder: PurchaseOrder = {
    ...headerToSend(form, choices),
    ...supplierFields(supplier),
    ExpressID: 0,
    PurchaseOrderID: form.PurchaseOrderID ?? 0,
    ...isReturn ? {} : purchaseOnlyFields(form),
  }
  // If a discount makes the whole purchase free, its lines still say what the products are worth.
  const rate = form.discountRate || (isReturn ? 0 : 100)
  return { RequestID: form.RequestID, PurchaseOrder, PurchaseOrderProducts: form.items.map(line => lineToSend(line, rate)) }
}

/** `OrderID` is 0: the server links the freight to the purchase that names its id. */
export const freightToSend = (
  form: GoodsForm,
  supplier: ChosenSupplier,
  { OperatorID, SettleAccountID }: Pick<Choices, 'OperatorID' | 'SettleAccountID'>,
): PurchaseExpressFee => ({
  PurchaseExpressFeeID: form.PurchaseExpressFeeID ?? 0,
  GroupID: 0,
  OrderID: 0,
  StoreID: 0,
  OperatorID,
  ...supplierFields(supplier),
  SettleAccountID,
  Pay: form.PurchaseExpressFeePrice ?? 0,
  OrderDate: dateToSend(form.at, form.date),
  Created: '',
})

export const printedPurchase = (
  OrderID: number,
  { PurchaseOrder, PurchaseOrderProducts }: PurchaseOrderInfo,
  form: GoodsForm,
  supplier: ChosenSupplier,
  isReturn: boolean,
  settledBy?: SettlingDocument,
): PrintOrderInfo => {
  const isStored = isStoredParty(supplier)
  const debt = settledBy ? 0 : unpaidPurchaseAmount(PurchaseOrder)
  return {
    orderType: isReturn ? 'TJHD' : 'JHD',
    isReturn: isReturn ? '1' : '0',
    order: {
      ...PurchaseOrder,
      ...printedPayment(PurchaseOrder, form, settledBy),
      OrderID,
      CustomerName: PurchaseOrder.SupplierName,
      discountRate: twoDecimal(form.discountRate),
      AccumulativeArrears: isStored ? sum([supplier.Payables, isReturn ? -debt : debt]) : 0,
      CustomerMobile: isStored ? supplier.Mobile : '',
      CustomerAddress: isStored ? supplier.Address : '',
    },
    products: printedLines(PurchaseOrderProducts, form),
  }
}
