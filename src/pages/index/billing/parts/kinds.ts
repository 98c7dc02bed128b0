import type { DocumentTypeCode } from '#model/document.ts'
import type { Reply, SavedID } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { billingGroups, type ButtonTag, type Hover } from '#src/app/billing.ts'
import type { Terms } from '#src/app/document/amounts.ts'
import { isBelowCost, receiptRefusal, returnRefusal, saleBalanceRefusal, saleRefusal, type Refusal } from '#src/app/document/checks.ts'
import type { GoodsForm, SettleForm } from '#src/app/document/forms.ts'
import { collectionOrder, printedSale, salesOrderInfo, type Choices } from '#src/app/document/records.ts'
import { httpFinance, httpOtherExpense, httpOtherIncome } from '#src/datas/finance.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpReserveOrder } from '#src/datas/reserve.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import type { PrintOrderInfo } from '#src/runtime/handovers.ts'
import { txt } from '#src/utils/written.ts'

/** A document that is ready to be sent. */
interface Prepared {
  send: () => Promise<Reply<SavedID>>
  /** How the print page gets it once it has its number. */
  printed?: (OrderID: number) => PrintOrderInfo
}

/** How an entry becomes a saved document. */
export interface Savable<Form> {
  /** The form that it is entered in. */
  form: 'saleShipment' | 'saleReturn' | 'salePayment'
  isReturn: boolean
  /** How the goods picker knows the document. */
  from?: 'sales_sale' | 'sales_return'
  refusal: (form: Form, terms: Terms) => Refusal | undefined
  /** Whether the person is asked before the goods go so cheaply. */
  isBelowCost?: (form: Form) => boolean
  /** What is checked unless that question was confirmed. */
  balanceRefusal?: (form: Form, terms: Terms) => Refusal | undefined
  prepare: (form: Form, choices: Choices) => Prepared
}

export interface GoodsKind extends Savable<GoodsForm> {
  form: 'saleShipment' | 'saleReturn'
  from: 'sales_sale' | 'sales_return'
  due: string
  /** What the amount in money is called; a sale names the account. */
  paid?: string
}

export interface SettleKind extends Savable<SettleForm> {
  form: 'salePayment'
}

/** One kind of document. Without a form it isn't open yet. */
export interface Kind {
  hover: Hover
  tag?: ButtonTag
  title: string
  /** Stands before its number. */
  code: DocumentTypeCode
  readNumber: () => Promise<Reply<number>>
  goods?: GoodsKind
  settle?: SettleKind
}

const sale: GoodsKind = {
  form: 'saleShipment',
  from: 'sales_sale',
  isReturn: false,
  due: txt('折后应收'),
  refusal: saleRefusal,
  isBelowCost,
  balanceRefusal: saleBalanceRefusal,
  prepare: (form, choices) => {
    const info = salesOrderInfo(form, choices, false)
    return { send: () => httpSalesOrder.postSalesOrderInfo(info), printed: OrderID => printedSale(OrderID, info, form, choices.customer, false) }
  },
}

const saleReturn: GoodsKind = {
  form: 'saleReturn',
  from: 'sales_return',
  isReturn: true,
  due: txt('折后应退'),
  paid: txt('本单实退'),
  refusal: returnRefusal,
  prepare: (form, choices) => {
    const info = salesOrderInfo(form, choices, true)
    return { send: () => httpSalesOrder.postSalesReturnOrderInfo(info), printed: OrderID => printedSale(OrderID, info, form, choices.customer, true) }
  },
}

const receipt: SettleKind = {
  form: 'salePayment',
  isReturn: false,
  refusal: receiptRefusal,
  prepare: (form, choices) => ({ send: () => httpFinance.postCollectionOrder(collectionOrder(form, choices)) }),
}

const kinds: Kind[] = [
  { hover: 0, tag: 1, title: txt('销售出货'), code: 'XSD', readNumber: httpSalesOrder.getSaleOrderId, goods: sale },
  { hover: 0, tag: 2, title: txt('销售退货'), code: 'XTD', readNumber: httpSalesOrder.getSaleReturnOrderId, goods: saleReturn },
  { hover: 0, tag: 3, title: txt('销售收款'), code: 'SKD', readNumber: httpFinance.getCollectionorderID, settle: receipt },
  { hover: 1, tag: 1, title: txt('采购进货'), code: 'JHD', readNumber: httpPurchaseOrder.getPurchaseOrderId },
  { hover: 1, tag: 2, title: txt('采购退货'), code: 'JTD', readNumber: httpPurchaseOrder.getPurchaseReturnOrderId },
  { hover: 1, tag: 3, title: txt('采购付款'), code: 'FKD', readNumber: httpFinance.getPaymentOrderID },
  { hover: 2, title: txt('其他收入'), code: 'SRD', readNumber: httpOtherIncome.getOtherIncomeId },
  { hover: 3, title: txt('其他支出'), code: 'ZCD', readNumber: httpOtherExpense.getOtherExpenseId },
  { hover: 4, title: txt('预订单'), code: 'XSDD', readNumber: httpReserveOrder.getReserveOrderId },
]

/** The kind that is entered on a tab, or under one of its buttons. */
export const kindOf = (hover: Hover | undefined, tag: ButtonTag) =>
  kinds.find(kind => kind.hover === hover && (kind.tag ?? tag) === tag)

type May = (right: number) => boolean

const tabs: { hover: Hover, text: string, rights: number[] }[] = [
  { hover: 0, text: txt('销售'), rights: [Right.billSales] },
  { hover: 1, text: txt('采购'), rights: [Right.billPurchases] },
  { hover: 2, text: txt('收入'), rights: [Right.otherIncome] },
  { hover: 3, text: txt('支出'), rights: [Right.otherExpense] },
  { hover: 4, text: txt('订单'), rights: [Right.seeReservations, Right.reserve] },
]

export const openTabs = (may: May) => tabs.filter(({ rights }) => rights.every(may))

/** The buttons of a tab; only sales and purchases have some. */
export const openButtons = (hover: Hover | undefined, may: May) =>
  billingGroups.flatMap(({ entries }) => entries.filter(entry => entry.hover === hover && may(entry.right)))

/** Where the page opens when nothing was asked for. Reservations are only opened on purpose. */
export const firstTab = (may: May) => openTabs(may).find(({ hover }) => hover !== 4)?.hover

export const firstButton = (hover: Hover | undefined, may: May): ButtonTag => openButtons(hover, may)[0]?.tag ?? 1
