import type { Reply, IDOrRefusal } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { SalesOrderDeletion, SalesOrderInfo } from '#model/sales.ts'
import type { Refusal } from '#src/app/document/refusals.ts'
import { unlinkedRefundRefusal } from '#src/app/document/sale/unlinkedReturn.ts'
import { fetchSale, fetchSaleReturn, saleTerms, type SaleView } from '#src/app/document/sale/saleView.ts'
import { editedReturnRefusal, editedSaleRefusal } from '#src/app/document/sale/savedSale.ts'
import { tooLowRefundQuestion } from '#src/app/document/sale/missingRefund.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { txt } from '#src/utils/txt.ts'
import type { SavedGoodsKind } from '../../parts/savedGoods.ts'

/** How the pages of sales and sales returns differ. */
export interface SaleKind extends SavedGoodsKind {
  read: (orderID: number) => Promise<Reply<SaleView>>
  refusal: (sale: SaleView) => Refusal | undefined | Promise<Refusal | undefined>
  /** A question to confirm before saving, in the app's language. */
  question?: (sale: SaleView) => string | undefined
  put: (sale: SalesOrderInfo) => Promise<Reply<IDOrRefusal>>
  remove: (sale: SalesOrderDeletion) => Promise<Reply>
}

export const saleKind: SaleKind = {
  code: 'XSD',
  title: txt('查看销售单'),
  editTitle: txt('编辑销售单'),
  due: txt('折后应收'),
  changes: {
    edit: { right: Right.editSales, obstacles: ['right', 'link', 'stockInOut'], linked: txt('siml_收款单已关联') },
    remove: { right: Right.deleteSales, obstacles: ['stockInOut', 'right', 'link'], linked: txt('不能删除已被关联的销售单') },
  },
  returnRight: Right.takeSalesReturn,
  read: fetchSale,
  refusal: each => editedSaleRefusal(each.stored, each.saleShipment, saleTerms(each)),
  put: httpSalesOrder.putSaleOrderInfo,
  remove: httpSalesOrder.delSalesOrder,
}

export const saleReturnKind: SaleKind = {
  code: 'XTD',
  title: txt('查看退货单'),
  editTitle: txt('编辑退货单'),
  due: txt('折后应退'),
  paid: txt('本单实退'),
  changes: {
    edit: { right: Right.editSales, obstacles: ['right', 'stockInOut'] },
    remove: { right: Right.deleteSales, obstacles: ['right', 'stockInOut'] },
  },
  read: fetchSaleReturn,
  refusal: async each =>
    editedReturnRefusal(each.stored, each.saleShipment, saleTerms(each).customer)
    ?? unlinkedRefundRefusal(each.saleShipment, each.customer, each.stored.SaleOrderProducts),
  question: each => tooLowRefundQuestion(each.saleShipment, saleTerms(each)),
  put: httpSalesOrder.putSaleReturnOrderInfo,
  remove: httpSalesOrder.delSalesReturnOrder,
  savesBeforePrinting: true,
}
