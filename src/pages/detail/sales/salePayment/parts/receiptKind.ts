import { Right } from '#model/rights.ts'
import { fetchLatestCustomer } from '#src/app/document/latestParties.ts'
import { chooseSalesToSettle } from '#src/app/document/pickers.ts'
import { saleDebtRow } from '#src/app/document/settle/debts.ts'
import { unlinkDebtsOfOthers, keysAndDateToSend, linkDebts, toSettlement, type SettlementKind } from '#src/app/document/settle/settlement.ts'
import { collectionOrder } from '#src/app/document/settle/settleRecords.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** A receipt from a customer, with the sales that it settles. */
export const receiptKind: SettlementKind<ChosenCustomer> = {
  party: 'customer',
  code: 'SKD',
  changes: { edit: { right: Right.editSales, obstacles: ['right'] }, remove: { right: Right.deleteSales, obstacles: ['right'] } },
  names: txt({ linked: '已关联销售订单', number: '订单单号', day: '开单日期', sum: '订单金额', debt: '订单欠款' }),
  linkedCode: 'XSD',
  missingPartyText: txt('客户不能为空'),
  read: async orderID => {
    const [order, { ret, Data }] = await Promise.all([httpFinance.getCollectionOrder(orderID), httpFinance.getRelevanceSalesOrder(orderID)])
    return toSettlement(order, { ret, Data: Data?.map(sale => saleDebtRow(sale, true)) }, fetchLatestCustomer)
  },
  put: receipt => {
    const { salePayment, party: customer, SettleAccountID } = receipt
    return httpFinance.putCollectionOrder({
      ...collectionOrder(salePayment, { customer, OperatorID: salePayment.OperatorID, WarehouseID: 0, SettleAccountID }),
      ...keysAndDateToSend(receipt),
    })
  },
  remove: httpFinance.delCollectionOrder,
  link: ({ salePayment, stored: { StoreID }, party }) => void chooseSalesToSettle(salePayment, { ...party, StoreID }, true),
  takePickerResults: receipt => {
    const customer = storage.take('guestInfo')
    if (customer) {
      receipt.party = customer
      unlinkDebtsOfOthers(receipt.salePayment, customer)
    }
    const debts = storage.take('relevanceOrderArr')
    linkDebts(receipt.salePayment, debts?.CustomerID, debts?.relevanceOrderList, debts?.owed)
  },
  toListFields: ({ stored: { OrderID }, party: { CustomerID } }) => ({ OrderID, CustomerID }),
  notifyLinkedPage: delPayment => { storage.set('fromPayment', { fromPayment: true, delPayment }) },
}
