import type { StoreContext, PostingKind } from '#server/ledger/movements.ts'
import { refuse } from '#server/requests/replies.ts'

/**
 * The number that the next document of a kind gets, unless another one is saved first. The row with an empty `Kind` counts
 * for kinds that had no document yet when the store was restored from a backup.
 */
export const findNextNumber = ({ db, StoreID }: StoreContext, Kind: PostingKind) =>
  (db.get<{ OrderID: number }>(
    "select OrderID from lastnumber where StoreID = ? and Kind in (?, '') order by Kind desc",
    StoreID, Kind,
  )?.OrderID ?? 0) + 1

/**
 * Returns the number for a new document. If the reply was lost, the app sends the form again with the same `RequestID`: the
 * document keeps its number, and corrections are saved over it if the caller `mayEdit` it.
 */
export const assignNumber = (context: StoreContext, Kind: PostingKind, RequestID = '', mayEdit = false) => {
  const { db, StoreID } = context
  const trackPosting = (OrderID: number) => {
    if (RequestID) context.submission?.createdRecords.push({ table: 'posting', key: { StoreID, Kind, OrderID } })
    return OrderID
  }
  const saved = RequestID && db.get<{ OrderID: number }>(
    'select OrderID from posting where StoreID = ? and Kind = ? and RequestID = ?',
    StoreID, Kind, RequestID,
  )
  if (saved) {
    if (!mayEdit) refuse('这张单据已经保存过了，单号是{}，修改需要相关权限', -1, saved.OrderID)
    if (context.submission?.earlierRecords.some(({ key, isChangedByOthers }) => key.Kind === Kind && isChangedByOthers)) {
      refuse('这张单据已经保存过了，单号是{}，之后又被其他人修改过，请到该单据中核对', -1, saved.OrderID)
    }
    return trackPosting(saved.OrderID)
  }
  const OrderID = findNextNumber(context, Kind)
  db.run('insert or replace into lastnumber (StoreID, Kind, OrderID) values (?, ?, ?)', StoreID, Kind, OrderID)
  return trackPosting(OrderID)
}

/** SQL for a document's version: how often it was saved. */
export const versionSql = (table: string, Kind: PostingKind) =>
  `(select Version from posting
    where posting.StoreID = ${table}.StoreID and posting.Kind = '${Kind}' and posting.OrderID = ${table}.OrderID) as Version`
