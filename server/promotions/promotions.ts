/*
 * Creates and reads promotions of a single product, and copies the promoted product into another
 * store. addPromotion checks the input and saves one row in generalize. Whoever has the id can
 * read the promotion, and reading it adds it to the received offers, which in turn gives the
 * reader's store access to the product itself.
 */
import { z } from 'zod'
import type { Generalize } from '#model/promotion.ts'
import { Right } from '#model/rights.ts'
import { copyOfferedGoods } from '#server/promotions/copyOfferedGoods.ts'
import { createOfferID, addToReceivedOffers, requireProductAndFindUnitName } from '#server/promotions/offeredGoods.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { flag, int, longText, num, quantity, pictures, unixSeconds, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'

type Row = Omit<Generalize, 'IsCopy' | 'Status'> & { IsCopy: number, Status: number }

/**
 * Takes the result of a lookup directly: no row becomes a 404, and the integer flags become
 * booleans.
 */
const requirePromotion = (row?: Row): Generalize =>
  row ? { ...row, IsCopy: Boolean(row.IsCopy), Status: Boolean(row.Status) } : refuse('该推广已结束', 404)

const promotionFields = z.object({
  ProductID: int, ProductName: text, SalePrice: num, OfferPrice: num, OfferCount: quantity, PriceType: int,
  Spec: text, Introduce: longText, Image: pictures, IsCopy: flag,
})

const addPromotion = (call: Call, promotion: z.infer<typeof promotionFields>) => {
  const { UserID, now } = call
  // A name of only spaces is empty after trimming and is refused.
  const ProductName = promotion.ProductName.trim() || refuse('请输入商品名称')
  // Unlike a line of an offer, which may cost 0, a single promotion needs a price above 0.
  if (promotion.OfferPrice <= 0) refuse('请输入商品报价')
  if (promotion.OfferCount <= 0) refuse('报价数量不能小于或者等于0')
  const earlierID = earlierRecordID(call, 'generalize')
  // A repeated submission keeps its id, so a link already passed on stays valid. The trimmed name
  // follows the spread in order to replace the one from the request.
  const ID = upsertRecord(call, 'generalize', { ID: earlierID }, {
    ...promotion, ID: earlierID || createOfferID(), ProductName, unitName: requireProductAndFindUnitName(call, promotion),
    Creater: UserID, Created: unixSeconds(now), Updated: unixSeconds(now),
  })
  return { ID }
}

/** Single products that a store promotes with a poster or card. Each time, a new promotion is created. */
export const promotionRoutes = [
  post('/generalize', promotionFields, (call, promotion) => created(addPromotion(call, promotion)), everyone),

  get('/generalize/product/:goods', ({ db, StoreID, params }) => done(requirePromotion(db.get<Row>(
    'select * from generalize where StoreID = ? and ProductID = ? order by Created desc limit 1',
    StoreID, Number(params.goods),
  ))), everyone),

  get('/generalize/:promotion', call => {
    const ID = Number(call.params.promotion)
    // There is no condition on the store, because readers come from other stores.
    const promotion = requirePromotion(call.db.get<Row>('select * from generalize where ID = ?', ID))
    // Runs after the lookup, so an id without a promotion is never recorded.
    addToReceivedOffers(call, ID)
    return done(promotion)
  }, { storeless: true }),

  post('/generalize/product/get/:promotion', z.unknown(), call =>
    copyOfferedGoods(call, Number(call.params.promotion)), { right: Right.editGoods }),
]
