/*
 * Serves the price offers that one store sends to others: creating, changing, reading, deleting,
 * copying their products, and the lists of offers sent and received. An offer is a header row in
 * generalizeoffer with its lines in offerproduct; creating and changing both write the header
 * first and then hand the lines to saveOfferLines. Opening an offer through the receive route
 * records it for the caller's store in generalizereceive, and that record later lets the store
 * read the offer again. Reading and receiving both build their answer with offerReply.
 */
import { z } from 'zod'
import type { GeneralizeOffer, GeneralizeOfferInfo, OfferProduct } from '#model/promotion.ts'
import { Right } from '#model/rights.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { copyOfferedGoods } from '#server/promotions/copyOfferedGoods.ts'
import { createdWithinCondition, createOfferID, requireOfferWithLines, isOnSaleSql, addToReceivedOffers, requireProductAndFindUnitName } from '#server/promotions/offeredGoods.ts'
import { checkStoreIsEnabled, everyone } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { flag, int, dateTime, num, quantity, paging, pictures, unixSeconds, documentNumberFilter, text } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { pageReply } from '#server/requests/listQuery.ts'

const offerFields = z.object({
  GeneralizeOffer: z.object({ ID: int, OfferName: text, IsCopy: flag, Version: int }),
  OfferProducts: z.array(z.object({
    ID: int, ProductID: int, ProductName: text, OfferPrice: num, Count: quantity, PriceType: int,
    Spec: text, Image: pictures,
  })),
})

/**
 * SQLite keeps the two flags as integers, so a row differs from the model type until offerReply
 * turns them into booleans.
 */
type Row = Omit<GeneralizeOffer, 'IsCopy' | 'Status'> & { IsCopy: number, Status: number }

const refuseMissingOffer = () => refuse('该记录不存在或已被删除', 404)

const requireOffer = ({ db }: Call, ID: number) => db.get<Row>('select * from generalizeoffer where ID = ?', ID) ?? refuseMissingOffer()

const offerReply = (call: Call, ID: number) => {
  const offer = requireOffer(call, ID)
  // This checks the store that sent the offer, which is usually not the caller's.
  checkStoreIsEnabled(call.db, offer.StoreID)
  // The sender also sees products that have been taken off sale.
  const OfferProducts = call.db.all<OfferProduct>(`
    select * from offerproduct where GeneralizeOfferID = ? and (StoreID = ? or ${isOnSaleSql}) order by ID`, ID, call.StoreID)
  // For a receiver, an offer whose products are all off sale counts as ended. The sender's own
  // lines pass the StoreID condition, so the sender gets here only if the offer has no lines at
  // all.
  if (!OfferProducts.length) refuse('该推广已结束', 404)
  return done<GeneralizeOfferInfo>({
    GeneralizeOffer: { ...offer, IsCopy: Boolean(offer.IsCopy), Status: Boolean(offer.Status) },
    OfferProducts,
  })
}

/** Saves the lines of an offer. A line that stays keeps its id, since customers who have the offer open order by it. */
const saveOfferLines = (call: Call, GeneralizeOfferID: number, lines: z.infer<typeof offerFields>['OfferProducts']) => {
  const { db, StoreID, now } = call
  // Checked before the delete below, because an offer without lines could not be opened by anyone.
  if (!lines.length) refuse('请先选择报价货品')
  // Removes all old lines and remembers their ids, so that the loop can insert the complete new
  // set and still give kept lines their old id.
  const known = new Set(db.all<{ ID: number }>(
    'delete from offerproduct where GeneralizeOfferID = ? returning ID',
    GeneralizeOfferID,
  ).map(({ ID }) => ID))
  for (const { ID, ...line } of lines) {
    if (line.Count <= 0) refuse('货品数量不能为0')
    if (line.OfferPrice < 0) refuse('金额不能小于零')
    // Set.delete returns true only the first time an id is used. If the old ids were 5 and 6 and
    // the request sends 5, 5 and 99, the first line keeps 5 and the other two get new ids. An id
    // that belongs to another offer therefore can't be taken over.
    db.insert('offerproduct', {
      ...line, ID: known.delete(ID) ? ID : undefined, StoreID, GeneralizeOfferID,
      unitName: requireProductAndFindUnitName(call, line), Updated: unixSeconds(now),
    })
  }
}

/** A received offer has its own id, besides that of the offer. Pages send either of them. */
const resolveOriginalOfferID = ({ db, StoreID, params }: Call) => {
  // The received row is looked up within the caller's store. If none matches, the number is taken
  // as the id of the offer itself, which is unambiguous because the two kinds of id never
  // coincide.
  const ID = Number(params.offer)
  return db.get<{ ID: number }>('select GeneralizeOfferID as ID from generalizereceive where StoreID = ? and ID = ?', StoreID, ID)?.ID ?? ID
}

const query = z.object({ ...paging, OrderID: documentNumberFilter, Start: dateTime, End: dateTime })

export const offerRoutes = [
  post('/generalize/offer', offerFields, (call, { GeneralizeOffer: { OfferName, IsCopy }, OfferProducts }) => {
    const { UserID, now } = call
    const earlierID = earlierRecordID(call, 'generalizeoffer')
    // If an earlier try of this submission already saved the offer, its id, number, creator and
    // creation time stay as they are, and no second document number is used up.
    const fields = earlierID ? {} : { ID: createOfferID(), CodeID: assignNumber(call, 'TG'), Creater: UserID, Created: unixSeconds(now) }
    const ID = upsertRecord(call, 'generalizeoffer', { ID: earlierID }, { ...fields, OfferName, IsCopy, Updated: unixSeconds(now) })
    saveOfferLines(call, ID, OfferProducts)
    return created({ ID })
  }, everyone),

  /** Changes an offer. Stores that have received it see the new version. */
  put('/generalize/offer', offerFields, (call, { GeneralizeOffer: { ID, OfferName, IsCopy, Version }, OfferProducts }) => {
    const { db, StoreID, now } = call
    const before = requireOffer(call, ID)
    // Another store's offer gets the same answer as a missing one, so the reply doesn't reveal
    // that the id exists.
    if (before.StoreID !== StoreID) refuseMissingOffer()
    // Must come before the update: an edit based on an older version would otherwise overwrite the
    // newer one.
    checkVersionIsCurrent(call, before, Version)
    // Created is renewed as well, so a changed offer moves to the top of the sender's list, which
    // is sorted by it.
    db.update('generalizeoffer', {
      OfferName, IsCopy, Version: (before.Version ?? 0) + 1, Created: unixSeconds(now), Updated: unixSeconds(now),
    }, { ID })
    saveOfferLines(call, ID, OfferProducts)
    return created({ ID })
  }, everyone),

  get('/generalize/offer/:offer', call => {
    const ID = Number(call.params.offer)
    // Two ways to gain access: the caller's store sent the offer, or it has received it. The
    // numbered parameters let both halves use the same two values.
    const mayRead = call.db.get(`
      select 1 from generalizeoffer where ID = ?1 and StoreID = ?2
      union all select 1 from generalizereceive where GeneralizeOfferID = ?1 and StoreID = ?2`, ID, call.StoreID)
    return mayRead ? offerReply(call, ID) : refuseMissingOffer()
  }, everyone),

  del('/generalize/offer/:offer', ({ db, StoreID, params }) => {
    const ID = Number(params.offer)
    // The StoreID condition makes this the ownership check. It has to run first, since the two
    // deletes after it go by the offer's id alone.
    if (!db.run('delete from generalizeoffer where ID = ? and StoreID = ?', ID, StoreID)) refuseMissingOffer()
    db.run('delete from offerproduct where GeneralizeOfferID = ?', ID)
    // Takes the offer out of the received list of every store that had opened it.
    db.run('delete from generalizereceive where GeneralizeOfferID = ?', ID)
    return done()
  }, everyone),

  /** The app asks first whether an offer is still open, so that nobody has to prove their phone number for one that has ended. */
  get('/generalize/open/:offer', ({ db, params }) => {
    requireOfferWithLines(db, Number(params.offer))
    return done()
  }, { open: true }),

  post('/generalize/offer/list', query, (call, { OrderID, Start, End, ...page }) => pageReply<GeneralizeOffer>(call, {
    columns: 'ID, OfferName, CodeID, Created', from: 'generalizeoffer', order: 'Created desc, CodeID desc',
    where: [['StoreID = ?', call.StoreID], createdWithinCondition(Start, End), OrderID !== 0 && ['CodeID = ?', OrderID]],
  }, page), everyone),

  post('/generalize/offer/receive/:offer', z.unknown(), call => {
    const ID = Number(call.params.offer)
    // Built first, so that an offer that is missing or has ended is refused before it is added to
    // the received list.
    const info = offerReply(call, ID)
    addToReceivedOffers(call, ID)
    return info
  }, { storeless: true }),

  post('/generalize/offer/receive/list', query, (call, { OrderID, Start, End, ...page }) => pageReply<GeneralizeOffer>(call, {
    columns: 'received.ID, GeneralizeOfferID, OfferName, ShopName, CodeID, received.Created',
    from: `generalizereceive as received join generalizeoffer as offer on offer.ID = GeneralizeOfferID
      join store on store.StoreID = offer.StoreID`,
    order: 'received.Created desc, received.ID',
    where: [
      ['received.StoreID = ?', call.StoreID],
      createdWithinCondition(Start, End, 'received.Created'),
      OrderID !== 0 && ['CodeID = ?', OrderID],
    ],
  }, page), everyone),

  del('/generalize/offer/receive/:offer', ({ db, StoreID, params }) =>
    db.run('delete from generalizereceive where ID = ? and StoreID = ?', Number(params.offer), StoreID) ? done() : refuseMissingOffer(), everyone),

  post('/generalize/offer/product/get/:offer', z.unknown(), call => copyOfferedGoods(call, resolveOriginalOfferID(call)), { right: Right.editGoods }),
]
