import type { Product } from '#model/goods.ts'
import type { Generalize, PriceType } from '#model/promotion.ts'
import { priceKinds, priceOfKind } from '#src/app/offers/offers.ts'
import { txt } from '#src/utils/txt.ts'

/** What customers read of goods that are promoted. */
interface PromotionCard {
  ProductName: string
  Spec: string
  SalePrice: number
  Introduce: string
}

/** A promotion on its way: what the poster says, and at which price how many are offered. */
export interface PromotionForm {
  card: PromotionCard
  /** What is typed; the card takes it over. */
  amend: PromotionCard
  OfferPrice: number
  OfferCount: number
  PriceType: PriceType
  IsCopy: boolean
  /** The goods were promoted before: the sale price is what was typed then. */
  isKnown: boolean
}

/**
 * Goods that were promoted before start from their last promotion, at the prices that they have today.
 * Only an offered price that was typed comes back.
 */
export const newPromotionForm = (goods: Product, last?: Generalize): PromotionForm => {
  const { ProductName, Spec, OfferPrice, OfferCount, ...before } = last ?? { ...goods, OfferPrice: 0, OfferCount: 1, PriceType: 2 }
  // Who promoted them last may have been shown more prices.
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

/** A promotion as it travels. The server sets what is 0 here. */
export const promotionToSend = (goods: Product, { card, OfferPrice, OfferCount, PriceType, IsCopy, isKnown }: PromotionForm): Generalize =>
  ({
    ...card, SalePrice: isKnown ? card.SalePrice : goods.RetailPrice || card.SalePrice,
    ID: 0, StoreID: goods.StoreID, GroupID: 0, ProductID: goods.ProductID, OfferPrice, OfferCount, PriceType, IsCopy,
    Title: '', Creater: 0, Created: 0, Updated: 0, Status: true, Image: goods.ProductPic || picturesOf(goods)[0] || '',
  })
