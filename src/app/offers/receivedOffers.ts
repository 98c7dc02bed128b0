import type { GeneralizeOfferInfo, GeneralizeOrderInfo, OfferProduct } from '#model/promotion.ts'
import { isDone, type Reply } from '#model/reply.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpGeneralize } from '#src/datas/promotion.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The offer that somebody looks at who may still have to prove his number; 2 = of several goods. */
    generalizeItem: { Type: 2, ID: number }
  }
}

/** What another store offers, one goods or several. */
export interface ReceivedOffer {
  ID: number
  /** The store that offers. */
  StoreID: number
  /** Unix seconds. */
  Created: number
  IsCopy: boolean
  lines: Pick<OfferProduct, 'ID' | 'StoreID' | 'ProductID' | 'ProductName' | 'OfferPrice' | 'Count' | 'Spec' | 'Image' | 'unitName'>[]
}

const toReceivedOffer = (reply: Reply<GeneralizeOfferInfo>): Reply<ReceivedOffer> => {
  if (!isDone(reply) || !reply.Data) return toRefusal(reply)
  const { GeneralizeOffer: { ID, StoreID, Created, IsCopy }, OfferProducts: lines } = reply.Data
  return { ret: reply.ret, Data: { ID, StoreID, Created, IsCopy, lines } }
}

/** Enters an offer among those that the store received. */
export const receiveOffer = async (offerID: number) => toReceivedOffer(await httpGeneralize.postGeneralizeOrderInfo(offerID))

/** An offer that the store received before. */
export const fetchReceivedOffer = async (offerID: number) => toReceivedOffer(await httpGeneralize.getGeneralizeOrderInfo(offerID))

/** The promotion of one goods is its own only line. */
export const receivePromotion = async (promotionID: number): Promise<Reply<ReceivedOffer>> => {
  const reply = await httpGeneralize.getGeneralizeInfo(promotionID)
  if (!isDone(reply) || !reply.Data) return toRefusal(reply)
  const { ID, StoreID, Created, IsCopy, OfferCount: Count } = reply.Data
  return { ret: reply.ret, Data: { ID, StoreID, Created, IsCopy, lines: [{ ...reply.Data, Count }] } }
}

/** An order as it travels. The server sets what is 0 here, and believes of the rest only what is wanted, and how many. */
export const toOrderRequest = (
  { ID: GeneralizeOfferID, StoreID: SalesStoreID, lines }: ReceivedOffer,
  SalesStoreName: string,
): GeneralizeOrderInfo => ({
  GeneralizeOfferOrder: {
    ID: 0, OrderID: 0, StoreID: 0, SalesStoreID, SalesStoreName, GeneralizeOfferID,
    Creater: 0, Created: 0, Updated: 0, Status: 0, Price: 0,
  },
  OfferOrderProducts: lines.map(({ ID, StoreID, ProductID, ProductName, OfferPrice: Price, Count, Image }) =>
    ({ ID, GeneralizeOfferOrderID: 0, OrderID: 0, StoreID, ProductID, ProductName, Price, Count, Updated: 0, Image })),
})
