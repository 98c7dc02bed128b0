import { z } from 'zod'
import type { CounterpartyKind } from '#model/document.ts'
import type { OtherExpenditure, OtherIncome } from '#model/finance.ts'
import { Right } from '#model/rights.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { accountMovement } from '#server/ledger/movements.ts'
import { requireSettleAccountID, resolveOperatorID } from '#server/ledger/documentReferences.ts'
import { findNextNumber, assignNumber, versionSql } from '#server/ledger/documentNumbers.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { documentDate, int, dateTime, money, pictures, stamp, text } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { checkMayView } from '#server/trade/orders.ts'
import { requireCustomerOrWalkIn, requireSupplierOrWalkIn } from '#server/trade/parties.ts'
import { checkPicturesExist } from '#server/uploads/unusedPictures.ts'

/** Other incomes or other expenses: money that has nothing to do with products. */
interface OtherFund {
  Kind: 'SRD' | 'ZCD'
  table: 'otherincome' | 'otherexpenditure'
  ID: 'IncomeID' | 'ExpenditureID'
  types: 'incometype' | 'expendituretype'
  typeID: 'IncomeTypeID' | 'ExpenditureTypeID'
  sign: 1 | -1
  right: number
}

const income: OtherFund = {
  Kind: 'SRD',
  table: 'otherincome', ID: 'IncomeID',
  types: 'incometype', typeID: 'IncomeTypeID',
  sign: 1, right: Right.otherIncome,
}

const expense: OtherFund = {
  Kind: 'ZCD',
  table: 'otherexpenditure', ID: 'ExpenditureID',
  types: 'expendituretype', typeID: 'ExpenditureTypeID',
  sign: -1, right: Right.otherExpense,
}

const createFundTableSql = ({ table, typeID }: OtherFund) => `
  create table if not exists ${table} (
    StoreID integer not null,
    OrderID integer not null,
    GroupID integer not null default 0,
    ${typeID} integer not null,
    Icon text not null,
    Counterparty integer not null,
    CounterpartyID integer not null,
    CounterpartyName text not null,
    SettleAccountID integer not null,
    BillPic text not null,
    Pay real not null,
    OrderDate text not null,
    Desc text not null,
    OperatorID integer not null,
    Created text not null,
    primary key (StoreID, OrderID)
  ) without rowid;`

export const otherFundTables = createFundTableSql(income) + createFundTableSql(expense)

const sentFund = z.object({
  OrderID: int, Version: int, IncomeTypeID: int, ExpenditureTypeID: int, Icon: text,
  Counterparty: int, CounterpartyID: int, SettleAccountID: int,
  BillPic: pictures, Pay: money, OrderDate: dateTime, Desc: text, OperatorID: int, RequestID: text,
})

const resolveCounterparty = (
  call: Call,
  kind: number,
  ID: number,
): { Counterparty: CounterpartyKind, CounterpartyID: number, CounterpartyName: string } => {
  if (kind === 1) return { Counterparty: 1, CounterpartyID: ID, CounterpartyName: requireCustomerOrWalkIn(call, ID).CustomerName }
  if (kind === 2) return { Counterparty: 2, CounterpartyID: ID, CounterpartyName: requireSupplierOrWalkIn(call, ID).SupplierName }
  return { Counterparty: 0, CounterpartyID: 0, CounterpartyName: '' }
}

const requireFund = (call: Call, { Kind, table, ID }: OtherFund, OrderID: number, Version = 0) => {
  const order = call.db.get<OtherIncome | OtherExpenditure>(
    `select *, OrderID as ${ID}, ${versionSql(table, Kind)} from ${table} where StoreID = ? and OrderID = ?`,
    call.StoreID, OrderID,
  ) ?? refuse('单据不存在或已被删除')
  checkMayView(call, Right.seeAllFunds, order)
  checkVersionIsCurrent(call, order, Version)
  return order
}

const saveFund = (
  call: Call,
  { Kind, table, types, typeID, sign }: OtherFund,
  OrderID: number,
  { RequestID, Version: _, IncomeTypeID, ExpenditureTypeID, ...order }: z.infer<typeof sentFund>,
  defaultOperatorID = call.UserID,
) => {
  const { db, StoreID } = call
  if (order.Pay <= 0) refuse('请输入正确的金额')
  const TypeID = { IncomeTypeID, ExpenditureTypeID }[typeID]
  if (TypeID && !db.get(`select 1 from ${types} where StoreID = ? and ${typeID} = ?`, StoreID, TypeID)) refuse('该项目不存在或已被删除')
  const party = resolveCounterparty(call, order.Counterparty, order.CounterpartyID)
  const row = {
    ...order, ...party,
    [typeID]: TypeID,
    SettleAccountID: requireSettleAccountID(call, order.SettleAccountID, order.Pay),
    OrderDate: documentDate(order.OrderDate, call.now),
    OperatorID: resolveOperatorID(call, order.OperatorID, defaultOperatorID),
  }
  checkPicturesExist(call, table, row)
  if (!db.update(table, row, { StoreID, OrderID })) db.insert(table, { ...row, StoreID, OrderID, Created: stamp(call.now) })
  const { OrderDate, OperatorID, SettleAccountID } = row
  book(call, { Kind, OrderID, OrderDate, OperatorID, RequestID, TypeID, ...party }, [accountMovement(SettleAccountID, sign * order.Pay)])
}

const createFundRoutes = (fund: OtherFund) => {
  const { Kind, table, right } = fund
  return [
    get(`/${table}id`, call => done(findNextNumber(call, Kind)), everyone),
    get(`/${table}getbyorderid/:order`, call => done(requireFund(call, fund, Number(call.params.order))), { right: [Right.seeFunds, right] }),

    post(`/${table}`, sentFund, (call, order) => {
      const OrderID = assignNumber(call, Kind, order.RequestID, mayCorrect(call, Right.editFunds))
      saveFund(call, fund, OrderID, order)
      return created(OrderID)
    }, { right }),

    put(`/${table}`, sentFund, (call, order) => {
      saveFund(call, fund, order.OrderID, order, requireFund(call, fund, order.OrderID, order.Version).OperatorID)
      return saved()
    }, { right: Right.editFunds }),

    del(`/${table}/:order`, call => {
      const { OrderID } = requireFund(call, fund, Number(call.params.order))
      call.db.run(`delete from ${table} where StoreID = ? and OrderID = ?`, call.StoreID, OrderID)
      unbook(call, Kind, OrderID)
      return done()
    }, { right: Right.deleteFunds }),
  ]
}

export const otherFundRoutes = [...createFundRoutes(income), ...createFundRoutes(expense)]
