import type { IDOrRefusal } from '#model/reply.ts'
import type {
  ReserveDemand, ReserveOrder, ReserveOrderInfo, ReserveOrderQuery, ReserveStat, ReserveStatLine, ReserveStatQuery,
} from '#model/reserve.ts'
import type { SalesOrder } from '#model/sales.ts'
import { del, get, post } from '#src/datas/http.ts'

export const httpReserveOrder = {
  getReserveOrderId: () => get<number>('/sales/reserveorder/orderid'),
  /** `IsUpdate` 1 = an edited reservation, 0 = a new one. */
  postReserveOrder: (order: ReserveOrderInfo) => post<IDOrRefusal>('/sales/reserveorder/v2', order),
  createReserveOrder: (order: ReserveOrderInfo) => post<IDOrRefusal>('/sales/reserveorder', order),
  getReserveOrderInfo: (orderID: number) => get<ReserveOrderInfo>(`/sales/reserveorder/${orderID}`),
  delReserveOrder: (orderID: number) => del(`/sales/reserveorder/${orderID}`),
  postReserveOrderListByDate: (query: ReserveOrderQuery) => post<ReserveOrder[]>('/sales/reserveorder/list', query),

  /** 1 = by total quantity, 2 = by delivery date. */
  getReserveOrderListByDate: (statsType: 1 | 2) => get<ReserveDemand[]>(`/sales/reserveorder/report/${statsType}/list`),
  getStatStatusList: (query: ReserveStatQuery) => post<ReserveStat[]>('/sales/reserveorder/stat/status', query),
  getStatStatusDetailList: (query: ReserveStatQuery) => post<ReserveStatLine[]>('/sales/reserveorder/stat/list/status', query),
  /** The sales that delivered products of a reservation. */
  getSalesDetailList: (orderID: number) => get<SalesOrder[]>(`/salesorder/list/reserveorderid/${orderID}`),

  getPurchaseReserveOrderInfo: (orderID: number, storeID: number) => get<ReserveOrderInfo>(`/sales/reserveorder/${orderID}/${storeID}`),
  delPurchaseReserveOrder: (orderID: number, storeID: number) => del(`/sales/reserveorder/${orderID}/${storeID}`),
}
