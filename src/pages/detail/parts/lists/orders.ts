import type { Flag, Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { ListedDocument } from '#src/app/document/saved.ts'
import { nameTxt, textOverflow, translateTxt } from '#src/app/language.ts'
import { WalkInRetailCustomer } from '#src/app/parties/walkIns.ts'
import { httpFinance } from '#src/datas/finance.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { Path, Url } from '#src/runtime/routes.ts'
import { formatDatetime } from '#src/utils/dates.ts'
import { sum } from '#src/utils/compute.ts'
import { removeComma } from '#src/utils/texts.ts'
import { txt } from '#src/utils/written.ts'
import { bill, drawing, listedPage, paidWith, type Asked, type DocumentList, type Listed } from '../documentList.ts'
import { counterNames, documentNumber, orderQuery } from './queries.ts'

interface Order extends ListedDocument {
  /** Goods that a supplier's store has reserved stand among the purchases with that store's number. */
  StoreID: number
  OrderID: number
  OrderDate: string
  ProductNames?: string
}

type Query = ReturnType<typeof queryOf>
type SumQuery = ReturnType<typeof sumQueryOf>

/** What tells the lists of returns, purchases, receipts and payments apart. */
interface OrderKind<Row extends Order> extends Pick<DocumentList, 'text' | 'add' | 'labels'> {
  code: string
  view: Path
  /** Some rows may stand for another kind of document, numbered in another shop. */
  other?: { code: string, view: (row: Row) => Url | undefined }
  of: 'customer' | 'supplier'
  /** Goods stand under their days, money in one list with its moments. */
  moves: 'goods' | 'money'
  /** Returns count below zero. */
  sign?: 1 | -1
  tag?: (row: Row) => Listed['tag']
  read: (query: Query) => Promise<Reply<Row[]>>
  sum: (query: SumQuery) => Promise<Reply<{ TotalPriceFinal: number } | { Pay: number }>>
}

const parties = {
  customer: { seeAll: Right.seeAllSales, hint: txt('单据号/客户名称'), nobody: WalkInRetailCustomer.Name },
  supplier: { seeAll: Right.seeAllPurchases, hint: txt('单据号/供应商'), nobody: txt('零售供应商') },
}

/** Both marks, or none, ask for all purchases. */
const arrivalIn = ({ labels }: Asked) => labels.length === 1 ? labels[0] as Flag : -1

/** One question for all of them: each address takes the fields that it knows. */
const queryOf = (asked: Asked, seeAll: number, OrderID: number) => {
  const party = OrderID ? '' : asked.text
  return {
    ...orderQuery(asked, seeAll), OrderID, CustomerName: party, SupplierName: party, StoredNames: counterNames(asked),
    StoreID: 0, IsArrival: arrivalIn(asked), LabelID: '', OrderFieldsName: 'OrderDate', OrderByMethod: 1,
  } as const
}

const sumQueryOf = ({ OperatorID, OrderID, SupplierName, StoredNames, StartDate, EndDate, IsArrival }: Query) => {
  const [Start, End] = [Number(StartDate), Number(EndDate)]
  return {
    OperatorID, UserID: OperatorID, OrderID, SupplierName, Name: SupplierName, StoredNames, IsArrival,
    Start, End, StartDate: Start, EndDate: End,
  }
}

const orderList = <Row extends Order>({
  code, view, other, of, moves, sign = 1, tag, read, sum: ask, ...list
}: OrderKind<Row>): DocumentList => {
  const { seeAll, hint, nobody } = parties[of]
  const isGoods = moves === 'goods'
  const numberIn = (text: string) => documentNumber(text, code, ...other ? [other.code] : [])
  const row = drawing<Row>(order => ({
    id: `${order.StoreID} ${order.OrderID}`,
    group: isGoods ? order.OrderDate.slice(0, 10) : '',
    title: nameTxt(order.CustomerName || order.SupplierName) || translateTxt(nobody),
    tag: tag?.(order),
    notes: [
      `${other?.view(order) ? other.code : code}${order.OrderID}`,
      isGoods ? textOverflow(removeComma(order.ProductNames), 9) : formatDatetime(order.OrderDate),
    ],
    amount: isGoods ? sign * Math.abs(sum([order.TotalPriceFinal, order.SalesOtherIncome])) : order.Pay,
    aside: paidWith(order),
  }), order => other?.view(order) ?? pageUrl(view, { orderID: order.OrderID }))

  const readSum = async (query: Query) => {
    const { Data } = await ask(sumQueryOf(query))
    return Data && sign * ('Pay' in Data ? Data.Pay : Data.TotalPriceFinal)
  }

  return {
    ...list,
    search: { key: code, fields: [{ text: '', hint, isDocument: text => numberIn(text) > 0 }] },
    isGrouped: isGoods,
    sumLabel: () => txt('总计'),
    read: async asked => {
      const query = queryOf(asked, seeAll, numberIn(asked.text))
      const timed = { StartDate: asked.startDate && `${asked.startDate}T00:00:00`, EndDate: asked.endDate && `${asked.endDate}T23:59:59` }
      // Later pages leave the sum as it is.
      const [reply, Sum] = await Promise.all([read(isGoods ? query : { ...query, ...timed }), asked.Page === 1 && readSum(query)])
      return listedPage(Sum === false ? reply : { ...reply, Sum }, row, sign)
    },
  }
}

export const salesReturns = orderList({
  text: txt('退货单'), code: 'XTD', view: '/pages/detail/sales/returnOrder/returnOrder',
  of: 'customer', moves: 'goods', sign: -1, add: bill(Right.takeSalesReturn, 0, 2),
  read: httpSalesOrder.getSaleReturnOrderPageList, sum: httpSalesOrder.getSalesReturnOrderDataSum,
})

export const receipts = orderList({
  text: txt('收款单'), code: 'SKD', view: '/pages/detail/sales/salePayment/salePayment',
  of: 'customer', moves: 'money', add: bill(Right.receivePayment, 0, 3),
  read: httpFinance.postCollectionOrdersGetByDate, sum: httpSalesOrder.getCollectionOrderDataSum,
})

const arrivals = [{ value: 1, text: txt('已到货') }, { value: 0, text: txt('未到货') }]

export const purchases = orderList({
  text: txt('采购单'), code: 'JHD', view: '/pages/detail/purchases/purchaseOrder/purchaseOrder',
  of: 'supplier', moves: 'goods', add: bill(Right.purchase, 1, 1),
  other: {
    code: 'XSDD',
    view: ({ IsReserveOrder, OrderID, StoreID, SupplierName }) => IsReserveOrder === 1
      ? pageUrl('/pages/detail/purchases/purchaseOrder/purchaseReserveOrder', { orderID: OrderID, StoreID, SupplierName })
      : undefined,
  },
  labels: { read: async () => arrivals },
  tag: ({ IsArrival }) => IsArrival === 0 ? { kind: 'plain', text: txt('未到货') } : { kind: 'info', text: txt('已到货') },
  read: httpPurchaseOrder.getPurchaseOrderPageList, sum: httpPurchaseOrder.getPurchaseOrderDataSummarizing,
})

export const purchaseReturns = orderList({
  text: txt('退货单'), code: 'JTD', view: '/pages/detail/purchases/returnOrder/returnOrder',
  of: 'supplier', moves: 'goods', sign: -1, add: bill(Right.returnPurchase, 1, 2),
  read: httpPurchaseOrder.getPurchaseReturnOrderPageList, sum: httpPurchaseOrder.getPurchaseReturnOrderDataSum,
})

export const payments = orderList({
  text: txt('付款单'), code: 'FKD', view: '/pages/detail/purchases/salePayment/salePayment',
  of: 'supplier', moves: 'money', add: bill(Right.pay, 1, 3),
  read: httpFinance.postPaymentOrdersGetByDate, sum: httpPurchaseOrder.getPaymentOrderDataSum,
})
