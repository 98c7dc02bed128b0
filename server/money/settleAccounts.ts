/*
 * Defines a store's money accounts, gives a store its four usual ones, and lists them with their
 * balances. A balance isn't kept in `settleaccount`: the list joins it from the ledger's `balance`
 * table.
 */
import type { AccountType, SettleAccount } from '#model/finance.ts'
import type { Db } from '#server/db.ts'
import type { Domain } from '#server/domain.ts'
import { done, get } from '#server/http.ts'

const tables = `
  create table if not exists settleaccount (
    SettleAccountID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    SettleAccountName text not null,
    AccountTypeID integer not null,
    AccountName text not null default '',
    Account text not null default '',
    QRCode text not null default '',
    UseQRCode integer not null default 0,
    IsDefault integer not null default 0,
    unique (StoreID, SettleAccountName)
  );`

const usual: [SettleAccountName: string, AccountTypeID: AccountType][] = [['现金', 1], ['微信', 4], ['支付宝', 5], ['银行卡', 2]]

const seed = (db: Db, StoreID: number) => {
  for (const [SettleAccountName, AccountTypeID] of usual) {
    // Only the account of type 1 becomes the default, which the list puts first.
    db.insert('settleaccount', { StoreID, SettleAccountName, AccountTypeID, IsDefault: AccountTypeID === 1 })
  }
}

/**
 * The left join keeps accounts without a balance, which count as 0. Units are ten-thousandths, so
 * 123400 gives 12.34; the divisor `10000.0` prevents integer division, which would give 12.
 */
const select = `
  select settleaccount.*, coalesce(balance.Units, 0) / 10000.0 as Balance
  from settleaccount
  left join balance on balance.StoreID = settleaccount.StoreID and balance.Account = 'account' and ItemID = SettleAccountID and PlaceID = 0
  where settleaccount.StoreID = ?`

export const settleAccounts: Domain = {
  tables,
  seed,
  routes: [
    get('/settleaccounts', ({ db, StoreID }) => done(db.all<SettleAccount>(`${select} order by IsDefault desc, SettleAccountID`, StoreID))),
  ],
}
