import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/**
 * Since when a store (`StoreID`) and its supplier's store (`SellerID`) know each other. The store can take in what the
 * supplier has reserved for it from then on. The link stays if one of them removes the other's number, so that adding it
 * again changes nothing.
 */
export const linkTable = `
  create table if not exists storelink (
    StoreID integer not null,
    SellerID integer not null,
    Since text not null,
    primary key (StoreID, SellerID)
  ) without rowid;`

/**
 * `pairs` has stores (`StoreID`) with other stores that name them as customers (`SellerID`). Of these, the query finds the
 * pairs in which the store also has the other one as a supplier. Any store can use any name, so a supplier is recognised by
 * the phone number that its owner has proved, or by `KnownUserID` after that number has changed.
 */
export const knownSellersSql = (pairs: string) => `
  ${pairs} as pair cross join store as seller on seller.StoreID = SellerID and SellerID <> pair.StoreID
  cross join user as owner on owner.UserID = seller.Creator and owner.Mobile <> '' and owner.IsProved = 1
  join supplier on SupplierID = (select min(SupplierID) from supplier as known
    where known.StoreID = pair.StoreID
      and (KnownUserID = owner.UserID or KnownUserID = 0 and owner.Mobile in (known.Mobile, known.Tel)))`

/**
 * Pairs of a store and another one that has it as a customer (`SellerID`). If it is there as several customers, `distinct`
 * leaves one pair, so that the store's suppliers are searched only once.
 */
export const customerStoresSql = (condition = 'true') =>
  `(select distinct CustomerStoreID as StoreID, StoreID as SellerID from customer where CustomerStoreID > 0 and ${condition})`

/**
 * Links stores that know each other by now: the store of one customer (`CustomerID`), or a store with all that sell to it
 * (`CustomerStoreID`).
 */
export const saveStoreLinks = ({ db, now }: Pick<Call, 'db' | 'now'>, column: 'CustomerID' | 'CustomerStoreID', ID: number) =>
  db.run(`
    insert or ignore into storelink (StoreID, SellerID, Since)
    select pair.StoreID, SellerID, ? from ${knownSellersSql(customerStoresSql(`${column} = ?`))}`, stamp(now), ID)
