import { z } from 'zod'
import type { DocumentTypeCode } from '#model/document.ts'
import type { FundOrderPage, IncomeExpenseOrder, SettleAccountOrder } from '#model/finance.ts'
import { folded } from '#model/folding.ts'
import { fundTitles, type FundTitle } from '#model/fundTitles.ts'
import { Right } from '#model/rights.ts'
import { holds, isAmong } from '#server/data/search.ts'
import { accountNamed } from '#server/ledger/named.ts'
import { operatorSeen } from '#server/requests/access.ts'
import { done } from '#server/requests/answers.ts'
import { int, moment, paging, sought, storedNames, text } from '#server/requests/fields.ts'
import { post, type Call } from '#server/requests/http.ts'
import { pageByDay, pageOf, totals, within, type Condition } from '#server/requests/paged.ts'

/** Money that a document put into an account or took out of it, with the item of other incomes and expenses. */
export const moneyMoved = `movement join posting using (StoreID, Kind, OrderID)
  left join incometype on posting.Kind = 'SRD' and IncomeTypeID = TypeID
  left join expendituretype on posting.Kind = 'ZCD' and ExpenditureTypeID = TypeID`

const itemName = `coalesce(IncomeTypeName, ExpenditureTypeName, case Kind when 'SRD' then '其他收入' when 'ZCD' then '其他支出' end)`
const titleColumns = `Kind, ${itemName} as item, coalesce(incometype.Icon, expendituretype.Icon) as itemIcon`

/** Opening balances and transfers between accounts are no business. */
const business = (StoreID: number): Condition => [`movement.StoreID = ? and Account = 'account' and Kind not in ('QC', 'ZZ')`, StoreID]

/** The latest money first. */
export const latestFirst = 'movement.OrderDate desc, Kind, OrderID desc'

/** What a list of funds says of each document; `Pay` is how it shows the money. */
export const fundColumns = (Pay: string) => `
  ${titleColumns}, movement.OrderDate, OrderID, Counterparty, CounterpartyID, CounterpartyName, ItemID as SettleAccountID, ${Pay} as Pay,
  ${accountNamed('ItemID')} as SettleAccountName`

interface Titled {
  Kind: DocumentTypeCode
  item: string | null
  itemIcon: string | null
}

const title = ({ Kind, item, itemIcon }: Titled, money: number): FundTitle => {
  const { name, back, ...rest } = fundTitles[Kind] ?? { name: item ?? '', Icon: itemIcon ?? '1' }
  return { ...rest, name: money < 0 && back || name }
}

/** The kinds of document whose title holds a text, or is one of some. */
const kindsTitled = (text: string, stored: readonly string[]) => JSON.stringify(
  Object.entries(fundTitles)
    .filter(([, { name, back = name }]) => [name, back].some(title => title.includes(text) || stored.includes(title)))
    .map(([Kind]) => Kind),
)

/** A member's recharge opens without being read again: its row brings along what the page shows. */
const rechargeOf = ({ db, StoreID }: Call, OrderID: number) =>
  db.get<{ name: string, Counterparty: number, GrantMoney: number, GrantPoints: number }>(`
    select CustomerName as name, PayType as Counterparty, GrantMoney, GrantPoints
    from memberrecharge where StoreID = ? and OrderID = ?`, StoreID, OrderID)

export type StoredFund = Titled & Omit<IncomeExpenseOrder, 'OrderType' | 'OrderTypeName' | 'Name' | 'Icon' | 'IsReturn'>

/** A row of `fundColumns` as phones know it: wherever it stands, it opens alike. */
export const asFund = (call: Call, { Kind, item, itemIcon, ...row }: StoredFund): IncomeExpenseOrder => {
  const { name, Icon, fund = Kind, IsReturn = 0 } = title({ Kind, item, itemIcon }, row.Pay)
  return { ...row, OrderType: fund, OrderTypeName: name, Name: name, Icon, IsReturn, ...Kind === 'CZD' && rechargeOf(call, row.OrderID) }
}

const flowOf = post('/settleaccountorders', z.object({ ...paging, ID: int, Start: moment, End: moment }), (call, asked) => {
  const source = {
    from: moneyMoved,
    order: latestFirst,
    where: [
      business(call.StoreID),
      ['ItemID = ?', asked.ID],
      within(asked.Start, asked.End, 'movement.OrderDate'),
    ] satisfies Condition[],
  }
  const { Data: rows, Amount } = pageOf<Titled & Omit<SettleAccountOrder, 'OrderType' | 'Name' | 'Icon'>>(call, {
    ...source,
    columns: `${titleColumns}, movement.OrderDate, OrderID,
      Counterparty as IDType, CounterpartyID as ID, CounterpartyName as personName, Units / 10000.0 as TotalPrice`,
  }, asked)
  const Data = rows.map(({ Kind, item, itemIcon, ...row }): SettleAccountOrder => {
    const { name, Icon, flow = Kind } = title({ Kind, item, itemIcon }, row.TotalPrice)
    return { ...row, OrderType: flow, Name: name, Icon, ...Kind === 'CZD' && rechargeOf(call, row.OrderID) }
  })
  const { Sum = 0 } = totals<{ Sum: number }>(call, { ...source, columns: 'total(Units) / 10000 as Sum' }) ?? {}
  return { ...done(Data), Amount, Count: Amount, Sum }
}, { only: 'master' })

const fundsQuery = z.object({
  ...paging, OperatorID: int, OrderID: sought, CounterpartyName: text,
  StartDate: moment, EndDate: moment, SearchType: text, StoredNames: storedNames,
})

/** Incomes are 1, expenses 2. Money that a member got back is an income below zero, as its page shows it. */
const fundsList = post('/incomeandexpenses/orders/statis/search/:type', fundsQuery, (call, asked) => {
  const incoming = call.params.type === '1'
  const OperatorID = operatorSeen(call, Right.seeAllFunds, asked.OperatorID)
  const stored = JSON.stringify(asked.StoredNames)
  const Pay = `${incoming ? '' : '-'}Units / 10000.0`
  const source = {
    from: moneyMoved, order: latestFirst,
    where: [
      business(call.StoreID),
      [incoming ? `Units > 0 or Kind = 'CZD'` : `Units < 0 and Kind <> 'CZD'`],
      within(asked.StartDate, asked.EndDate, 'movement.OrderDate'),
      OperatorID !== 0 && ['OperatorID = ?', OperatorID],
      asked.OrderID !== 0 && ['OrderID = ?', asked.OrderID],
      asked.CounterpartyName !== '' && [
        `${holds('CounterpartyName')} or ${isAmong('CounterpartyName')}`,
        folded(asked.CounterpartyName), stored,
      ],
      asked.SearchType !== '' && [
        `${holds(itemName)} or ${isAmong(itemName)} or ${isAmong('Kind')}`,
        folded(asked.SearchType), stored, kindsTitled(asked.SearchType.trim(), asked.StoredNames),
      ],
    ] satisfies (Condition | false)[],
  }
  const { Data: rows, Sum: StatisMoney, ...page } = pageByDay<StoredFund>(
    call,
    { ...source, columns: fundColumns(Pay) },
    Pay,
    asked,
    'movement.OrderDate',
  )
  const Datas = rows.map(row => asFund(call, row))
  return { ...page, ...done<FundOrderPage>({ Datas, StatisMoney }) }
}, { right: Right.seeFunds })

export const flowRoutes = [flowOf, fundsList]
