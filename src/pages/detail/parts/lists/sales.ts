import { Right } from '#model/rights.ts'
import type { SalesOrder } from '#model/sales.ts'
import { nameTxt, textOverflow } from '#src/app/language.ts'
import { WalkInRetailCustomer } from '#src/app/parties/party.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { sum } from '#src/utils/compute.ts'
import { filterSaleLabelBGColor } from '#src/utils/names.ts'
import { removeComma } from '#src/utils/texts.ts'
import { txt } from '#src/utils/txt.ts'
import {
  createAddAction, createRowMapper, mapReplyRows, paymentMethodText, type DocumentListQuery, type DocumentList, type Label,
} from '../documentList.ts'
import { findWalkInNames, documentNumberOrZero, commonQuery } from './queries.ts'

/** Search fields of the list of sales. `selectTypeID` tells the server which column to search; empty = the sale's number. */
const fields = txt([
  { text: '客户', hint: '请输入客户名称', selectTypeID: 1 },
  { text: '单号', hint: '请输入订单号', selectTypeID: '', isNumber: true, isDocument: (text: string) => documentNumberOrZero(text, 'XSD') > 0 },
  { text: '备注', hint: '请输入备注', selectTypeID: 2 },
  { text: '电话', hint: '搜索电话号码', selectTypeID: 3, isNumber: true },
  { text: '订单号', hint: '请输入订单号', selectTypeID: 4, isNumber: true },
  { text: '商品备注', hint: '请输入备注', selectTypeID: 5 },
  { text: '商品名称', hint: '请输入货品名称', selectTypeID: 6 },
] as const)

const saleSearchQuery = (query: DocumentListQuery) => {
  const { text, field } = query
  const { selectTypeID } = fields[field] ?? fields[0]
  const OrderID = selectTypeID === '' ? documentNumberOrZero(text, 'XSD') : 0
  return { selectTypeID, OrderID, Name: OrderID ? '' : text, StoredNames: selectTypeID === 1 ? findWalkInNames(query) : [] }
}

/** A sale that a receipt has settled shows label 2 (settled) instead of 6 (owing). */
const shownLabels = ({ LabelID = '', IsRepayment }: Pick<SalesOrder, 'LabelID' | 'IsRepayment'>) =>
  LabelID.split(',').filter(Boolean).map(label => IsRepayment === 1 && label === '6' ? 2 : Number(label))

const toSaleRow = createRowMapper<SalesOrder>(sale => ({
  id: sale.OrderID,
  group: sale.OrderDate.slice(0, 10),
  title: nameTxt(sale.CustomerName || WalkInRetailCustomer.Name),
  labels: shownLabels(sale),
  notes: [`XSD${sale.OrderID}`, textOverflow(removeComma(sale.ProductNames), 10)],
  amount: sum([sale.TotalPriceFinal, sale.SalesOtherIncome]),
  amountNote: paymentMethodText(sale),
}), ({ OrderID }) => pageUrl('/pages/detail/sales/saleOrder/saleOrder', { orderID: OrderID }))

const fetchSaleLabels = async (): Promise<Label[]> => {
  const { Data = [] } = await httpSalesOrder.getSaleTagList({ PageSize: 20, Page: 1 })
  return Data.map(({ ID, LabelName }) => ({ value: ID, text: LabelName, color: filterSaleLabelBGColor(ID) }))
}

export const sales: DocumentList = {
  text: txt('销售单'),
  search: { key: 'XSD', fields },
  labels: { read: fetchSaleLabels, maxChosen: 3 },
  isGrouped: true,
  sumLabel: () => txt('总计'),
  add: createAddAction(Right.sell, 0, 1),
  read: async query => {
    const { Data, ...answer } = await httpSalesOrder.getSaleOrderPageListNew({
      ...commonQuery(query, Right.seeAllSales), ...saleSearchQuery(query),
      OrderFieldsName: 'OrderDate', OrderByMethod: 1, LabelID: query.labels.join(','),
    })
    return mapReplyRows({ ...answer, Data: Data?.SalesOrders, Sum: Data?.TotalPriceFinal }, toSaleRow)
  },
}
