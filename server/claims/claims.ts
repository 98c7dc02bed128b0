import { z } from 'zod'
import type { ExpensesClerk, ExpensesInvoice } from '#model/claim.ts'
import { foldForSearch } from '#model/textNormalization.ts'
import type { DaySum } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { cents } from '#model/rounding.ts'
import { requireClaimItem } from '#server/claims/items.ts'
import { rememberRemark } from '#server/claims/remarks.ts'
import { sumOf } from '#server/data/amounts.ts'
import { containsSql } from '#server/data/search.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { accountMovement } from '#server/ledger/movements.ts'
import { requireSettleAccountID } from '#server/ledger/documentReferences.ts'
import { assignNumber, versionSql } from '#server/ledger/documentNumbers.ts'
import { everyone, forbid, may } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { checkVersionIsCurrent } from '#server/requests/edits.ts'
import { ids, int, money, paging, pictures, unixSeconds, documentNumberFilter, stamp, text } from '#server/requests/fields.ts'
import { del, post, put, type Call } from '#server/requests/http.ts'
import { selectAll, pageReply, betweenDates, type ListQuery } from '#server/requests/listQuery.ts'
import { accountNameColumnSql } from '#server/trade/orderLists.ts'
import { checkPicturesExist } from '#server/uploads/unusedPictures.ts'

/** `OrderDate` is the invoice's day, `Paid` the moment at which the money left the account. */
export const claimTables = `
  create table if not exists expensesinvoice (
    StoreID integer not null,
    OrderID integer not null,
    ExpensesInvoiceTypeID integer not null,
    Price real not null,
    OrderDate text not null,
    UserID integer not null,
    UserName text not null,
    ClerkID integer not null,
    ClerkUserName text not null,
    Status integer not null,
    Paid text not null,
    PayeeAccount text not null,
    SettleAccountID integer not null,
    Files text not null,
    Desc text not null,
    Created integer not null,
    LastOperationTime integer not null,
    primary key (StoreID, OrderID)
  ) without rowid;
  create index if not exists expensesinvoiceDate on expensesinvoice (StoreID, OrderDate);`

const reimbursedStatus = 1

/** The app sends Unix seconds here. Years with more than four digits are refused. */
const unixTime = int.transform(seconds => seconds < 0 || seconds >= 253_402_300_800 ? refuse('这个日期不存在，请重新选择') : seconds)

/**
 * The app sends a day as its midnight in UTC, whatever the phone's time zone. For any other time, the day in the store's
 * time zone counts. 0 = no day.
 */
const toClaimDay = (time: number) => {
  if (!time) return ''
  const date = new Date(time * 1000)
  return (time % 86400 ? stamp(date) : date.toISOString()).slice(0, 10)
}

/** The app sends the last day as 16:00 in UTC, when the next day has already begun in China. So the day in UTC counts. */
const toSearchDay = (time: number) => time ? new Date(time * 1000).toISOString().slice(0, 10) : ''

interface StoredClaim extends Pick<ExpensesInvoice, 'UserID' | 'UserName' | 'ClerkID' | 'ClerkUserName' | 'Status' | 'Desc' | 'Version'> {
  Paid: string
}

const findClaim = ({ db, StoreID }: Call, OrderID: number) => db.get<StoredClaim>(
  `select *, ${versionSql('expensesinvoice', 'BX')} from expensesinvoice where StoreID = ? and OrderID = ?`,
  StoreID, OrderID,
)

const refuseMissingClaim = () => refuse('单据不存在或已被删除')

const requireEmployeeName = ({ db, StoreID }: Call, UserID: number): string => db.get<ExpensesClerk>(
  'select UserID as ID, UserName from storeuser join user using (UserID) where StoreID = ? and UserID = ?',
  StoreID, UserID,
)?.UserName ?? refuse('所选员工已不在本店，请重新选择')

const sentClaim = z.object({
  ID: int, Version: int, ExpensesInvoiceTypeID: int, ClerkID: int, ExpensesTime: unixTime.transform(toClaimDay),
  Files: pictures, Desc: text, Status: int, Price: money, PayeeAccount: text, PayeeAccountTypeID: int, RequestID: text,
})

/** The money leaves the account when a claim is marked as reimbursed. A new claim that is already marked was paid on its own day. */
const paymentTimeOf = ({ now }: Call, OrderDate: string, before?: StoredClaim) => {
  if (before?.Status === reimbursedStatus) return before.Paid
  return before ? stamp(now) : OrderDate + stamp(now).slice(10)
}

/** Employees can change and delete their own claims until these are reimbursed. Everything else needs a right. */
const isOwnUnpaidClaim = ({ UserID }: Call, claim: StoredClaim) => claim.UserID === UserID && claim.Status !== reimbursedStatus

const saveClaim = (call: Call, OrderID: number, claim: z.infer<typeof sentClaim>, before = findClaim(call, OrderID)) => {
  const { db, StoreID, now } = call
  const { ExpensesInvoiceTypeID, ClerkID, Files, Price, PayeeAccount, PayeeAccountTypeID, RequestID } = claim
  if (Price <= 0) refuse('请输入正确的金额')
  requireClaimItem(call, ExpensesInvoiceTypeID)
  const Status = claim.Status === reimbursedStatus ? reimbursedStatus : 2
  const isOwnUnpaid = Status !== reimbursedStatus && (!before || isOwnUnpaidClaim(call, before))
  if (!isOwnUnpaid && !may(call, Right.otherExpense)) forbid()
  const OrderDate = claim.ExpensesTime || stamp(now).slice(0, 10)
  const Paid = Status === reimbursedStatus ? paymentTimeOf(call, OrderDate, before) : ''
  const SettleAccountID = requireSettleAccountID(call, PayeeAccountTypeID, Status === reimbursedStatus ? Price : 0)
  const Desc = claim.Desc.trim()
  const { UserID, UserName } = before ?? { UserID: call.UserID, UserName: requireEmployeeName(call, call.UserID) }
  const row = {
    ExpensesInvoiceTypeID, Price, OrderDate, Status, Paid, PayeeAccount, SettleAccountID,
    Files, Desc, LastOperationTime: unixSeconds(now), ClerkID,
    // A claim keeps its employee, even after they have left the store.
    ClerkUserName: ClerkID === before?.ClerkID ? before.ClerkUserName : requireEmployeeName(call, ClerkID),
  }
  checkPicturesExist(call, 'expensesinvoice', row)
  if (!db.update('expensesinvoice', row, { StoreID, OrderID })) {
    db.insert('expensesinvoice', { ...row, StoreID, OrderID, UserID, UserName, Created: unixSeconds(now) })
  }
  if (Desc !== before?.Desc) rememberRemark(call, Desc)
  book(call, {
    Kind: 'BX', OrderID, OrderDate: Paid || `${OrderDate}T00:00:00`, OperatorID: UserID, RequestID,
  }, Paid ? [accountMovement(SettleAccountID, -Price)] : [])
}

/** `Start` and `End` are moments within the first and the last day of the chosen range. */
const query = z.object({
  ...paging, ID: int, Status: int, ExpensesInvoiceSearchType: ids, InvoiceNo: documentNumberFilter, ClerkID: int, ClerkUserName: text,
  Start: unixTime.transform(toSearchDay), End: unixTime.transform(toSearchDay), PayeeAccountTypeID: int, Desc: text,
})

const columns = `
  OrderID as ID, cast(OrderID as text) as InvoiceNo, UserID, UserName, expensesinvoice.StoreID, ShopName as StoreName,
  ExpensesInvoiceTypeID, Name as ExpensesInvoiceTypeName, item.StoreID as ExpenditureTypeID, Price, unixepoch(OrderDate) as ExpensesTime,
  expensesinvoice.Created, LastOperationTime, ClerkID, ClerkUserName, expensesinvoice.Status, PayeeAccount,
  SettleAccountID as PayeeAccountTypeID, ${accountNameColumnSql('expensesinvoice')}, Files, Desc,
  ${versionSql('expensesinvoice', 'BX')}`

export const claimRoutes = [
  post('/expenses/invoice', sentClaim, (call, claim) => {
    // `true` lets a form that is sent again change the claim of its first try. Whether the caller may do this is checked in `saveClaim`.
    const OrderID = assignNumber(call, 'BX', claim.RequestID, true)
    saveClaim(call, OrderID, claim)
    return created(OrderID)
  }, everyone),

  put('/expenses/invoice', sentClaim, (call, claim) => {
    const before = findClaim(call, claim.ID) ?? refuseMissingClaim()
    checkVersionIsCurrent(call, before, claim.Version)
    saveClaim(call, claim.ID, claim, before)
    return saved()
  }, everyone),

  del('/expenses/invoice/:claim', call => {
    const OrderID = Number(call.params.claim)
    if (!isOwnUnpaidClaim(call, findClaim(call, OrderID) ?? refuseMissingClaim()) && !may(call, Right.deleteFunds)) forbid()
    call.db.run('delete from expensesinvoice where StoreID = ? and OrderID = ?', call.StoreID, OrderID)
    unbook(call, 'BX', OrderID)
    return done()
  }, everyone),

  post('/expenses/invoice/pagelist', query, (call, asked) => {
    const source = {
      columns,
      from: `expensesinvoice join expensesinvoicetype as item on item.ID = ExpensesInvoiceTypeID
        join store on store.StoreID = expensesinvoice.StoreID`,
      where: [
        ['expensesinvoice.StoreID = ?', call.StoreID],
        betweenDates(asked.Start, asked.End),
        asked.ID !== 0 && ['OrderID = ?', asked.ID],
        asked.InvoiceNo !== 0 && ['OrderID = ?', asked.InvoiceNo],
        asked.Status !== 0 && ['expensesinvoice.Status = ?', asked.Status],
        asked.ExpensesInvoiceSearchType.length > 0 && [
          'ExpensesInvoiceTypeID in (select value from json_each(?))',
          JSON.stringify(asked.ExpensesInvoiceSearchType),
        ],
        asked.ClerkID !== 0 && ['ClerkID = ?', asked.ClerkID],
        asked.ClerkID === 0 && [containsSql('ClerkUserName'), foldForSearch(asked.ClerkUserName)],
        asked.PayeeAccountTypeID !== 0 && ['SettleAccountID = ?', asked.PayeeAccountTypeID],
        [containsSql('Desc'), foldForSearch(asked.Desc)],
      ],
    } satisfies ListQuery
    const Days = selectAll<DaySum>(call, {
      ...source,
      columns: `substr(OrderDate, 1, 5) || cast(substr(OrderDate, 6, 2) as integer) as Day,
        count(*) as Count, round(total(Price), 2) as Sum`,
      group: '1',
      order: '1',
    })
    return { ...pageReply<ExpensesInvoice>(call, source, asked), Sum: cents(sumOf(Days, ({ Sum }) => Sum)), Days }
  }, everyone),

  /** The caller comes first, since most people enter their own expenses. */
  post('/expenses/clerk/pagelist', z.object({ ...paging, ClerkUserName: text, IsJob: int }), (call, asked) => pageReply<ExpensesClerk>(call, {
    columns: 'UserID as ID, UserName',
    from: 'storeuser join user using (UserID)',
    where: [
      ['StoreID = ?', call.StoreID],
      asked.IsJob >= 0 && ['IsValid = ?', asked.IsJob],
      [containsSql('UserName'), foldForSearch(asked.ClerkUserName)],
    ],
    order: `UserID = ${call.UserID} desc, IsValid desc, StoreUserID`,
  }, asked), everyone),
]
