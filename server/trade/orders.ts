import { Right } from '#model/rights.ts'
import type { PostingKind } from '#server/ledger/movements.ts'
import { versionOf } from '#server/ledger/numbers.ts'
import { unbookGoods } from '#server/ledger/twoSteps.ts'
import { forbid, may } from '#server/requests/access.ts'
import { refuse } from '#server/requests/answers.ts'
import { checkVersion } from '#server/requests/edits.ts'
import type { Call } from '#server/requests/http.ts'
import { checkPictures } from '#server/uploads/unnamed.ts'

/** A kind of document with goods in its lines, and where it is kept. */
export interface Trade {
  Kind: PostingKind
  orders: string
  lines: string
  party: 'CustomerName' | 'SupplierName'
  /** Whoever holds one of these permissions may look at them. */
  read: readonly number[]
  /** Whoever lacks this permission sees the own documents only. */
  seeAll: number
}

const readSales = [Right.seeSales, Right.billSales]
const readPurchases = [Right.seePurchases, Right.billPurchases]

export const sale: Trade = {
  Kind: 'XSD', orders: 'salesorder', lines: 'saleorderproduct',
  party: 'CustomerName', read: readSales, seeAll: Right.seeAllSales,
}
export const salesReturn: Trade = {
  Kind: 'XTD', orders: 'salesreturnorder', lines: 'salesreturnorderproduct',
  party: 'CustomerName', read: readSales, seeAll: Right.seeAllSales,
}
export const purchase: Trade = {
  Kind: 'JHD', orders: 'purchaseorder', lines: 'purchaseorderproduct',
  party: 'SupplierName', read: readPurchases, seeAll: Right.seeAllPurchases,
}
export const purchaseReturn: Trade = {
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

export const storedOrder = <Order extends OrderRow>({ db, StoreID }: Call, { Kind, orders }: Trade, OrderID: number) =>
  db.get<Order>(`select *, ${versionOf(orders, Kind)} from ${orders} where StoreID = ? and OrderID = ?`, StoreID, OrderID)

export const storedLines = <Line>({ db, StoreID }: Call, { lines }: Trade, OrderID: number) =>
  db.all<Line>(`select * from ${lines} where StoreID = ? and OrderID = ? order by OrderProductID`, StoreID, OrderID)

/** A single document is for whoever finds it in the list. */
export const checkSeen = (call: Call, seeAll: number, { OperatorID }: { OperatorID: number }) => {
  if (OperatorID !== call.UserID && !may(call, seeAll)) forbid()
}

/** The stored document that a request is about. Whoever changes it says which version of it he saw. */
export const knownOrder = <Order extends OrderRow>(call: Call, trade: Trade, OrderID: number, Version = 0) => {
  const order = storedOrder<Order>(call, trade, OrderID) ?? refuse('单据不存在或已被删除')
  checkSeen(call, trade.seeAll, order)
  checkVersion(call, order, Version)
  return order
}

const covers = (stored: object, sent: object) => {
  const given = new Map(Object.entries(sent))
  return Object.entries(stored).every(([name, value]) => (given.get(name) ?? value) === value)
}

/** Whether a document came back as it is stored: printing a return saves it first. */
export const unchanged = (stored: object, order: object, linesBefore: readonly object[], lines: readonly object[]) =>
  covers(stored, order) && linesBefore.length === lines.length && lines.every((line, place) => covers(linesBefore[place] ?? {}, line))

/** Keeps a document and its lines in place of what was stored under its number. */
export const storeOrder = (call: Call, { orders, lines: table }: Trade, OrderID: number, order: object, lines: readonly object[]) => {
  const { db, StoreID } = call
  checkPictures(call, orders, order)
  const key = { StoreID, OrderID }
  if (db.update(orders, order, key)) db.run(`delete from ${table} where StoreID = ? and OrderID = ?`, StoreID, OrderID)
  else db.insert(orders, { ...order, ...key })
  for (const line of lines) db.insert(table, { ...line, ...key, IsTyped: undefined })
}

export const removeOrder = (call: Call, { Kind, orders, lines }: Trade, OrderID: number) => {
  for (const table of [orders, lines]) call.db.run(`delete from ${table} where StoreID = ? and OrderID = ?`, call.StoreID, OrderID)
  unbookGoods(call, Kind, OrderID)
}
