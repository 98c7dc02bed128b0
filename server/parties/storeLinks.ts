import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/**
 * Since when a store and one that sells to it know one another: it takes in what was reserved for it from then on. A link
 * stays here when either of them takes the other's number out, so that nothing has changed once it is put in again.
 */
export const linkTable = `
  create table if not exists storelink (
    StoreID integer not null,
    SellerID integer not null,
    Since text not null,
    primary key (StoreID, SellerID)
  ) without rowid;`

/**
 * Of pairs of a store and one that names it as its customer (StoreID, SellerID), those in which the store knows the seller as its supplier.
 * Any shop may take any name: a supplier is known by the mobile number that its owner has proved, and that the store keeps with it. He
 * stays known when he changes that number. However many customers of the seller are the same store, its suppliers are looked through once.
 */
export const knownSellersSql = (pairs: string) => `
  ${pairs} as pair cross join store as seller on seller.StoreID = SellerID and SellerID <> pair.StoreID
  cross join user as owner on owner.UserID = seller.Creator and owner.Mobile <> '' and owner.IsProved = 1
  join supplier on SupplierID = (select min(SupplierID) from supplier as known
    where known.StoreID = pair.StoreID
      and (KnownUserID = owner.UserID or KnownUserID = 0 and owner.Mobile in (known.Mobile, known.Tel)))`

/** The stores that customers stand for, with those whose customers they are. */
export const customerStoresSql = (which = 'true') =>
  `(select distinct CustomerStoreID as StoreID, StoreID as SellerID from customer where CustomerStoreID > 0 and ${which})`

/** Notes which stores have come to know one another: that of a customer, or all that sell to a store. */
export const saveStoreLinks = ({ db, now }: Pick<Call, 'db' | 'now'>, of: 'CustomerID' | 'CustomerStoreID', ID: number) =>
  db.run(`
    insert or ignore into storelink (StoreID, SellerID, Since)
    select pair.StoreID, SellerID, ? from ${knownSellersSql(customerStoresSql(`${of} = ?`))}`, stamp(now), ID)
