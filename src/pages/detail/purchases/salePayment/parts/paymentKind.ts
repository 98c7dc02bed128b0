import { Right } from '#model/rights.ts'
import { fetchLatestSupplier } from '#src/app/document/latestParties.ts'
import { choosePurchasesToSettle } from '#src/app/document/pickers.ts'
import { purchaseDebtRow } from '#src/app/document/settle/debts.ts'
import { keysAndDateToSend, toSettlement, type SettlementKind } from '#src/app/document/settle/settlement.ts'
import { paymentOrder } from '#src/app/document/settle/settleRecords.ts'
import type { ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** A payment to a supplier, with the purchases that it settles. */
export const paymentKind: SettlementKind<ChosenSupplier> = {
  party: 'supplier',
  code: 'FKD',
  changes: { edit: { right: Right.editPurchases, obstacles: ['right'] }, remove: { right: Right.deletePurchases, obstacles: ['right'] } },
  names: txt({ linked: '已关联进货单', number: '单 号', day: '日 期', sum: '金 额', debt: '付 款' }),
  linkedCode: 'JHD',
  missingPartyText: txt('供应商不能为空'),
  read: async orderID => {
    const [order, { ret, Data }] = await Promise.all([
      httpFinance.getPaymentOrder(orderID),
      httpPurchaseOrder.getPurchaseOrderByPaymentOrder(orderID),
    ])
    return toSettlement(order, { ret, Data: Data?.map(purchase => purchaseDebtRow(purchase, true)) }, fetchLatestSupplier)
  },
  put: payment => {
    const { salePayment, party: { SupplierID }, SettleAccountID } = payment
    return httpFinance.putPaymentOrder({
      ...paymentOrder(salePayment, SupplierID, { OperatorID: salePayment.OperatorID, WarehouseID: 0, SettleAccountID }),
      ...keysAndDateToSend(payment),
    })
  },
  remove: httpFinance.delPaymentOrder,
  link: ({ salePayment, stored: { StoreID }, party }) => {
    if (!party.SupplierID) return txt('请选择供应商')
    choosePurchasesToSettle(salePayment, { ...party, StoreID }, true)
    return undefined
  },
  takePickerResults: payment => {
    const supplier = storage.take('supplierInfo')
    if (supplier) {
      // The linked purchases belong to the previous supplier.
      if (supplier.SupplierID !== payment.party.SupplierID) payment.salePayment.relevanceOrderList = []
      payment.party = supplier
    }
    // Linking purchases doesn't change the amount of a payment, unlike that of a receipt. Saving is refused if the two don't match.
    const { relevancePurchasePayList: rows, owed = payment.salePayment.owed } = storage.take('relevancePurchasePayArr') ?? {}
    if (rows) Object.assign(payment.salePayment, { relevanceOrderList: rows.filter(({ selected }) => selected), owed })
  },
  toListFields: ({ party: { SupplierID } }) => ({ SupplierID }),
}
