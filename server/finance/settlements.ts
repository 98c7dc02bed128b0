import { z } from 'zod'
import { isWalkIn } from '#model/customer.ts'
import type { CollectionOrder, PaymentOrder } from '#model/finance.ts'
import { amountNeededToSettle } from '#model/unpaidAmount.ts'
import type { Flag } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { sumOf } from '#server/data/amounts.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { accountMovement, customerDebtMovement, supplierDebtMovement, type Movement } from '#server/ledger/movements.ts'
import { requireSettleAccountID, resolveOperatorID } from '#server/ledger/documentReferences.ts'
import { findNextNumber, assignNumber, versionSql } from '#server/ledger/documentNumbers.ts'
import { balanceOf } from '#server/ledger/typedBalances.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { documentDate, int, longText, dateTime, money, stamp, text } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { pageReply, selectTotals } from '#server/requests/listQuery.ts'
import { accountNameColumnSql, createOrderFilter, orderQuery } from '#server/trade/orderLists.ts'
import { checkMayView, purchase, sale, type DocumentKind } from '#server/trade/orders.ts'
import { requireCustomerOrWalkIn, requireSupplierOrWalkIn } from '#server/trade/parties.ts'
import { purchaseReturnRules, recalculateOpenAmount, saleReturnRules, type ReturnRules } from '#server/trade/returns.ts'

/** Receipts from customers, or payments to suppliers. Both can settle documents. */
interface Settlement {
  Kind: 'SKD' | 'FKD'
  table: string
  /** Sales for receipts, purchases for payments, with the rules for their returns. */
  settles: ReturnRules
  Counterparty: 1 | 2
  resolveParty: (call: Call, ID: number) => { CustomerName: string } | { SupplierName: string }
  refuseWithoutParty: () => never
  movements: (order: { PartyID: number, SettleAccountID: number, Pay: number }) => Movement[]
  paths: { order: string, list: string, sum: string }
  rights: { create: number, edit: number, remove: number, see: number }
}

const receipt: Settlement = {
  Kind: 'SKD',
  table: 'collectionorder',
  settles: saleReturnRules,
  Counterparty: 1,
  resolveParty: requireCustomerOrWalkIn,
  refuseWithoutParty: () => refuse('客户不能为空'),
  movements: ({ PartyID, SettleAccountID, Pay }) => [accountMovement(SettleAccountID, Pay), customerDebtMovement(PartyID, -Pay)],
  paths: { order: '/collectionorder', list: '/collectionordersgetbydate', sum: '/sales/collectionorder/datasum' },
  rights: { create: Right.receivePayment, edit: Right.editSales, remove: Right.deleteSales, see: Right.seeSales },
}

const payment: Settlement = {
  Kind: 'FKD',
  table: 'paymentorder',
  settles: purchaseReturnRules,
  Counterparty: 2,
  resolveParty: requireSupplierOrWalkIn,
  refuseWithoutParty: () => refuse('供应商不能为空'),
  movements: ({ PartyID, SettleAccountID, Pay }) => [accountMovement(SettleAccountID, -Pay), supplierDebtMovement(PartyID, -Pay)],
  paths: { order: '/paymentorder', list: '/paymentordersgetbydate', sum: '/purchase/paymentorder/datasum' },
  rights: { create: Right.pay, edit: Right.editPurchases, remove: Right.deletePurchases, see: Right.seePurchases },
}

const createSettlementTableSql = (name: string, party: string) => `
  create table if not exists ${name} (
    StoreID integer not null,
    OrderID integer not null,
    GroupID integer not null default 0,
    ${party}ID integer not null,
    ${party}Name text not null,
    Pay real not null,
    SettleAccountID integer not null,
    OrderDate text not null,
    Desc text not null,
    OperatorID integer not null,
    Created text not null,
    primary key (StoreID, OrderID)
  ) without rowid;
  create index if not exists ${name}Date on ${name} (StoreID, OrderDate);`

export const settlementTables = createSettlementTableSql('collectionorder', 'Customer') + createSettlementTableSql('paymentorder', 'Supplier')

/** Reads the ids from "12,13", or from "12_1,13_0": there, 13 isn't selected. */
const linkedIDs = longText.transform(links => [...new Set(
  links.split(',')
    .map(link => link.split('_'))
    .filter(([, chosen]) => chosen !== '0')
    .map(([ID]) => Number(ID))
    .filter(Boolean),
)])

const sentSettlement = z.object({
  OrderID: int, Version: int, CustomerID: int, SupplierID: int, Pay: money, SettleAccountID: int,
  OrderDate: dateTime, Desc: text, OperatorID: int, SalesOrderIDs: linkedIDs, PurchaseOrderIDs: linkedIDs, RequestID: text,
})

/**
 * Marks documents as settled by a receipt or payment, which is already booked. Their own `Pay` doesn't change. The amount
 * must be what they leave unpaid, or everything that the party owes if that is less. An edit may keep the amount with which
 * it first settled the same documents (`previousAmount`).
 */
const settleDocumentsInFull = (
  call: Call,
  { settles: { source: { orders }, partyID, debt } }: Settlement,
  OrderID: number,
  PartyID: number,
  IDs: readonly number[],
  Pay: number,
  previousAmount?: number,
) => {
  const { db, StoreID } = call
  const unpaid = db.all<{ OpenAmount: number }>(`
    select OpenAmount from ${orders}
    where StoreID = ? and ${partyID} = ? and OpenAmount > 0 and SettledBy = 0
      and OrderID in (select value from json_each(?))`, StoreID, PartyID, JSON.stringify(IDs))
  if (unpaid.length < IDs.length) refuse('关联的单据已结清，或不属于该客户或供应商，请重新选择')
  const unpaidTotal = cents(sumOf(unpaid, ({ OpenAmount }) => OpenAmount))
  const currentDebt = cents(balanceOf(call, debt, PartyID) + Pay)
  const accepted = [unpaidTotal, amountNeededToSettle(unpaidTotal, currentDebt), amountNeededToSettle(unpaidTotal, previousAmount)]
  if (!accepted.includes(Pay)) refuse('还款金额和欠款金额不一致，部分还款请不要关联单据')
  db.run(
    `update ${orders} set SettledBy = ? where StoreID = ? and OrderID in (select value from json_each(?))`,
    OrderID, StoreID, JSON.stringify(IDs),
  )
}

/**
 * Makes the documents of a receipt or payment unpaid again. `settleNext` marks those that it settles from now on. The unpaid
 * amounts of all others are calculated again, since products may have been returned in the meantime.
 */
const unsettleDocuments = (call: Call, { settles }: Settlement, OrderID: number, settleNext = () => {}) => {
  const { db, StoreID } = call
  const before = db.all<{ OrderID: number }>(
    `update ${settles.source.orders} set SettledBy = 0 where StoreID = ? and SettledBy = ? and SettledBy > 0 returning OrderID`,
    StoreID, OrderID,
  )
  settleNext()
  for (const each of before) recalculateOpenAmount(call, settles, each.OrderID)
}

const findSettlement = <Row = CollectionOrder | PaymentOrder>({ db, StoreID }: Call, kind: Settlement, OrderID: number) => db.get<Row>(
  `select *, OrderID as CollectionID, ${versionSql(kind.table, kind.Kind)} from ${kind.table} where StoreID = ? and OrderID = ?`,
  StoreID, OrderID,
)

const requireSettlement = (call: Call, kind: Settlement, OrderID: number, Version = 0) => {
  const order = findSettlement(call, kind, OrderID) ?? refuse('单据不存在或已被删除')
  checkMayView(call, kind.settles.source.seeAll, order)
  checkVersionIsCurrent(call, order, Version)
  return order
}

const saveSettlement = (
  call: Call,
  kind: Settlement,
  OrderID: number,
  { RequestID, Version: _, SalesOrderIDs, PurchaseOrderIDs, CustomerID, SupplierID, ...order }: z.infer<typeof sentSettlement>,
  defaultOperatorID = call.UserID,
) => {
  const { db, StoreID } = call
  const PartyID = { CustomerID, SupplierID }[kind.settles.partyID]
  if (isWalkIn(PartyID)) kind.refuseWithoutParty()
  if (order.Pay <= 0) refuse('输入金额不能为零')
  const party = kind.resolveParty(call, PartyID)
  const SettleAccountID = requireSettleAccountID(call, order.SettleAccountID, order.Pay)
  const OrderDate = documentDate(order.OrderDate, call.now)
  const OperatorID = resolveOperatorID(call, order.OperatorID, defaultOperatorID)
  const row = { ...order, ...party, OrderDate, OperatorID, SettleAccountID }
  const linked = [...SalesOrderIDs, ...PurchaseOrderIDs]
  const previousAmount = findOldAmountIfSameDocuments(call, kind, OrderID, PartyID, linked)
  if (!db.update(kind.table, row, { StoreID, OrderID })) db.insert(kind.table, { ...row, StoreID, OrderID, Created: stamp(call.now) })
  const CounterpartyName = 'CustomerName' in party ? party.CustomerName : party.SupplierName
  book(call, {
    Kind: kind.Kind, OrderID, OrderDate, OperatorID, RequestID,
    Counterparty: kind.Counterparty, CounterpartyID: PartyID, CounterpartyName,
  }, kind.movements({ PartyID, SettleAccountID, Pay: order.Pay }))
  unsettleDocuments(call, kind, OrderID, () => {
    if (linked.length) settleDocumentsInFull(call, kind, OrderID, PartyID, linked, order.Pay, previousAmount)
  })
}

/**
 * Whether a receipt or payment is less than the unpaid amounts of its documents, because credit covered the rest. Then it
 * isn't known how much of it went to each document.
 */
export const hasSettlementUsedCredit = (
  { db, StoreID }: Pick<Call, 'db' | 'StoreID'>,
  OrderID: number,
  { table, settles: { source: { orders } } } = receipt,
): Flag => db.get(`
  select 1 from ${table} where StoreID = ?1 and OrderID = ?2
    and Pay < (select round(total(OpenAmount), 2) from ${orders}
      where StoreID = ?1 and SettledBy = ?2 and SettledBy > 0)`, StoreID, OrderID) ? 1 : 0

/**
 * The amount of a receipt or payment before it was edited, if it still has the same party and documents: an edit may keep
 * it, even if the party owes another amount by now.
 */
const findOldAmountIfSameDocuments = (call: Call, kind: Settlement, OrderID: number, PartyID: number, documentIDs: readonly number[]) => {
  const { partyID, source: { orders } } = kind.settles
  const before = findSettlement<{ Pay: number, CustomerID?: number, SupplierID?: number }>(call, kind, OrderID)
  const settled = call.db.all<{ OrderID: number }>(
    `select OrderID from ${orders} where StoreID = ? and SettledBy = ? and SettledBy > 0`,
    call.StoreID, OrderID,
  )
  const isSame = settled.length === documentIDs.length && settled.every(order => documentIDs.includes(order.OrderID))
  return before?.[partyID] === PartyID && isSame ? before.Pay : undefined
}

const createSettlementRoutes = (kind: Settlement) => {
  const { paths, rights, settles: { source } } = kind
  // Receipts have the same filters and rights as sales, payments the same as purchases.
  const filterKind = { ...source, Kind: kind.Kind }
  return [
    get(`${paths.order}id`, call => done(findNextNumber(call, kind.Kind)), everyone),
    get(`${paths.order}/:order`, call => done(requireSettlement(call, kind, Number(call.params.order))), { right: [rights.see, rights.create] }),

    post(paths.order, sentSettlement, (call, order) => {
      const OrderID = assignNumber(call, kind.Kind, order.RequestID, mayCorrect(call, kind.rights.edit))
      saveSettlement(call, kind, OrderID, order)
      return created(OrderID)
    }, { right: rights.create }),

    put(paths.order, sentSettlement, (call, order) => {
      saveSettlement(call, kind, order.OrderID, order, requireSettlement(call, kind, order.OrderID, order.Version).OperatorID)
      return saved()
    }, { right: rights.edit }),

    del(`${paths.order}/:order`, call => {
      const { OrderID } = requireSettlement(call, kind, Number(call.params.order))
      unsettleDocuments(call, kind, OrderID)
      call.db.run(`delete from ${kind.table} where StoreID = ? and OrderID = ?`, call.StoreID, OrderID)
      unbook(call, kind.Kind, OrderID)
      return done()
    }, { right: rights.remove }),

    post(paths.list, orderQuery, (call, asked) => pageReply(call, {
      columns: `*, OrderID as CollectionID, ${source.party} as Name, ${accountNameColumnSql(kind.table)}, ${versionSql(kind.table, kind.Kind)}`,
      from: kind.table, where: createOrderFilter(call, filterKind, asked, asked.OperatorID),
    }, asked), { right: rights.see }),

    post(paths.sum, orderQuery, (call, asked) => done(selectTotals(call, {
      columns: 'round(total(Pay), 2) as Pay', from: kind.table, where: createOrderFilter(call, filterKind, asked, asked.OperatorID || asked.UserID),
    })), { right: rights.see }),
  ]
}

const findSettlementID = ({ db, StoreID, params }: Call, { orders }: DocumentKind) => db.get<{ SettledBy: number }>(
  `select SettledBy from ${orders} where StoreID = ? and OrderID = ?`,
  StoreID, Number(params.order),
)?.SettledBy

export const settlementRoutes = [
  ...createSettlementRoutes(receipt),
  ...createSettlementRoutes(payment),

  /** Returns a list, although a sale has one receipt at most. */
  get('/otherincome/repaymentorderbysalesorder/:order', call => {
    const receiptID = findSettlementID(call, sale)
    return done<CollectionOrder[]>(receiptID
      ? [{ ...findSettlement<CollectionOrder>(call, receipt, receiptID) ?? refuse('单据不存在或已被删除'), HasCredit: hasSettlementUsedCredit(call, receiptID) }]
      : [])
  }, { right: sale.read }),

  get('/paymentorder/purchaseorderid/:order', call => {
    const paymentID = findSettlementID(call, purchase)
    const order = paymentID ? findSettlement<PaymentOrder>(call, payment, paymentID) : undefined
    return done<PaymentOrder>(order ? { ...order, HasCredit: hasSettlementUsedCredit(call, order.OrderID, payment) } : refuse('该采购单还没有关联付款单', 404))
  }, { right: purchase.read }),
]
