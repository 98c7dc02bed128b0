import type { CollectionOrder } from '#model/finance.ts'
import type { MemberSetting } from '#model/member.ts'
import type { Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { withoutMemberEntries, withPaymentsWithinBalance } from '#src/app/document/amounts.ts'
import type { GoodsForm } from '#src/app/document/forms.ts'
import { fetchDocumentCustomer } from '#src/app/document/latestParties.ts'
import { mergedForm } from '#src/app/document/savedForm.ts'
import { accountOrDefault, warehouseIDOrMainIfZero } from '#src/app/document/storeLists.ts'
import type { Terms } from '#src/app/document/terms.ts'
import { fetchStockUpdater } from '#src/app/document/warehouses.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { may } from '#src/app/rights.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { storage } from '#src/runtime/storage.ts'
import { editedSalesOrderInfo, excludeSaleFromBalances, saleFormFromStored } from './savedSale.ts'

/** A saved sale or sales return, as its page shows and edits it. */
export interface SaleView {
  isReturn: boolean
  /** The record as the server sent it. */
  stored: SalesOrderInfo
  /** The form on the page, with edits that aren't saved yet. */
  saleShipment: GoodsForm
  customer: ChosenCustomer
  SettleAccountID: number
  memberSetting?: MemberSetting
  /** The receipt that settled this sale. */
  relevancePayOrder: CollectionOrder[]
}

/** Reads a sale or return with all that its amounts depend on, such as customer, member settings and receipt. */
const loadSaleView = async (
  asked: Promise<Reply<SalesOrderInfo>>,
  isReturn: boolean,
  receipts: Promise<Reply<CollectionOrder[]>> | undefined,
): Promise<Reply<SaleView>> => {
  const [order, { Data: units = [] }, setting, settledBy] = await Promise.all([
    asked,
    httpProduct.getUnits(),
    httpCustomer.memberSettingList(),
    receipts,
  ])
  const { Data: stored } = order
  if (order.ret !== 200 || !stored) return toRefusal(order)
  if (setting.ret !== 200) return toRefusal(setting)
  const [{ Data: goods = [] }, customer] = await Promise.all([
    httpProduct.postProductPrice(stored.SaleOrderProducts.map(({ ProductID }) => ProductID)), fetchDocumentCustomer(stored.SalesOrder),
  ])
  // If the receipt can't be read, the sale isn't shown: it would look unpaid, and be printed and shared so.
  if (!customer || settledBy?.ret === 0) return { ret: 0 }
  const sale: SaleView = {
    isReturn,
    stored,
    saleShipment: saleFormFromStored(stored, goods, units, isReturn),
    customer,
    SettleAccountID: stored.SalesOrder.SettleAccountID || accountOrDefault(storage.get('settleAccountList') ?? [], 0)?.SettleAccountID || 0,
    memberSetting: setting.Data,
    relevancePayOrder: settledBy?.Data ?? [],
  }
  return { ret: 200, Data: sale }
}

export const fetchSale = (orderID: number) =>
  loadSaleView(httpSalesOrder.getSaleOrderInfo(orderID), false, httpSalesOrder.getRelevancePayOrder(orderID))
export const fetchSaleReturn = (orderID: number) =>
  loadSaleView(httpSalesOrder.getSaleReturnOrderInfo(orderID), true, undefined)

/** Users without the right to receive money can't change how much was received. */
export const saleTerms = ({ isReturn, customer, stored: { SalesOrder: before }, memberSetting }: SaleView) => ({
  customer: excludeSaleFromBalances(customer, before, isReturn),
  memberSetting,
  isReturn,
  defaultReceive: !isReturn && !may(Right.receivePayment),
  exactPoints: true,
  deposit: before.ReserveOrderID ? before.EarnestPay ?? 0 : undefined,
} satisfies Terms)

/**
 * Updates what other users may have changed: card balance, points, member settings, stock, and what can still be returned.
 * Products and prices stay as they were entered.
 */
export const refreshStockAndBalances = async (sale: SaleView) => {
  const {
    isReturn,
    stored: { SalesOrder: { OrderID } },
    customer: { CustomerID, Name: CustomerName },
    saleShipment: { items, WarehouseID },
  } = sale
  const [latest, setting, withStock, order] = await Promise.all([
    fetchDocumentCustomer({ CustomerID, CustomerName }),
    httpCustomer.memberSettingList(),
    fetchStockUpdater(warehouseIDOrMainIfZero(WarehouseID), items, !isReturn),
    isReturn ? httpSalesOrder.getSaleReturnOrderInfo(OrderID) : undefined,
  ])
  if (latest) sale.customer = latest
  if (setting.ret === 200) sale.memberSetting = setting.Data
  if (withStock) sale.saleShipment.items = sale.saleShipment.items.map(withStock)
  if (order?.Data?.Returnable) sale.saleShipment.returnable = order.Data.Returnable
}

/** After a refusal: card and points pay no more than they hold now. */
export const limitPaymentsToBalances = (sale: SaleView) => {
  if (!sale.isReturn) sale.saleShipment = withPaymentsWithinBalance(sale.saleShipment, saleTerms(sale))
}

/** The server has newer data than the phone, and refused the sale: reads card and points again, and lowers what they pay if needed. */
export const limitPaymentsToLatestBalances = async (sale: SaleView) => {
  const { customer } = sale
  const { CustomerID, Name: CustomerName } = customer
  const latest = await fetchDocumentCustomer({ CustomerID, CustomerName })
  if (!latest || sale.customer !== customer) return
  sale.customer = latest
  limitPaymentsToBalances(sale)
}

export const saleToSend = ({ isReturn, stored, saleShipment, customer, SettleAccountID }: SaleView) =>
  editedSalesOrderInfo(stored, saleShipment, {
    customer,
    OperatorID: saleShipment.OperatorID,
    WarehouseID: saleShipment.WarehouseID,
    SettleAccountID,
  }, isReturn)

/**
 * Adds this user's edits to the sale that another user has saved meanwhile. If that user chose another customer, this
 * customer stays, unless a customer was chosen here too. What was entered for the last customer's card isn't taken from the
 * new one.
 */
export const mergeSale = (latest: SaleView, { loaded, typed }: LocalEdit<SaleView>): SaleView => {
  const { SettleAccountID } = applyEdit(latest, { loaded, typed })
  const { customer } = typed.customer.CustomerID === loaded.customer.CustomerID ? latest : typed
  const sale = { ...latest, customer, SettleAccountID }
  const typedForm = typed.customer.CustomerID === customer.CustomerID ? typed.saleShipment : withoutMemberEntries(typed.saleShipment)
  const form = { loaded: loaded.saleShipment, typed: typedForm }
  return { ...sale, saleShipment: mergedForm(latest.saleShipment, form, saleTerms(sale)) }
}
