import type { CollectionOrder, PaymentOrder } from '#model/finance.ts'
import type { SettleForm } from '#src/app/document/forms.ts'
import { dateToSend, serverAssignedIDs, type Choices } from '#src/app/document/records.ts'
import type { SaleChoices } from '#src/app/document/sale/saleRecords.ts'

const settlementFields = (form: SettleForm, { OperatorID, SettleAccountID }: Choices) => ({
  ...serverAssignedIDs,
  RequestID: form.RequestID,
  CollectionID: 0,
  Pay: form.totalAmount,
  SettleAccountID,
  OrderDate: dateToSend(form.at, form.date),
  Desc: form.Remarks,
  OperatorID,
})

export const collectionOrder = (form: SettleForm, { customer, ...choices }: SaleChoices): CollectionOrder => ({
  ...settlementFields(form, choices),
  CustomerID: customer.CustomerID,
  SalesOrderIDs: form.relevanceOrderList.filter(({ selected }) => selected).map(({ OrderID }) => OrderID).join(','),
})

/** `PurchaseOrderIDs` has all purchases that could be linked: `7_1` = settled by this payment, `7_0` = not. */
export const paymentOrder = (form: SettleForm, SupplierID: number, choices: Choices): PaymentOrder => ({
  ...settlementFields(form, choices),
  SupplierID,
  PurchaseOrderIDs: form.relevanceOrderList.map(({ OrderID, selected }) => `${OrderID}_${selected ? 1 : 0}`).join(','),
})
