import { z } from 'zod'
import type { SettleAccount } from '#model/finance.ts'
import { cashAccountName } from '#model/defaultNames.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { addToBalance, setCurrentBalance, undoEarlierTryBalancesAndFindID } from '#server/ledger/typedBalances.ts'
import { findTablesReferencing, hasDocumentMovements } from '#server/ledger/usage.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { typedBalanceChange, mergeEdit, oldValues } from '#server/requests/edits.ts'
import { checkNameIsUnique, upsertRecord } from '#server/requests/submission.ts'
import { balance, flag, int, pictures, text } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { checkPicturesExist } from '#server/uploads/unusedPictures.ts'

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

const selectAccountsSql = `
  select settleaccount.*, coalesce(balance.Units, 0) / 10000.0 as Balance
  from settleaccount
  left join balance on balance.StoreID = settleaccount.StoreID and balance.Account = 'account' and ItemID = SettleAccountID and PlaceID = 0
  where settleaccount.StoreID = ?`

type StoredAccount = SettleAccount & { Balance: number }

/** All employees can choose an account, but only people with the right `seeFunds` see its balance. */
const withoutHiddenBalance = (call: Call) => ({ Balance, ...account }: SettleAccount): SettleAccount =>
  may(call, Right.seeFunds) ? { ...account, Balance } : account

const requireAccount = ({ db, StoreID }: Call, SettleAccountID: number) =>
  db.get<StoredAccount>(`${selectAccountsSql} and SettleAccountID = ?`, StoreID, SettleAccountID) ?? refuse('该记录不存在或已被删除')

const record = z.object({
  SettleAccountID: int, SettleAccountName: text, AccountTypeID: int.pipe(z.number().min(1).max(6)), AccountName: text,
  // The app sends 0 if there is no account number.
  Account: text.transform(number => number === '0' ? '' : number),
  Balance: balance.transform(cents), QRCode: pictures, UseQRCode: flag, IsDefault: flag,
})

/** Saves an account. A store always has exactly one default: a new one replaces the one before, and the only one can't be switched off. */
const saveAccount = (call: Call, SettleAccountID: number, { Balance: _, ...fields }: z.infer<typeof record>) => {
  const { db, StoreID } = call
  const SettleAccountName = fields.SettleAccountName.trim() || refuse('名称不能为空')
  checkNameIsUnique(call, 'settleaccount', 'SettleAccountName', SettleAccountName, SettleAccountID, () => refuse('账户名称已重复', 202))
  const otherDefault = db.get(
    'select 1 from settleaccount where StoreID = ? and IsDefault = 1 and SettleAccountID <> ?',
    StoreID, SettleAccountID,
  )
  const IsDefault = fields.IsDefault || !otherDefault
  checkPicturesExist(call, 'settleaccount', fields)
  if (IsDefault) db.run('update settleaccount set IsDefault = 0 where StoreID = ?', StoreID)
  return upsertRecord(call, 'settleaccount', { SettleAccountID }, {
    ...fields, SettleAccountID: SettleAccountID || undefined, SettleAccountName, IsDefault,
  })
}

export const settleAccounts: Domain = {
  tables,
  routes: [
    get('/settleaccounts', call =>
      done(call.db.all<SettleAccount>(`${selectAccountsSql} order by IsDefault desc, SettleAccountID`, call.StoreID).map(withoutHiddenBalance(call))), everyone),

    get('/settleaccount/:account', call => done(withoutHiddenBalance(call)(requireAccount(call, Number(call.params.account)))), everyone),

    post('/settleaccount', record, (call, body) => {
      const SettleAccountID = saveAccount(call, undoEarlierTryBalancesAndFindID(call, 'settleaccount'), body)
      addToBalance(call, 'account', SettleAccountID, body.Balance)
      return created(SettleAccountID)
    }, { only: 'master' }),

    put('/settleaccount', record.extend({ Before: oldValues }), (call, { Before, ...sent }) => {
      const account = requireAccount(call, sent.SettleAccountID)
      saveAccount(call, account.SettleAccountID, mergeEdit(sent, account, Before))
      addToBalance(call, 'account', account.SettleAccountID, typedBalanceChange(sent.Balance, Before?.Balance))
      return saved()
    }, { only: 'master' }),

    del('/settleaccount/:account', call => {
      const { SettleAccountID, SettleAccountName, IsDefault } = requireAccount(call, Number(call.params.account))
      if (SettleAccountName === cashAccountName) refuse('现金账户不能删除', 205)
      if (IsDefault) refuse('默认账户不能删除，请先把另一个账户设为默认', 205)
      if (
        hasDocumentMovements(call, ['account'], SettleAccountID)
        || findTablesReferencing(call, 'SettleAccountID', SettleAccountID, ['settleaccount', 'purchaseexpressfee']).length
      ) {
        refuse('当前账户已有业务，不能删除', 205)
      }
      setCurrentBalance(call, 'account', SettleAccountID, 0, 0)
      call.db.run('delete from settleaccount where SettleAccountID = ?', SettleAccountID)
      return done()
    }, { only: 'master' }),
  ],
}
