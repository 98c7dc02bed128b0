import type {
  Generalize, GeneralizeOffer, GeneralizeOfferInfo, GeneralizeOfferOrder, GeneralizeOrderInfo, GeneralizeQuery, VisitorBinding,
} from '#model/promotion.ts'
import type { Store } from '#model/store.ts'
import { anonymous, del, get, post, put } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'

export const httpGeneralize = {
  // Promoted products. Copying replies 203 if the product was copied before.
  getGeneralizeID: (productID: number) => get<Generalize>(`/generalize/product/${productID}`),
  addGeneralize: (promotion: Generalize) => post<Pick<Generalize, 'ID'>>('/generalize', promotion),
  getGeneralizeInfo: (promotionID: number) => get<Generalize>(`/generalize/${promotionID}`),
  copyGeneralizeProduct: (promotionID: number) => post(`/generalize/product/get/${promotionID}`),

  // Offers of several products, sent or received by this store.
  addGeneralizeOffer: (offer: GeneralizeOfferInfo) => post<Pick<GeneralizeOffer, 'ID'>>('/generalize/offer', offer),
  putGeneralizeOffer: (offer: GeneralizeOfferInfo) => put<Pick<GeneralizeOffer, 'ID'>>('/generalize/offer', offer),
  getGeneralizeOrderInfo: (offerID: number) => get<GeneralizeOfferInfo>(`/generalize/offer/${offerID}`),
  delHandOfferOrder: (offerID: number) => del(`/generalize/offer/${offerID}`),
  getGeneralizeList: (query: GeneralizeQuery) => post<GeneralizeOffer[]>('/generalize/offer/list', query),
  /** Reads an offer, and adds it to those that this store has received. */
  postGeneralizeOrderInfo: (offerID: number) => post<GeneralizeOfferInfo>(`/generalize/offer/receive/${offerID}`),
  getGeneralizReceiveList: (query: GeneralizeQuery) => post<GeneralizeOffer[]>('/generalize/offer/receive/list', query),
  delReceiveOffer: (offerID: number) => del(`/generalize/offer/receive/${offerID}`),
  getOfferProduct: (offerID: number) => post(`/generalize/offer/product/get/${offerID}`),

  // Orders on offers: of this store, and of its customers.
  postGeneralizeOrder: (order: GeneralizeOrderInfo) => post('/generalize/offer/order', order),
  getOfferOrderInfo: (orderID: number) => get<GeneralizeOrderInfo>(`/generalize/offer/order/${orderID}`),
  delMyorder: (orderID: number) => del(`/generalize/offer/order/${orderID}`),
  delCustomerOrder: (orderID: number) => del(`/generalize/offer/customerorder/${orderID}`),
  postMyorderList: (query: GeneralizeQuery) => post<GeneralizeOfferOrder[]>('/generalize/offer/myorder/list', query),
  postOthersOrderList: (query: GeneralizeQuery) => post<GeneralizeOfferOrder[]>('/generalize/offer/order/list', query),

  /** Whether the offer still exists. Also for users who haven't signed in. */
  isOpen: (offerID: number) => anonymous.get(`/generalize/open/${offerID}`),
  /** Only visitors who came through WeChat are already signed in. */
  appletBandingMobile: (binding: VisitorBinding) =>
    (storage.get('token') ? post : anonymous.post)<Pick<Store, 'StoreID'>>('/generalize/store/creat', binding),
}
