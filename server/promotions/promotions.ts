import { z } from 'zod'
import type { Generalize } from '#model/promotion.ts'
import { Right } from '#model/rights.ts'
import { copyGoods } from '#server/promotions/copying.ts'
import { newID, receive, unitOf } from '#server/promotions/offered.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/answers.ts'
import { keepRecord, madeBefore } from '#server/requests/entries.ts'
import { flag, int, longText, num, pictures, seconds, text } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'

type Row = Omit<Generalize, 'IsCopy' | 'Status'> & { IsCopy: number, Status: number }

const found = (row?: Row): Generalize =>
  row ? { ...row, IsCopy: Boolean(row.IsCopy), Status: Boolean(row.Status) } : refuse('该推广已结束', 404)

const sent = z.object({
  ProductID: int, ProductName: text, SalePrice: num, OfferPrice: num, OfferCount: num, PriceType: int,
  Spec: text, Introduce: longText, Image: pictures, IsCopy: flag,
})

const add = (call: Call, promotion: z.infer<typeof sent>) => {
  const { UserID, now } = call
  const ProductName = promotion.ProductName.trim() || refuse('请输入商品名称')
  if (promotion.OfferPrice <= 0) refuse('请输入商品报价')
  if (promotion.OfferCount <= 0) refuse('报价数量不能小于或者等于0')
  const before = madeBefore(call, 'generalize')
  const ID = keepRecord(call, 'generalize', { ID: before }, {
    ...promotion, ID: before || newID(), ProductName, unitName: unitOf(call, promotion),
    Creater: UserID, Created: seconds(now), Updated: seconds(now),
  })
  return { ID }
}

/** Goods that a store promotes by themselves, on a poster or a card. Each time is a promotion of its own. */
export const promotionRoutes = [
  post('/generalize', sent, (call, promotion) => created(add(call, promotion)), everyone),

  get('/generalize/product/:goods', ({ db, StoreID, params }) => done(found(db.get<Row>(
    'select * from generalize where StoreID = ? and ProductID = ? order by Created desc limit 1',
    StoreID, Number(params.goods),
  ))), everyone),

  get('/generalize/:promotion', call => {
    const ID = Number(call.params.promotion)
    const promotion = found(call.db.get<Row>('select * from generalize where ID = ?', ID))
    receive(call, ID)
    return done(promotion)
  }, { storeless: true }),

  post('/generalize/product/get/:promotion', z.unknown(), call =>
    copyGoods(call, Number(call.params.promotion)), { right: Right.editGoods }),
]
