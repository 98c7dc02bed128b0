import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/**
 * A store (`StoreID`) and its supplier's store (`SellerID`), linked once each has the other one as supplier or customer.
 * Reservations that the supplier has made for the store since `Since` can be copied into the store's purchases. The link
 * stays if one of them removes the other's number, so that adding it again changes nothing.
 */
export const linkTable = `
  create table if not exists storelink (
    StoreID integer not null,
    SellerID integer not null,
    Since text not null,
    primary key (StoreID, SellerID)
  ) without rowid;`

/**
 * SQL for the pairs of stores that have each other as supplier and customer. In `pairs`, `SellerID` has `StoreID` as a
 * customer. This query keeps a pair if `StoreID` also has `SellerID` as a supplier. Any store can use any name, so a
 * supplier is recognised by the phone number that its owner has proved, or by `KnownUserID` after that number has changed.
 */
export const mutualStorePairsSql = (pairs: string) => `
  ${pairs} as pair cross join store as seller on seller.StoreID = SellerID and SellerID <> pair.StoreID
  cross join user as owner on owner.UserID = seller.Creator and owner.Mobile <> '' and owner.IsProved = 1
  join supplier on SupplierID = (select min(SupplierID) from supplier as known
    where known.StoreID = pair.StoreID
      and (KnownUserID = owner.UserID or KnownUserID = 0 and owner.Mobile in (known.Mobile, known.Tel)))`

/**
 * Pairs of stores in which `SellerID` has `StoreID` as a customer. A seller may have several customers with the same store:
 * `distinct` leaves one pair, so that the store's suppliers are searched only once.
 */
export const storeAndSellerPairsSql = (customerConditionSql = 'true') =>
  `(select distinct CustomerStoreID as StoreID, StoreID as SellerID from customer where CustomerStoreID > 0 and ${customerConditionSql})`

/**
 * Links stores that have each other as supplier and customer by now. `column` and `ID` select one customer (`CustomerID`),
 * or all customers in any store that stand for one store (`CustomerStoreID`).
 */
export const saveStoreLinks = ({ db, now }: Pick<Call, 'db' | 'now'>, column: 'CustomerID' | 'CustomerStoreID', ID: number) =>
  db.run(`
    insert or ignore into storelink (StoreID, SellerID, Since)
    select pair.StoreID, SellerID, ? from ${mutualStorePairsSql(storeAndSellerPairsSql(`${column} = ?`))}`, stamp(now), ID)
