import type { Edited } from '#model/reply.ts'
import type {
  ProductLossStat, ReasonLossStat, ScrapOrder, ScrapStatQuery, ScrapType, StockInOut,
  StockInOutInfo, StockInOutQuery, StockTransfer, StockTransferInfo, StockTransferQuery, WaitingStock, Warehouse,
} from '#model/stock.ts'
import { sendAndDropCache } from '#src/datas/cache.ts'
import { del, get, post, put } from '#src/datas/http.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    warehouseList: Warehouse[]
  }
}

export const httpStock = {
  getWarehousesList: () => get<Warehouse[]>('/warehouses'),
  /** Also saves changes of an existing warehouse. */
  createWarehouse: (warehouse: Edited<Warehouse>) => post('/warehouse', warehouse),
  delWarehouse: (warehouseID: number) => del(`/warehouse/${warehouseID}`),

  createAllocationOrder: (transfer: StockTransferInfo) => sendAndDropCache('productList', post('/stocktransfer', transfer)),
  getStockTransferList: (query: StockTransferQuery) => post<StockTransfer[]>('/stocktransfers', query),
  getTransferOrderidDetail: (orderID: number) => get<StockTransferInfo>(`/stocktransfer/orderid/${orderID}`),
  /** Cancels a transfer; 203 = it was already cancelled. */
  discard: (transferID: number) => sendAndDropCache('productList', put(`/stocktransfer/status/${transferID}`)),

  // Products that wait to leave or enter a warehouse. The lists with `Done` in their name have those that have done so.
  getStockOutList: (query: StockInOutQuery) => post<WaitingStock[]>('/stockouts', query),
  getStockOutDoneList: (query: StockInOutQuery) => post<StockInOut[]>('/stockouts/list', query),
  getStockInList: (query: StockInOutQuery) => post<WaitingStock[]>('/stockins', query),
  getStockInDoneList: (query: StockInOutQuery) => post<StockInOut[]>('/stockins/list', query),
  getNewStockoutOrderid: () => get<number>('/stockout/orderid'),
  getNewStockinOrderid: () => get<number>('/stockin/orderid'),
  createOutStock: (info: StockInOutInfo) => sendAndDropCache('productList', post('/stockinout/out', info)),
  /** The stock-in was saved if `Data` is a list of exactly one element. */
  createInStock: (info: StockInOutInfo) => sendAndDropCache('productList', post<unknown[]>('/stockinout/in', info)),
  getStockOutDoneOrderid: (orderID: number) => get<StockInOutInfo>(`/stockin/out/${orderID}`),
  getStockInDoneOrderid: (orderID: number) => get<StockInOutInfo>(`/stockin/in/${orderID}`),
  invalidOut: (orderID: number) => sendAndDropCache('productList', put(`/stockout/cancel/out/${orderID}`)),
  invalidIn: (orderID: number) => sendAndDropCache('productList', put(`/stockout/cancel/in/${orderID}`)),
  /** `Data` 1 = nothing is waiting to leave or enter a warehouse, so two-step stock can be switched off. */
  checkCloseStockInOut: () => get<number>('/checkclosestockinout'),
}

export const httpScrapOrder = {
  creatScrapOrder: (scrap: ScrapOrder) => sendAndDropCache('productList', post('/scraporder', scrap)),
  scrapTypeList: () => get<ScrapType[]>('/scraptype/list'),
  getScrapOrder: (query: ScrapStatQuery) => post<ProductLossStat[]>('/scraporder/search/list', query),
  getScrapOrderDetailList: (query: ScrapStatQuery) => post<ReasonLossStat[]>('/scraporder/search/detail/list', query),
}
