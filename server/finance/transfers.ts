import { z } from 'zod'
import type { AccountTransfer } from '#model/finance.ts'
import { findOverdraft, book } from '#server/ledger/ledger.ts'
import { accountMovement } from '#server/ledger/movements.ts'
import { accountNameSql, requireSettleAccountID } from '#server/ledger/documentReferences.ts'
import { assignNumber } from '#server/ledger/documentNumbers.ts'
import { created, refuse } from '#server/requests/replies.ts'
import { mayCorrect } from '#server/requests/submission.ts'
import { dayWithCurrentTime, int, dateTime, money, paging, text } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'
import { pageReply, selectTotals, betweenDates, type Condition } from '#server/requests/listQuery.ts'

export const transferTables = `
  create table if not exists accounttransfer (
    StoreID integer not null,
    AccountTransferID integer not null,
    GroupID integer not null default 0,
    OrderDate text not null,
    Desc text not null,
    Amount real not null,
    FromAccountID integer not null,
    TargetAccountID integer not null,
    OperatorID integer not null,
    primary key (StoreID, AccountTransferID)
  ) without rowid;`

const sentTransfer = z.object({
  OrderDatetime: dateTime, Desc: text, Amount: money, FromAccountID: int, TargetAccountID: int, RequestID: text,
})

export const transferRoutes = [
  post('/accounttransfer', sentTransfer, (call, { RequestID, OrderDatetime, ...transfer }) => {
    const { db, StoreID, UserID: OperatorID, now } = call
    const { Amount, FromAccountID, TargetAccountID } = transfer
    if (Amount <= 0) refuse('请输入正确的金额')
    if (FromAccountID === TargetAccountID) refuse('转出账户和转入账户不能相同')
    for (const ID of [FromAccountID, TargetAccountID]) requireSettleAccountID(call, ID, Amount)

    const AccountTransferID = assignNumber(call, 'ZZ', RequestID, mayCorrect(call))
    const OrderDate = dayWithCurrentTime(OrderDatetime, now)
    const changes = book(call, { Kind: 'ZZ', OrderID: AccountTransferID, OrderDate, OperatorID, RequestID },
      [accountMovement(FromAccountID, -Amount), accountMovement(TargetAccountID, Amount)])
    if (findOverdraft(changes, 'account', FromAccountID)) refuse('转出账户余额不足')
    db.run('delete from accounttransfer where StoreID = ? and AccountTransferID = ?', StoreID, AccountTransferID)
    db.insert('accounttransfer', { ...transfer, StoreID, AccountTransferID, OrderDate, OperatorID })
    return created(AccountTransferID)
  }, { only: 'master' }),

  post('/accounttransfers', z.object({ ...paging, SettleAccountID: int, Start: dateTime, End: dateTime }), (call, asked) => {
    const source = {
      from: 'accounttransfer',
      where: [
        ['StoreID = ? and ? in (FromAccountID, TargetAccountID)', call.StoreID, asked.SettleAccountID],
        betweenDates(asked.Start, asked.End),
      ] satisfies Condition[],
    }
    const page = pageReply<AccountTransfer>(call, {
      ...source,
      columns: `*, replace(substr(OrderDate, 1, 10), '-', '') as OrderDatetime, instant(OrderDate) as Created,
        ${accountNameSql('FromAccountID')} as FromAccount, ${accountNameSql('TargetAccountID')} as TargetAccount`,
      order: 'OrderDate desc, AccountTransferID desc',
    }, asked)
    return { ...page, Sum: selectTotals<{ Sum: number }>(call, { ...source, columns: 'round(total(Amount), 2) as Sum' })?.Sum }
  }, { only: 'master' }),
]
