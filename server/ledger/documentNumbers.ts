import type { StoreContext, PostingKind } from '#server/ledger/movements.ts'
import { refuse } from '#server/requests/replies.ts'

/**
 * The number that the next document of a kind will get, if nobody saves one before.
 * A restored store keeps under no kind what its new kinds begin after.
 */
export const nextNumber = ({ db, StoreID }: StoreContext, Kind: PostingKind) =>
  (db.get<{ OrderID: number }>(
    "select OrderID from lastnumber where StoreID = ? and Kind in (?, '') order by Kind desc",
    StoreID, Kind,
  )?.OrderID ?? 0) + 1

/**
 * Numbers a new document. A phone that lost the answer sends its entry again under the same
 * `RequestID`: that entry keeps the number it got, and what was changed in it meanwhile is saved over its document,
 * if this person `mayEdit` it.
 */
export const assignNumber = (books: StoreContext, Kind: PostingKind, RequestID = '', mayEdit = false) => {
  const { db, StoreID } = books
  const trackPosting = (OrderID: number) => {
    if (RequestID) books.submission?.createdRecords.push({ table: 'posting', key: { StoreID, Kind, OrderID } })
    return OrderID
  }
  const saved = RequestID && db.get<{ OrderID: number }>(
    'select OrderID from posting where StoreID = ? and Kind = ? and RequestID = ?',
    StoreID, Kind, RequestID,
  )
  if (saved) {
    if (!mayEdit) refuse('这张单据已经保存过了，单号是{}，修改需要相关权限', -1, saved.OrderID)
    if (books.submission?.earlierRecords.some(({ key, isChangedByOthers }) => key.Kind === Kind && isChangedByOthers)) {
      refuse('这张单据已经保存过了，单号是{}，之后又被其他人修改过，请到该单据中核对', -1, saved.OrderID)
    }
    return trackPosting(saved.OrderID)
  }
  const OrderID = nextNumber(books, Kind)
  db.run('insert or replace into lastnumber (StoreID, Kind, OrderID) values (?, ?, ?)', StoreID, Kind, OrderID)
  return trackPosting(OrderID)
}

/** The version of the documents in a table, for a select: the ledger counts how often each was saved. */
export const versionSql = (table: string, Kind: PostingKind) =>
  `(select Version from posting
    where posting.StoreID = ${table}.StoreID and posting.Kind = '${Kind}' and posting.OrderID = ${table}.OrderID) as Version`
