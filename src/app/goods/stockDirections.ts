import type { DocumentTypeCode } from '#model/document.ts'
import type { Reply } from '#model/reply.ts'
import type { StockInOut, StockInOutInfo, StockInOutQuery, WaitingStock } from '#model/stock.ts'
import { httpStock } from '#src/datas/stock.ts'
import { txt } from '#src/utils/txt.ts'

/** DBD = transfer, CKD = goods leave a warehouse, RKD = goods enter it. */
export type StockKind = 'DBD' | 'CKD' | 'RKD'

/** In two-step stock, the warehouse confirms goods that leave and goods that enter in the same way. These are the differences. */
export interface StockDirection {
  code: 'CKD' | 'RKD'
  /** The document's field with the warehouse that confirms. */
  warehouseField: 'OutWarehouseID' | 'InWarehouseID'
  title: string
  verb: string
  waiting: string
  done: string
  confirm: string
  /** The notice for a line with quantity 0, with the product's name in `{}`. */
  noQuantityText: string
  /** The kinds of documents whose goods move in this direction. */
  sources: DocumentTypeCode[]
  readWaiting: (query: StockInOutQuery) => Promise<Reply<WaitingStock[]>>
  readDone: (query: StockInOutQuery) => Promise<Reply<StockInOut[]>>
  read: (orderID: number) => Promise<Reply<StockInOutInfo>>
  save: (info: StockInOutInfo) => Promise<Reply<unknown>>
  cancel: (orderID: number) => Promise<Reply>
}

/** If the server accepts the goods, it returns a list with one entry. Any other length is a failure. */
const saveStockIn = async (info: StockInOutInfo): Promise<Reply> => {
  const reply = await httpStock.createInStock(info)
  return Array.isArray(reply.Data) && reply.Data.length !== 1 ? { ret: -1 } : reply
}

export const stockDirections = txt<Record<'CKD' | 'RKD', StockDirection>>({
  CKD: {
    code: 'CKD', warehouseField: 'OutWarehouseID', title: '出库单', verb: '出库', waiting: '待出库', done: '已出库', confirm: '确认出库',
    noQuantityText: '{}的出库数量不能小于或等于0', sources: ['XSD', 'JTD', 'DBD'],
    readWaiting: httpStock.getStockOutList, readDone: httpStock.getStockOutDoneList, read: httpStock.getStockOutDoneOrderid,
    save: httpStock.createOutStock, cancel: httpStock.invalidOut,
  },
  RKD: {
    code: 'RKD', warehouseField: 'InWarehouseID', title: '入库单', verb: '入库', waiting: '待入库', done: '已入库', confirm: '确认入库',
    noQuantityText: '{}的入库数量不能小于或等于0', sources: ['JHD', 'XTD', 'DBD'],
    readWaiting: httpStock.getStockInList, readDone: httpStock.getStockInDoneList, read: httpStock.getStockInDoneOrderid,
    save: saveStockIn, cancel: httpStock.invalidIn,
  },
})

/** The direction from a page's query; goods that leave are the default. */
export const stockDirectionFor = (orderType?: string) => stockDirections[orderType === 'RKD' ? 'RKD' : 'CKD']

export const sourceNames: Partial<Record<DocumentTypeCode, string>> = txt({
  XSD: '销售单', XTD: '销售退货单', JHD: '采购单', JTD: '采购退货单', DBD: '调拨单',
})
