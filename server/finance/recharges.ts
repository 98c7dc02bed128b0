import { z } from 'zod'
import { isWalkIn } from '#model/customer.ts'
import type { MemberLog } from '#model/member.ts'
import { Right } from '#model/rights.ts'
import { book, findOverdraft } from '#server/ledger/ledger.ts'
import { accountMovement, cardMovement, pointsMovement, type Movement } from '#server/ledger/movements.ts'
import { accountNameSql, requireSettleAccountID } from '#server/ledger/documentReferences.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { requireVisibleCustomer } from '#server/parties/customers.ts'
import { forbid, may, operatorIDFilter } from '#server/requests/access.ts'
import { refuse, saved } from '#server/requests/replies.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { flag, int, dateTime, money, num, paging, stamp, text } from '#server/requests/fields.ts'
import { post, put, type Call } from '#server/requests/http.ts'
import { pageReply, betweenDates, type Condition } from '#server/requests/listQuery.ts'
import { sendChangeAlerts } from '#server/sms/changeAlerts.ts'

/** Recharges of members' cards. `Pay` is negative for a refund. */
export const rechargeTables = `
  create table if not exists memberrecharge (
    StoreID integer not null,
    OrderID integer not null,
    CustomerID integer not null,
    CustomerName text not null,
    PayType integer not null,
    Pay real not null,
    GrantMoney real not null,
    GrantPoints real not null,
    OrderDate text not null,
    OperatorID integer not null,
    primary key (StoreID, OrderID)
  ) without rowid;
  create index if not exists memberrechargeDate on memberrecharge (StoreID, OrderDate);`

const sentRecharge = z.object({
  CustomerID: int, PayType: int, Pay: money, GrantMoney: money, GrantPoints: num, MayOverdraw: flag.optional(), RequestID: text,
})

/** What the store grants on top of a recharge goes to the card and the points, but to no payment account. */
const rechargeMovements = (
  { CustomerID, PayType, Pay, GrantMoney, GrantPoints }: Omit<z.infer<typeof sentRecharge>, 'RequestID' | 'MayOverdraw'>,
): Movement[] => [accountMovement(PayType, Pay), cardMovement(CustomerID, Pay + GrantMoney), pointsMovement(CustomerID, GrantPoints)]

const rechargeCard = (call: Call, { RequestID, MayOverdraw, ...order }: z.infer<typeof sentRecharge>) => {
  const { db, StoreID, UserID: OperatorID } = call
  if (isWalkIn(order.CustomerID)) refuse('请选择客户')
  const { Pay, GrantMoney, GrantPoints } = order
  if (!Pay) refuse('请输入正确的金额')
  if (Pay < 0 && !may(call, Right.otherExpense)) forbid()
  // A refund takes points off, so `GrantPoints` must have the sign of `Pay`.
  if (GrantMoney < 0 || GrantPoints * Pay < 0) refuse('提交的内容有误，请检查后重试')
  const { CustomerID, Name: CustomerName, MemberLevel } = requireVisibleCustomer(call, order.CustomerID)
  // A former member can still get a refund, but not recharge the card.
  if (!MemberLevel && Pay > 0) refuse('该客户不是会员，无法充值')
  const row = {
    ...order, CustomerName, PayType: requireSettleAccountID(call, order.PayType, order.Pay), OrderDate: stamp(call.now), OperatorID,
  }
  const OrderID = assignNumber(call, 'CZD', RequestID, mayCorrect(call))
  if (!db.update('memberrecharge', row, { StoreID, OrderID })) db.insert('memberrecharge', { ...row, StoreID, OrderID })
  const changes = book(call, {
    Kind: 'CZD', OrderID, OrderDate: row.OrderDate, OperatorID, RequestID,
    Counterparty: 1, CounterpartyID: CustomerID, CounterpartyName: CustomerName,
  }, rechargeMovements(row))
  // A colleague may have refunded the balance since the caller's page was loaded. `MayOverdraw` says whether the caller has
  // agreed to refund more than the card holds. Older releases of the app also ask, but don't send the answer, so their
  // refunds are accepted.
  if (MayOverdraw === 0 && findOverdraft(changes, 'card')) refuse('会员卡余额刚有变动，请核对后再退款', -409)
  sendChangeAlerts(call, changes)
}

/** SQL sources for two lists: `all` has only recharges, `sales` what members bought. */
const logs = {
  all: {
    from: 'memberrecharge',
    columns: `OrderID as LogID, 'recharge' as LogType, Pay, GrantPoints, GrantMoney, PayType,
      ${accountNameSql('PayType')} as SettleAccountName`,
  },
  sales: {
    from: 'salesorder',
    columns: `OrderID as LogID, 'sales' as LogType, round(Pay + CardPay, 2) as Pay, Point - PointPay as GrantPoints,
      SettleAccountID as PayType`,
  },
}

const logQuery = z.object({ ...paging, ID: int, Name: text, Start: dateTime, End: dateTime })

/**
 * One page of members' recharges or purchases. `asked.ID` is the member, 0 = all; with a `salespersonID`, only those whom
 * this employee looks after.
 */
export const createMemberTransactionReply = (call: Call, asked: z.infer<typeof logQuery>, salespersonID = 0) => {
  const { from, columns } = asked.Name === 'sales' ? logs.sales : logs.all
  const where: (Condition | false)[] = [
    ['StoreID = ? and CustomerID > 2', call.StoreID],
    asked.ID !== 0 && ['CustomerID = ?', asked.ID],
    salespersonID !== 0 && ['CustomerID in (select CustomerID from customer where OperatorID = ?)', salespersonID],
    betweenDates(asked.Start, asked.End),
  ]
  return pageReply<MemberLog>(call, {
    from, where,
    columns: `${columns}, CustomerName, OperatorID, instant(OrderDate) as Created`,
  }, asked)
}

export const rechargeRoutes = [
  put('/customer/member/recharge', sentRecharge, (call, order) => {
    rechargeCard(call, order)
    return saved()
  }, { right: Right.seeCustomers }),

  post('/customer/member/logs', logQuery, (call, asked) => {
    if (asked.ID) requireVisibleCustomer(call, asked.ID)
    return createMemberTransactionReply(call, asked, asked.ID ? 0 : operatorIDFilter(call, Right.seeAllCustomers))
  }, { right: Right.seeCustomers }),
]
