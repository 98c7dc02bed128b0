import { Right } from '#model/rights.ts'
import type { PostingKind } from '#server/ledger/movements.ts'
import { versionSql } from '#server/ledger/documentNumbers.ts'
import { unbookGoodsDocument } from '#server/ledger/twoStepStock.ts'
import { forbid, may } from '#server/requests/access.ts'
import { refuse } from '#server/requests/replies.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import type { Call } from '#server/requests/http.ts'
import { checkPicturesExist } from '#server/uploads/unusedPictures.ts'

/** A kind of document that has products, with its tables. */
export interface DocumentKind {
  Kind: PostingKind
  orders: string
  lines: string
  party: 'CustomerName' | 'SupplierName'
  /** People with any of these rights may see the documents. */
  read: readonly number[]
  /** Without this right, people see only their own documents. */
  seeAll: number
}

const readSales = [Right.seeSales, Right.billSales]
const readPurchases = [Right.seePurchases, Right.billPurchases]

export const sale: DocumentKind = {
  Kind: 'XSD', orders: 'salesorder', lines: 'saleorderproduct',
  party: 'CustomerName', read: readSales, seeAll: Right.seeAllSales,
}
export const salesReturn: DocumentKind = {
  Kind: 'XTD', orders: 'salesreturnorder', lines: 'salesreturnorderproduct',
  party: 'CustomerName', read: readSales, seeAll: Right.seeAllSales,
}
export const purchase: DocumentKind = {
  Kind: 'JHD', orders: 'purchaseorder', lines: 'purchaseorderproduct',
  party: 'SupplierName', read: readPurchases, seeAll: Right.seeAllPurchases,
}
export const purchaseReturn: DocumentKind = {
  Kind: 'JTD', orders: 'purchasereturnorder', lines: 'purchasereturnorderproduct',
  party: 'SupplierName', read: readPurchases, seeAll: Right.seeAllPurchases,
}

export interface OrderRow {
  OrderID: number
  OrderDate: string
  OperatorID: number
  WarehouseID: number
  Created?: string
  OpenAmount: number
  SettledBy: number
  Version?: number
}

export const findOrder = <Order extends OrderRow>({ db, StoreID }: Call, { Kind, orders }: DocumentKind, OrderID: number) =>
  db.get<Order>(`select *, ${versionSql(orders, Kind)} from ${orders} where StoreID = ? and OrderID = ?`, StoreID, OrderID)

export const findLines = <Line>({ db, StoreID }: Call, { lines }: DocumentKind, OrderID: number) =>
  db.all<Line>(`select * from ${lines} where StoreID = ? and OrderID = ? order by OrderProductID`, StoreID, OrderID)

/** Callers without `seeAllRight` may open only their own documents, just as lists show them only these. */
export const checkMayView = (call: Call, seeAllRight: number, { OperatorID }: { OperatorID: number }) => {
  if (OperatorID !== call.UserID && !may(call, seeAllRight)) forbid()
}

/**
 * Finds a document, and refuses if the caller may not see it. `Version` is the one that their page shows: the request is
 * also refused if somebody has changed the document since.
 */
export const requireOrder = <Order extends OrderRow>(call: Call, trade: DocumentKind, OrderID: number, Version = 0) => {
  const order = findOrder<Order>(call, trade, OrderID) ?? refuse('单据不存在或已被删除')
  checkMayView(call, trade.seeAll, order)
  checkVersionIsCurrent(call, order, Version)
  return order
}

const hasStoredValues = (stored: object, sent: object) => {
  const given = new Map(Object.entries(sent))
  return Object.entries(stored).every(([name, value]) => (given.get(name) ?? value) === value)
}

/** Whether a document was sent exactly as it is stored. The app saves a return each time before it prints it. */
export const isUnchanged = (stored: object, order: object, linesBefore: readonly object[], lines: readonly object[]) =>
  hasStoredValues(stored, order) && linesBefore.length === lines.length
  && lines.every((line, index) => hasStoredValues(linesBefore[index] ?? {}, line))

/** Saves a document with its lines, in place of what was stored under its number. */
export const saveOrderRows = (
  call: Call, { orders, lines: table }: DocumentKind, OrderID: number, order: object, lines: readonly object[],
) => {
  const { db, StoreID } = call
  checkPicturesExist(call, orders, order)
  const key = { StoreID, OrderID }
  if (db.update(orders, order, key)) db.run(`delete from ${table} where StoreID = ? and OrderID = ?`, StoreID, OrderID)
  else db.insert(orders, { ...order, ...key })
  for (const line of lines) db.insert(table, { ...line, ...key, IsTyped: undefined })
}

export const removeOrder = (call: Call, { Kind, orders, lines }: DocumentKind, OrderID: number) => {
  for (const table of [orders, lines]) call.db.run(`delete from ${table} where StoreID = ? and OrderID = ?`, call.StoreID, OrderID)
  unbookGoodsDocument(call, Kind, OrderID)
}
