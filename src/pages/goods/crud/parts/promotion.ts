import type { Product } from '#model/goods.ts'
import type { Generalize, PriceType } from '#model/promotion.ts'
import { priceKinds, priceOfKind } from '#src/app/offers/offers.ts'
import { txt } from '#src/utils/txt.ts'

/** The texts and the price that customers see of a promoted product. */
interface PromotionCard {
  ProductName: string
  Spec: string
  SalePrice: number
  Introduce: string
}

export interface PromotionForm {
  card: PromotionCard
  /** The texts as entered. `card` gets them when the user taps "生成价格及商品信息" or saves. */
  amend: PromotionCard
  OfferPrice: number
  OfferCount: number
  PriceType: PriceType
  IsCopy: boolean
  /** The product was promoted before. If not, its retail price is sent as the sale price, even if another one was entered. */
  isKnown: boolean
}

/**
 * Starts with the texts of the product's last promotion, but with its current prices. The last offered price is used again
 * only if it was entered manually.
 */
export const newPromotionForm = (goods: Product, last?: Generalize): PromotionForm => {
  const { ProductName, Spec, OfferPrice, OfferCount, ...before } = last ?? { ...goods, OfferPrice: 0, OfferCount: 1, PriceType: 2 }
  // The last promotion may use a kind of price that this user can't see: 2, the retail price, replaces it.
  const PriceType = priceKinds().some(({ value }) => value === before.PriceType) ? before.PriceType : 2
  const card = { ProductName, Spec, SalePrice: goods.RetailPrice || last?.SalePrice || 0, Introduce: goods.Introduce ?? '' }
  return {
    card,
    amend: { ...card },
    OfferPrice: PriceType === 1 ? OfferPrice : priceOfKind(goods, PriceType),
    OfferCount,
    PriceType,
    IsCopy: true,
    isKnown: last !== undefined,
  }
}

export const picturesOf = ({ ImageList, ProductPic }: Product) => (ImageList || ProductPic).split(';').filter(Boolean)

export const promotionRefusal = ({ card, OfferPrice, OfferCount }: PromotionForm) => {
  if (!card.ProductName.trim()) return txt('请输入商品名称')
  if (!OfferPrice) return txt('请输入商品报价')
  return OfferCount > 0 ? undefined : txt('报价数量不能小于或者等于0')
}

/** The server sets the fields that are 0 here. */
export const promotionToSend = (goods: Product, { card, OfferPrice, OfferCount, PriceType, IsCopy, isKnown }: PromotionForm): Generalize =>
  ({
    ...card, SalePrice: isKnown ? card.SalePrice : goods.RetailPrice || card.SalePrice,
    ID: 0, StoreID: goods.StoreID, GroupID: 0, ProductID: goods.ProductID, OfferPrice, OfferCount, PriceType, IsCopy,
    Title: '', Creater: 0, Created: 0, Updated: 0, Status: true, Image: goods.ProductPic || picturesOf(goods)[0] || '',
  })
