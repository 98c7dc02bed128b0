import type { ShopOrderInfo, ShopOrderQuery, ShopOrderShipment } from '#model/mall.ts'
import { post } from '#src/datas/http.ts'

/** A number where that loses nothing: tracking numbers hold letters and more digits than a number keeps. */
const exactNumber = (text: string) => String(Number(text)) === text ? Number(text) : text

export const httpShopping = {
  shoporderList: (query: ShopOrderQuery) => post<ShopOrderInfo[]>('/shopping/server/shoporder/list', query),
  sendProduct: (shipment: ShopOrderShipment & { ExpressOrderNum: string }) =>
    post('/shopping/sendproduct', { ...shipment, ExpressOrderNum: exactNumber(shipment.ExpressOrderNum) }),
}
