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
 * The customers whose own store knows the seller as its supplier. Any shop may take any name: a supplier is known by the
 * mobile number that its owner has proved, and that the store keeps with it. He stays known when he changes that number.
 */
export const linkedCustomers = `
  customer cross join store as seller on seller.StoreID = customer.StoreID and CustomerStoreID > 0 and CustomerStoreID <> seller.StoreID
  cross join user as owner on owner.UserID = seller.Creator and owner.Mobile <> '' and owner.IsProved = 1
  join supplier on SupplierID = (select min(SupplierID) from supplier as known where known.StoreID = CustomerStoreID and (KnownUserID = owner.UserID or KnownUserID = 0 and owner.Mobile in (known.Mobile, known.Tel)))`

/** Notes which stores have come to know one another: that of a customer, or all that sell to a store. */
export const noteLinks = ({ db, now }: Pick<Call, 'db' | 'now'>, of: 'CustomerID' | 'CustomerStoreID', ID: number) =>
  db.run(`insert or ignore into storelink (StoreID, SellerID, Since) select CustomerStoreID, customer.StoreID, ? from ${linkedCustomers} where ${of} = ?`, stamp(now), ID)
