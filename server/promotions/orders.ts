/*
 * Places orders on received offers, and lists, shows and deletes them. placeOrder checks the
 * request against the offer as it is now, then writes the order twice, once under the buyer's
 * StoreID and once under the seller's. From then on each copy is read and deleted through its own
 * store. Comparing SalesStoreID with StoreID tells the copies apart: they are equal in the
 * seller's copy and differ in the buyer's, and the list and deletion routes are built in pairs
 * from these two conditions.
 */
import { z } from 'zod'
import type { GeneralizeOfferOrder, GeneralizeOrderInfo, OfferOrderProduct } from '#model/promotion.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { createdWithinCondition, requireOfferWithLines } from '#server/promotions/offeredGoods.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { upsertRecord, earlierRecordID, deleteRowsOfEarlierTry } from '#server/requests/submission.ts'
import { int, dateTime, num, quantity, paging, unixSeconds, documentNumberFilter } from '#server/requests/fields.ts'
import { del, get, post, type Call } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'

const offerOrderFields = z.object({
  GeneralizeOfferOrder: z.object({ GeneralizeOfferID: int }),
  OfferOrderProducts: z.array(z.object({ ID: int, Price: num, Count: quantity })),
})

/**
 * Only the chosen lines and their quantities are taken from the request. Everything else comes from the offer, and another
 * price is refused.
 */
const placeOrder = (call: Call, { GeneralizeOfferOrder: { GeneralizeOfferID }, OfferOrderProducts }: z.infer<typeof offerOrderFields>) => {
  const { db, StoreID, UserID: Creater, now } = call
  // StoreID here is the store that made the offer. It is renamed to SalesStoreID because the
  // caller's StoreID is the buyer.
  const { StoreID: SalesStoreID, ShopName: SalesStoreName, lines: offered } = requireOfferWithLines(db, GeneralizeOfferID)
  if (SalesStoreID === StoreID) refuse('不能向自己的店铺下单')
  const lines = OfferOrderProducts.map(({ ID, Price, Count }) => {
    const line = offered.find(each => each.ID === ID)
    // Also catches an id that isn't in the offer: the left side is then undefined, which never
    // equals a number. Returning the refusal lets TypeScript know that line exists below.
    if (line?.OfferPrice !== Price) return refuse('对方刚修改了报价，请核对后再下单')
    if (Count <= 0) refuse('货品数量不能为0')
    // Name, specification, unit and picture are copied into the order, so later changes to the
    // offer don't alter it.
    const { ProductID, ProductName, Spec, unitName, Image } = line
    return { ProductID, ProductName, Spec, unitName, Image, Price, Count }
  })
  if (!lines.length) refuse('请先选择货品')

  // Finds the order that an earlier try of the same submission saved. It must be read before the
  // deletes below, because its number is used again. A repeat that names another offer is refused,
  // since that number belongs to the first seller.
  const before = db.get<{ OrderID: number, GeneralizeOfferID: number }>(
    'select OrderID, GeneralizeOfferID from generalizeofferorder where ID = ?',
    earlierRecordID(call, 'generalizeofferorder'),
  )
  // Five minutes after an order was saved, the seller may already have packed it.
  if (before && !(call.submission?.isRecent && before.GeneralizeOfferID === GeneralizeOfferID)) refuse('这条记录已经保存过了，请打开它核对和修改')
  // A repeat replaces the earlier order completely: both tables are cleared of it and filled
  // again, so changed quantities or dropped lines leave nothing behind.
  for (const table of ['generalizeofferorder', 'offerorderproduct']) deleteRowsOfEarlierTry(call, table)
  // Numbered in the seller's store, and both copies carry this number. A corrected order keeps the
  // one it had.
  const OrderID = before?.OrderID ?? assignNumber({ db, StoreID: SalesStoreID }, 'TGD')
  const { StoreName = '' } = db.get<{ StoreName: string }>('select ShopName as StoreName from store where StoreID = ?', StoreID) ?? {}
  // The total is computed here, not taken from the request: 6 pieces at 9 give 54.
  const Price = cents(sumOf(lines, line => line.Price * line.Count))
  const times = { Created: unixSeconds(now), Updated: unixSeconds(now) }
  for (const holder of [StoreID, SalesStoreID]) {
    // upsertRecord gets its store from the call, so a call with the holder's StoreID puts the row
    // under that store.
    const holderCall = { ...call, StoreID: holder }
    // ID 0 asks for a new row. Each copy gets an id of its own, and its lines refer to that id,
    // not to the other copy's.
    const GeneralizeOfferOrderID = upsertRecord(holderCall, 'generalizeofferorder', { ID: 0 }, {
      OrderID, StoreName, SalesStoreID, SalesStoreName, GeneralizeOfferID, Price, Creater, ...times,
    })
    for (const line of lines) {
      upsertRecord(holderCall, 'offerorderproduct', { ID: 0 }, { ...line, GeneralizeOfferOrderID, OrderID, Updated: times.Updated })
    }
  }
  return OrderID
}

/** Conditions for the orders that a store has placed, and for those of its customers. */
const [ownOrdersSql, customerOrdersSql] = ['SalesStoreID <> StoreID', 'SalesStoreID = StoreID'] as const

const query = z.object({ ...paging, OrderID: documentNumberFilter, Start: dateTime, End: dateTime })

/**
 * whichOrdersSql becomes part of the SQL text, so pass only one of the two constants above, never
 * a value from a request.
 */
const createOfferOrderListRoute = (path: string, whichOrdersSql: string) =>
  post(path, query, (call, { OrderID, Start, End, ...page }) => pageReply<GeneralizeOfferOrder>(call, {
    from: 'generalizeofferorder', order: 'ID desc',
    where: [['StoreID = ?', call.StoreID], [whichOrdersSql], createdWithinCondition(Start, End), OrderID !== 0 && ['OrderID = ?', OrderID]],
  }, page), everyone)

const refuseMissingOrder = () => refuse('订单不存在或已被删除', 404)

const createOfferOrderDeletionRoute = (path: string, whichOrdersSql: string) => del(path, ({ db, StoreID, params }) => {
  const ID = Number(params.order)
  // The extra condition ties each path to one kind of order: a seller's copy can't be deleted
  // through the buyer's path, or the other way round. Nothing matched means 404, and the lines
  // stay untouched.
  if (!db.run(`delete from generalizeofferorder where ID = ? and StoreID = ? and ${whichOrdersSql}`, ID, StoreID)) refuseMissingOrder()
  db.run('delete from offerorderproduct where StoreID = ? and GeneralizeOfferOrderID = ?', StoreID, ID)
  return done()
}, everyone)

export const offerOrderRoutes = [
  post('/generalize/offer/order', offerOrderFields, (call, asked) => created(placeOrder(call, asked)), { right: Right.purchase }),
  createOfferOrderListRoute('/generalize/offer/myorder/list', ownOrdersSql),
  createOfferOrderListRoute('/generalize/offer/order/list', customerOrdersSql),

  get('/generalize/offer/order/:order', ({ db, StoreID, params }) => {
    const ID = Number(params.order)
    // The subquery adds the phone number of the user who placed the order, on the condition that
    // marks the seller's copy. The seller can then call the buyer.
    return done<GeneralizeOrderInfo>({
      GeneralizeOfferOrder: db.get<GeneralizeOfferOrder>(`
        select *, (select Mobile from user where UserID = Creater and SalesStoreID = StoreID) as Mobile
        from generalizeofferorder where ID = ? and StoreID = ?`, ID, StoreID) ?? refuseMissingOrder(),
      OfferOrderProducts: db.all<OfferOrderProduct>(
        'select * from offerorderproduct where StoreID = ? and GeneralizeOfferOrderID = ? order by ID',
        StoreID, ID,
      ),
    })
  }, everyone),

  createOfferOrderDeletionRoute('/generalize/offer/order/:order', ownOrdersSql),
  createOfferOrderDeletionRoute('/generalize/offer/customerorder/:order', customerOrdersSql),
]
