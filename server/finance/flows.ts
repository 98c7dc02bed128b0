import { z } from 'zod'
import type { DocumentTypeCode } from '#model/document.ts'
import type { FundOrderPage, IncomeExpenseOrder, SettleAccountOrder } from '#model/finance.ts'
import { foldForSearch } from '#model/textNormalization.ts'
import { fundTitles, type FundTitle } from '#model/fundTitles.ts'
import { Right } from '#model/rights.ts'
import { containsSql, inListSql } from '#server/data/search.ts'
import { accountNameSql } from '#server/ledger/documentReferences.ts'
import { operatorIDFilter } from '#server/requests/access.ts'
import { done } from '#server/requests/replies.ts'
import { int, dateTime, paging, documentNumberFilter, storedNames, text } from '#server/requests/fields.ts'
import { post, type Call } from '#server/requests/http.ts'
import { pageReplyByDay, pageReply, selectTotals, betweenDates, type Condition } from '#server/requests/listQuery.ts'

/** SQL source: all documents that moved money, with the item of other incomes and other expenses. */
export const moneyMovementsSql = `movement join posting using (StoreID, Kind, OrderID)
  left join incometype on posting.Kind = 'SRD' and IncomeTypeID = TypeID
  left join expendituretype on posting.Kind = 'ZCD' and ExpenditureTypeID = TypeID`

const itemNameSql = `coalesce(IncomeTypeName, ExpenditureTypeName, case Kind when 'SRD' then '其他收入' when 'ZCD' then '其他支出' end)`
const titleColumns = `Kind, ${itemNameSql} as item, coalesce(incometype.Icon, expendituretype.Icon) as itemIcon`

/** Leaves out manually entered balances and transfers between accounts, which are neither incomes nor expenses. */
const incomeAndExpenseCondition = (StoreID: number): Condition => [`movement.StoreID = ? and Account = 'account' and Kind not in ('QC', 'ZZ')`, StoreID]

export const latestFirstSql = 'movement.OrderDate desc, Kind, OrderID desc'

/** The columns that lists of funds need. `amountSql` is SQL for the amount, with the sign that the list shows. */
export const fundColumnsSql = (amountSql: string) => `
  ${titleColumns}, movement.OrderDate, OrderID, Counterparty, CounterpartyID, CounterpartyName, ItemID as SettleAccountID, ${amountSql} as Pay,
  ${accountNameSql('ItemID')} as SettleAccountName`

interface TitleFields {
  Kind: DocumentTypeCode
  item: string | null
  itemIcon: string | null
}

const findFundTitle = ({ Kind, item, itemIcon }: TitleFields, money: number): FundTitle => {
  const { name, back, ...rest } = fundTitles[Kind] ?? { name: item ?? '', Icon: itemIcon ?? '1' }
  return { ...rest, name: money < 0 && back || name }
}

/** The kinds of documents whose title contains `text`, or is one of `exactTitles`. The result is JSON for the query. */
const findDocumentKindsByTitle = (text: string, exactTitles: readonly string[]) => JSON.stringify(
  Object.entries(fundTitles)
    .filter(([, { name, back = name }]) => [name, back].some(title => title.includes(text) || exactTitles.includes(title)))
    .map(([Kind]) => Kind),
)

/** The page of a recharge reads nothing from the server, so rows of lists also have the fields that only this page shows. */
const findRecharge = ({ db, StoreID }: Call, OrderID: number) =>
  db.get<{ name: string, Counterparty: number, GrantMoney: number, GrantPoints: number }>(`
    select CustomerName as name, PayType as Counterparty, GrantMoney, GrantPoints
    from memberrecharge where StoreID = ? and OrderID = ?`, StoreID, OrderID)

export type StoredFund = TitleFields & Omit<IncomeExpenseOrder, 'OrderType' | 'OrderTypeName' | 'Name' | 'Icon' | 'IsReturn'>

/** Converts a row with `fundColumnsSql` into what the app expects, so that a document opens in the same way from every list. */
export const toFundRow = (call: Call, { Kind, item, itemIcon, ...row }: StoredFund): IncomeExpenseOrder => {
  const { name, Icon, fund = Kind, IsReturn = 0 } = findFundTitle({ Kind, item, itemIcon }, row.Pay)
  return { ...row, OrderType: fund, OrderTypeName: name, Name: name, Icon, IsReturn, ...Kind === 'CZD' && findRecharge(call, row.OrderID) }
}

const accountFlowRoute = post('/settleaccountorders', z.object({ ...paging, ID: int, Start: dateTime, End: dateTime }), (call, asked) => {
  const source = {
    from: moneyMovementsSql,
    order: latestFirstSql,
    where: [
      incomeAndExpenseCondition(call.StoreID),
      ['ItemID = ?', asked.ID],
      betweenDates(asked.Start, asked.End, 'movement.OrderDate'),
    ] satisfies Condition[],
  }
  const { Data: rows, Amount } = pageReply<TitleFields & Omit<SettleAccountOrder, 'OrderType' | 'Name' | 'Icon'>>(call, {
    ...source,
    columns: `${titleColumns}, movement.OrderDate, OrderID,
      Counterparty as IDType, CounterpartyID as ID, CounterpartyName as personName, Units / 10000.0 as TotalPrice`,
  }, asked)
  const Data = rows.map(({ Kind, item, itemIcon, ...row }): SettleAccountOrder => {
    const { name, Icon, flow = Kind } = findFundTitle({ Kind, item, itemIcon }, row.TotalPrice)
    return { ...row, OrderType: flow, Name: name, Icon, ...Kind === 'CZD' && findRecharge(call, row.OrderID) }
  })
  const { Sum = 0 } = selectTotals<{ Sum: number }>(call, { ...source, columns: 'total(Units) / 10000 as Sum' }) ?? {}
  return { ...done(Data), Amount, Count: Amount, Sum }
}, { only: 'master' })

const fundsQuery = z.object({
  ...paging, OperatorID: int, OrderID: documentNumberFilter, CounterpartyName: text,
  StartDate: dateTime, EndDate: dateTime, SearchType: text, StoredNames: storedNames,
})

/** The list of incomes (type 1) or expenses (type 2). A refund to a member is a negative income, since its page shows it like this. */
const fundsList = post('/incomeandexpenses/orders/statis/search/:type', fundsQuery, (call, asked) => {
  const incoming = call.params.type === '1'
  const OperatorID = operatorIDFilter(call, Right.seeAllFunds, asked.OperatorID)
  const stored = JSON.stringify(asked.StoredNames)
  const Pay = `${incoming ? '' : '-'}Units / 10000.0`
  const source = {
    from: moneyMovementsSql, order: latestFirstSql,
    where: [
      incomeAndExpenseCondition(call.StoreID),
      [incoming ? `Units > 0 or Kind = 'CZD'` : `Units < 0 and Kind <> 'CZD'`],
      betweenDates(asked.StartDate, asked.EndDate, 'movement.OrderDate'),
      OperatorID !== 0 && ['OperatorID = ?', OperatorID],
      asked.OrderID !== 0 && ['OrderID = ?', asked.OrderID],
      asked.CounterpartyName !== '' && [
        `${containsSql('CounterpartyName')} or ${inListSql('CounterpartyName')}`,
        foldForSearch(asked.CounterpartyName), stored,
      ],
      asked.SearchType !== '' && [
        `${containsSql(itemNameSql)} or ${inListSql(itemNameSql)} or ${inListSql('Kind')}`,
        foldForSearch(asked.SearchType), stored, findDocumentKindsByTitle(asked.SearchType.trim(), asked.StoredNames),
      ],
    ] satisfies (Condition | false)[],
  }
  const { Data: rows, Sum: StatisMoney, ...page } = pageReplyByDay<StoredFund>(
    call,
    { ...source, columns: fundColumnsSql(Pay) },
    Pay,
    asked,
    'movement.OrderDate',
  )
  const Datas = rows.map(row => toFundRow(call, row))
  return { ...page, ...done<FundOrderPage>({ Datas, StatisMoney }) }
}, { right: Right.seeFunds })

export const flowRoutes = [accountFlowRoute, fundsList]
