import type { GeneralizeOfferInfo, GeneralizeOrderInfo, OfferProduct } from '#model/promotion.ts'
import { isDone, type Reply } from '#model/reply.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpGeneralize } from '#src/datas/promotion.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /**
     * The offer that a visitor without a sign-in has opened. They may have to verify their phone number first. Type 2 = an
     * offer of several products.
     */
    generalizeItem: { Type: 2, ID: number }
  }
}

/** An offer from another store, with one or several products. */
export interface ReceivedOffer {
  ID: number
  /** The store that made the offer. */
  StoreID: number
  /** In Unix seconds. */
  Created: number
  IsCopy: boolean
  lines: Pick<OfferProduct, 'ID' | 'StoreID' | 'ProductID' | 'ProductName' | 'OfferPrice' | 'Count' | 'Spec' | 'Image' | 'unitName'>[]
}

const toReceivedOffer = (reply: Reply<GeneralizeOfferInfo>): Reply<ReceivedOffer> => {
  if (!isDone(reply) || !reply.Data) return toRefusal(reply)
  const { GeneralizeOffer: { ID, StoreID, Created, IsCopy }, OfferProducts: lines } = reply.Data
  return { ret: reply.ret, Data: { ID, StoreID, Created, IsCopy, lines } }
}

/** Adds an offer to those that the store has received, and returns it. */
export const addReceivedOffer = async (offerID: number) => toReceivedOffer(await httpGeneralize.postGeneralizeOrderInfo(offerID))

/** An offer that the store has received before. */
export const fetchReceivedOffer = async (offerID: number) => toReceivedOffer(await httpGeneralize.getGeneralizeOrderInfo(offerID))

/** A promotion has only one product, which becomes the single line of the offer. */
export const fetchPromotionAsOffer = async (promotionID: number): Promise<Reply<ReceivedOffer>> => {
  const reply = await httpGeneralize.getGeneralizeInfo(promotionID)
  if (!isDone(reply) || !reply.Data) return toRefusal(reply)
  const { ID, StoreID, Created, IsCopy, OfferCount: Count } = reply.Data
  return { ret: reply.ret, Data: { ID, StoreID, Created, IsCopy, lines: [{ ...reply.Data, Count }] } }
}

/**
 * An order for offered products. The server sets the fields that are 0 here, and uses its own prices: it only takes over
 * which products are ordered, and how many.
 */
export const toOfferOrderRequest = (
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
