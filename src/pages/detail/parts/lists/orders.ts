import type { Flag, Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { ListedDocument } from '#src/app/document/savedDocument.ts'
import { nameTxt, textOverflow, translateTxt } from '#src/app/language.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { Path, Url } from '#src/runtime/routes.ts'
import { formatDatetime } from '#src/utils/dates.ts'
import { sum } from '#src/utils/compute.ts'
import { removeComma } from '#src/utils/texts.ts'
import { txt } from '#src/utils/txt.ts'
import { createAddAction, createRowMapper, mapReplyRows, paymentMethodText, type DocumentListQuery, type DocumentList, type DocumentListRow } from '../documentList.ts'
import { findWalkInNames, documentNumberOrZero, commonQuery } from './queries.ts'

interface Order extends ListedDocument {
  /**
   * The supplier's store, if the row is a reservation there with this store as the customer. Such rows are listed among the
   * purchases.
   */
  StoreID: number
  OrderID: number
  OrderDate: string
  ProductNames?: string
}

type Query = ReturnType<typeof toRequestQuery>
type SumQuery = ReturnType<typeof sumQueryOf>

/** How the lists of returns, purchases, receipts and payments differ. */
interface OrderKind<Row extends Order> extends Pick<DocumentList, 'text' | 'add' | 'labels'> {
  code: string
  view: Path
  /**
   * A second kind of document in the same list, such as a supplier's reservations among the purchases. `view` returns
   * nothing for rows of the list's own kind.
   */
  otherKind?: { code: string, view: (row: Row) => Url | undefined }
  partyKind: 'customer' | 'supplier'
  /** Documents with products are grouped by day. Those with money aren't, so each row shows its date and time. */
  movement: 'goods' | 'money'
  /** -1 shows amounts as negative, for returns. */
  sign?: 1 | -1
  tag?: (row: Row) => DocumentListRow['tag']
  read: (fullQuery: Query) => Promise<Reply<Row[]>>
  sum: (fullQuery: SumQuery) => Promise<Reply<{ TotalPriceFinal: number } | { Pay: number }>>
}

const partyConfigs = {
  customer: { seeAll: Right.seeAllSales, hint: txt('单据号/客户名称'), walkInName: WalkInRetailCustomer.Name },
  supplier: { seeAll: Right.seeAllPurchases, hint: txt('单据号/供应商'), walkInName: txt('零售供应商') },
}

/** -1 = all purchases. Selecting both labels is the same as selecting none. */
const arrivalFilter = ({ labels }: DocumentListQuery) => labels.length === 1 ? labels[0] as Flag : -1

/** The same fields for all endpoints: each ignores those that it doesn't know. */
const toRequestQuery = (listQuery: DocumentListQuery, seeAll: number, OrderID: number) => {
  const party = OrderID ? '' : listQuery.text
  return {
    ...commonQuery(listQuery, seeAll), OrderID, CustomerName: party, SupplierName: party, StoredNames: findWalkInNames(listQuery),
    StoreID: 0, IsArrival: arrivalFilter(listQuery), LabelID: '', OrderFieldsName: 'OrderDate', OrderByMethod: 1,
  } as const
}

const sumQueryOf = ({ OperatorID, OrderID, SupplierName, StoredNames, StartDate, EndDate, IsArrival }: Query) => {
  const [Start, End] = [Number(StartDate), Number(EndDate)]
  return {
    OperatorID, UserID: OperatorID, OrderID, SupplierName, Name: SupplierName, StoredNames, IsArrival,
    Start, End, StartDate: Start, EndDate: End,
  }
}

const createPartyDocumentList = <Row extends Order>({
  code, view, otherKind, partyKind, movement, sign = 1, tag, read, sum: fetchSum, ...list
}: OrderKind<Row>): DocumentList => {
  const { seeAll, hint, walkInName } = partyConfigs[partyKind]
  const isGoods = movement === 'goods'
  const parseNumber = (text: string) => documentNumberOrZero(text, code, ...otherKind ? [otherKind.code] : [])
  const toRow = createRowMapper<Row>(order => ({
    id: `${order.StoreID} ${order.OrderID}`,
    group: isGoods ? order.OrderDate.slice(0, 10) : '',
    title: nameTxt(order.CustomerName || order.SupplierName) || translateTxt(walkInName),
    tag: tag?.(order),
    notes: [
      `${otherKind?.view(order) ? otherKind.code : code}${order.OrderID}`,
      isGoods ? textOverflow(removeComma(order.ProductNames), 9) : formatDatetime(order.OrderDate),
    ],
    amount: isGoods ? sign * Math.abs(sum([order.TotalPriceFinal, order.SalesOtherIncome])) : order.Pay,
    amountNote: paymentMethodText(order),
  }), order => otherKind?.view(order) ?? pageUrl(view, { orderID: order.OrderID }))

  const readSum = async (fullQuery: Query) => {
    const { Data } = await fetchSum(sumQueryOf(fullQuery))
    return Data && sign * ('Pay' in Data ? Data.Pay : Data.TotalPriceFinal)
  }

  return {
    ...list,
    search: { key: code, fields: [{ text: '', hint, isDocument: text => parseNumber(text) > 0 }] },
    isGrouped: isGoods,
    sumLabel: () => txt('总计'),
    read: async listQuery => {
      const fullQuery = toRequestQuery(listQuery, seeAll, parseNumber(listQuery.text))
      const datesWithTime = {
        StartDate: listQuery.startDate && `${listQuery.startDate}T00:00:00`,
        EndDate: listQuery.endDate && `${listQuery.endDate}T23:59:59`,
      }
      // The sum covers all pages, so it is read only with the first one.
      const [reply, Sum] = await Promise.all([
        read(isGoods ? fullQuery : { ...fullQuery, ...datesWithTime }),
        listQuery.Page === 1 && readSum(fullQuery),
      ])
      return mapReplyRows(Sum === false ? reply : { ...reply, Sum }, toRow, sign)
    },
  }
}

export const salesReturns = createPartyDocumentList({
  text: txt('退货单'), code: 'XTD', view: '/pages/detail/sales/returnOrder/returnOrder',
  partyKind: 'customer', movement: 'goods', sign: -1, add: createAddAction(Right.takeSalesReturn, 0, 2),
  read: httpSalesOrder.getSaleReturnOrderPageList, sum: httpSalesOrder.getSalesReturnOrderDataSum,
})

export const receipts = createPartyDocumentList({
  text: txt('收款单'), code: 'SKD', view: '/pages/detail/sales/salePayment/salePayment',
  partyKind: 'customer', movement: 'money', add: createAddAction(Right.receivePayment, 0, 3),
  read: httpFinance.postCollectionOrdersGetByDate, sum: httpSalesOrder.getCollectionOrderDataSum,
})

const arrivalLabels = [{ value: 1, text: txt('已到货') }, { value: 0, text: txt('未到货') }]

export const purchases = createPartyDocumentList({
  text: txt('采购单'), code: 'JHD', view: '/pages/detail/purchases/purchaseOrder/purchaseOrder',
  partyKind: 'supplier', movement: 'goods', add: createAddAction(Right.purchase, 1, 1),
  otherKind: {
    code: 'XSDD',
    view: ({ IsReserveOrder, OrderID, StoreID, SupplierName }) => IsReserveOrder === 1
      ? pageUrl('/pages/detail/purchases/purchaseOrder/purchaseReserveOrder', { orderID: OrderID, StoreID, SupplierName })
      : undefined,
  },
  labels: { read: async () => arrivalLabels },
  tag: ({ IsArrival }) => IsArrival === 0 ? { kind: 'plain', text: txt('未到货') } : { kind: 'info', text: txt('已到货') },
  read: httpPurchaseOrder.getPurchaseOrderPageList, sum: httpPurchaseOrder.getPurchaseOrderDataSummarizing,
})

export const purchaseReturns = createPartyDocumentList({
  text: txt('退货单'), code: 'JTD', view: '/pages/detail/purchases/returnOrder/returnOrder',
  partyKind: 'supplier', movement: 'goods', sign: -1, add: createAddAction(Right.returnPurchase, 1, 2),
  read: httpPurchaseOrder.getPurchaseReturnOrderPageList, sum: httpPurchaseOrder.getPurchaseReturnOrderDataSum,
})

export const payments = createPartyDocumentList({
  text: txt('付款单'), code: 'FKD', view: '/pages/detail/purchases/salePayment/salePayment',
  partyKind: 'supplier', movement: 'money', add: createAddAction(Right.pay, 1, 3),
  read: httpFinance.postPaymentOrdersGetByDate, sum: httpPurchaseOrder.getPaymentOrderDataSum,
})
