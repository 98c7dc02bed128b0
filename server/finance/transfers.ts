import { z } from 'zod'
import type { AccountTransfer } from '#model/finance.ts'
import { overdrawn, book } from '#server/ledger/ledger.ts'
import { account } from '#server/ledger/movements.ts'
import { accountNamed, settleAccountOf } from '#server/ledger/named.ts'
import { takeNumber } from '#server/ledger/numbers.ts'
import { created, refuse } from '#server/requests/answers.ts'
import { mayCorrect } from '#server/requests/entries.ts'
import { datedNow, int, moment, money, paging, text } from '#server/requests/fields.ts'
import { post } from '#server/requests/http.ts'
import { pageOf, totals, within, type Condition } from '#server/requests/paged.ts'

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

const sent = z.object({ OrderDatetime: moment, Desc: text, Amount: money, FromAccountID: int, TargetAccountID: int, RequestID: text })

export const transferRoutes = [
  post('/accounttransfer', sent, (call, { RequestID, OrderDatetime, ...transfer }) => {
    const { db, StoreID, UserID: OperatorID, now } = call
    const { Amount, FromAccountID, TargetAccountID } = transfer
    if (Amount <= 0) refuse('请输入正确的金额')
    if (FromAccountID === TargetAccountID) refuse('转出账户和转入账户不能相同')
    for (const ID of [FromAccountID, TargetAccountID]) settleAccountOf(call, ID, Amount)

    const AccountTransferID = takeNumber(call, 'ZZ', RequestID, mayCorrect(call))
    const OrderDate = datedNow(OrderDatetime, now)
    const changes = book(call, { Kind: 'ZZ', OrderID: AccountTransferID, OrderDate, OperatorID, RequestID },
      [account(FromAccountID, -Amount), account(TargetAccountID, Amount)])
    if (overdrawn(changes, 'account', FromAccountID)) refuse('转出账户余额不足')
    db.run('delete from accounttransfer where StoreID = ? and AccountTransferID = ?', StoreID, AccountTransferID)
    db.insert('accounttransfer', { ...transfer, StoreID, AccountTransferID, OrderDate, OperatorID })
    return created(AccountTransferID)
  }, { only: 'master' }),

  post('/accounttransfers', z.object({ ...paging, SettleAccountID: int, Start: moment, End: moment }), (call, asked) => {
    const source = {
      from: 'accounttransfer',
      where: [
        ['StoreID = ? and ? in (FromAccountID, TargetAccountID)', call.StoreID, asked.SettleAccountID],
        within(asked.Start, asked.End),
      ] satisfies Condition[],
    }
    const page = pageOf<AccountTransfer>(call, {
      ...source,
      columns: `*, replace(substr(OrderDate, 1, 10), '-', '') as OrderDatetime, instant(OrderDate) as Created,
        ${accountNamed('FromAccountID')} as FromAccount, ${accountNamed('TargetAccountID')} as TargetAccount`,
      order: 'OrderDate desc, AccountTransferID desc',
    }, asked)
    return { ...page, Sum: totals<{ Sum: number }>(call, { ...source, columns: 'round(total(Amount), 2) as Sum' })?.Sum }
  }, { only: 'master' }),
]
