import type { Books, PostingKind } from '#server/ledger/movements.ts'

/** The number that the next document of a kind will get, if nobody saves one before. */
export const nextNumber = ({ db, StoreID }: Books, Kind: PostingKind) =>
  (db.get<{ OrderID: number }>('select OrderID from lastnumber where StoreID = ? and Kind = ?', StoreID, Kind)?.OrderID ?? 0) + 1

/**
 * Numbers a new document. A phone that lost the answer sends its entry again under the same
 * `RequestID`: that entry keeps the number it got, and its document is saved over itself.
 */
export const takeNumber = ({ db, StoreID }: Books, Kind: PostingKind, RequestID = '') => {
  const saved = RequestID && db.get<{ OrderID: number }>('select OrderID from posting where StoreID = ? and Kind = ? and RequestID = ?', StoreID, Kind, RequestID)
  if (saved) return saved.OrderID
  const taken = db.get<{ OrderID: number }>(`
    insert into lastnumber (StoreID, Kind, OrderID) values (?, ?, 1)
    on conflict do update set OrderID = OrderID + 1
    returning OrderID`, StoreID, Kind)
  return taken?.OrderID ?? 1
}
