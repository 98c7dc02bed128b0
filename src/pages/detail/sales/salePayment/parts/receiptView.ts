import type { CollectionOrder } from '#model/finance.ts'
import type { Reply } from '#model/reply.ts'
import type { ChosenCustomer } from '#src/app/chosen.ts'
import { linkedDebt } from '#src/app/document/checks.ts'
import { debtRow } from '#src/app/document/debts.ts'
import { newSettleForm, type SettleForm } from '#src/app/document/forms.ts'
import { changedDate, collectionOrder } from '#src/app/document/records.ts'
import { withChanges, type Typed } from '#src/app/record.ts'
import { WalkInRetailCustomer } from '#src/app/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { refused } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/written.ts'

/** A saved receipt that is looked at, or edited. */
export interface ReceiptView {
  /** As the server keeps it. */
  stored: CollectionOrder
  /** It was saved with the sales that it settles: it can only be deleted. */
  back: boolean
  salePayment: SettleForm
  customer: ChosenCustomer
  SettleAccountID: number
}

/** Reads a receipt with the sales that it settled. */
export const readReceipt = async (orderID: number): Promise<Reply<ReceiptView>> => {
  const [receipt, linked] = await Promise.all([httpFinance.getCollectionOrder(orderID), httpFinance.getRelevanceSalesOrder(orderID)])
  const { Data: stored } = receipt
  if (receipt.ret !== 200 || !stored) return refused(receipt)
  if (linked.ret !== 200) return refused(linked)
  const { CustomerID, CustomerName, Pay, Desc, OperatorID, OrderDate, SettleAccountID } = stored
  const { ret, Data: customer } = await httpCustomer.getCustomerById(CustomerID)
  const relevanceOrderList = (linked.Data ?? []).map(order => debtRow(order, true))
  const view: ReceiptView = {
    stored,
    back: relevanceOrderList.length > 0,
    salePayment: { ...newSettleForm(), date: OrderDate.slice(0, 10), OperatorID, totalAmount: Pay, Remarks: Desc, relevanceOrderList },
    customer: ret === 200 && customer ? customer : { ...WalkInRetailCustomer, CustomerID, Name: CustomerName || WalkInRetailCustomer.Name },
    SettleAccountID,
  }
  return { ret: 200, Data: view }
}

/** A receipt as somebody else has left it, with what was typed into the one before. */
export const mergedReceipt = (today: ReceiptView, { loaded, typed }: Typed<ReceiptView>): ReceiptView => ({
  ...withChanges(today, { loaded, typed }),
  salePayment: withChanges(today.salePayment, { loaded: loaded.salePayment, typed: typed.salePayment }),
})

/** The receipt as it goes back to the server. */
export const sentReceipt = ({ stored: { CollectionID, OrderID, OrderDate, Version }, salePayment, customer, SettleAccountID }: ReceiptView): CollectionOrder => ({
  ...collectionOrder(salePayment, { customer, OperatorID: salePayment.OperatorID, WarehouseID: 0, SettleAccountID }),
  CollectionID,
  OrderID,
  Version,
  OrderDate: changedDate(OrderDate, salePayment.date),
})

/** Why an edited receipt can't be saved. */
export const receiptRefusal = ({ salePayment: { totalAmount, relevanceOrderList }, customer }: ReceiptView) => {
  if (!totalAmount) return txt('金额不能为零')
  if (!customer.Name) return txt('客户不能为空')
  return relevanceOrderList.length && totalAmount !== linkedDebt({ relevanceOrderList }) ? txt('还款金额和欠款金额不一致') : undefined
}

/** Takes what the pickers have handed over since the page was last seen. */
export const takeHandbacks = (receipt: ReceiptView) => {
  const customer = storage.take('guestInfo')
  if (customer) {
    receipt.customer = customer
    Object.assign(receipt.salePayment, { relevanceOrderList: [], debtParty: 0, totalAmount: 0 })
  }
  const debts = storage.take('relevanceOrderArr')
  if (debts?.relevanceOrderList.length) {
    const { relevanceOrderList, CustomerID } = debts
    Object.assign(receipt.salePayment, { relevanceOrderList, debtParty: CustomerID, totalAmount: linkedDebt({ relevanceOrderList }) })
  }
}
