import type { ShopOrderInfo, ShopOrderQuery, ShopOrderShipment } from '#model/mall.ts'
import { post } from '#src/datas/http.ts'

/** Returns a number only if nothing gets lost: tracking numbers may have letters, or more digits than a number can store. */
const toNumberIfExact = (text: string) => String(Number(text)) === text ? Number(text) : text

export const httpShopping = {
  shoporderList: (query: ShopOrderQuery) => post<ShopOrderInfo[]>('/shopping/server/shoporder/list', query),
  sendProduct: (shipment: ShopOrderShipment & { ExpressOrderNum: string }) =>
    post('/shopping/sendproduct', { ...shipment, ExpressOrderNum: toNumberIfExact(shipment.ExpressOrderNum) }),
}
