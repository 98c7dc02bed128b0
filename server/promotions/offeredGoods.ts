import { randomInt } from 'node:crypto'
import type { Product } from '#model/goods.ts'
import type { OfferProduct } from '#model/promotion.ts'
import type { Db } from '#server/data/db.ts'
import { checkStoreIsEnabled } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'
import { unixSeconds } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import type { Condition } from '#server/requests/listQuery.ts'

/** Random, so that nobody can guess the id of another offer. */
export const createOfferID = () => randomInt(1, 2 ** 48 - 1)

/** Lists ask for days, but the column has Unix seconds. */
export const createdWithinCondition = (from: string, to: string, column = 'Created'): Condition =>
  [`${column} between instant(? || 'T00:00:00') and instant(? || 'T23:59:59')`, from || '0000', to || '9999']

export const requireProductAndFindUnitName = (
  { db, StoreID }: Call,
  { ProductID, ProductName }: Pick<Product, 'ProductID' | 'ProductName'>,
) => db.get<{ unitName: string }>(`
  select coalesce(UnitName, '') as unitName from product left join unit using (StoreID, UnitID)
  where StoreID = ? and ProductID = ?`, StoreID, ProductID)?.unitName ?? refuse('货品“{}”不存在或已被删除', -1, ProductName)

type OfferedLine = Pick<OfferProduct, 'ID' | 'ProductID' | 'ProductName' | 'OfferPrice' | 'Image' | 'Spec'> & { unitName: string }

const lineColumns = 'ID, ProductID, ProductName, OfferPrice, Image, Spec, unitName'

export const isOnSaleSql = 'ProductID in (select ProductID from product where Status = 1)'

/** The id is that of an offer with several products, or of a single promoted product. Refuses if it has ended. */
export const requireOfferWithLines = (db: Db, ID: number) => {
  const offer = db.get<{ ID: number, StoreID: number, ShopName: string, IsCopy: number }>(`
    select ID, StoreID, ShopName, IsCopy
    from (select ID, StoreID, IsCopy from generalize join product using (StoreID, ProductID) where product.Status = 1
      union all select ID, StoreID, IsCopy from generalizeoffer) join store using (StoreID)
    where ID = ?`, ID)
  ?? refuse('该推广已结束', 404)
  checkStoreIsEnabled(db, offer.StoreID)
  const lines = db.all<OfferedLine>(`
    select ${lineColumns} from generalize where ID = ?1
    union all select ${lineColumns} from offerproduct where GeneralizeOfferID = ?1 and ${isOnSaleSql} order by ID`, ID)
  return { ...offer, lines }
}

/**
 * Adds an offer to those that the caller's store has received. Nothing happens for the store that sent it, or for callers
 * without a store.
 */
export const addToReceivedOffers = ({ db, StoreID, now }: Call, GeneralizeOfferID: number) => {
  if (StoreID) checkStoreIsEnabled(db, StoreID)
  const { StoreID: sender } = requireOfferWithLines(db, GeneralizeOfferID)
  if (
    !StoreID
    || StoreID === sender
    || db.get('select 1 from generalizereceive where StoreID = ? and GeneralizeOfferID = ?', StoreID, GeneralizeOfferID)
  ) return
  db.insert('generalizereceive', { ID: createOfferID(), StoreID, GeneralizeOfferID, Created: unixSeconds(now) })
}
