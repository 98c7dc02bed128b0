import type { IncomeExpenseOrder } from '#model/finance.ts'
import { fundTitles } from '#model/fundTitles.ts'
import { Right } from '#model/rights.ts'
import { documentNumber, openMoneyRow } from '#src/app/document/funds/moneyRows.ts'
import { builtInNames, nameTxt, searchNames, translateTxt } from '#src/app/language.ts'
import { incomeOrExpenseIcon } from '#src/components/icons.ts'
import { httpOtherExpense, httpOtherIncome } from '#src/datas/finance.ts'
import { txt } from '#src/utils/txt.ts'
import { createAddAction, createRowMapper, mapReplyRows, type DocumentList } from '../documentList.ts'
import { parseDocumentNumber, commonQuery } from './queries.ts'

const fields = txt([
  { text: '往来单位', hint: '请输入往来单位名称' },
  { text: '单号', hint: '请输入订单单号', isNumber: true, isDocument: (text: string) => parseDocumentNumber(text) > 0 },
  { text: '类型', hint: '请输入订单类型' },
] as const)

const partyTxt = (name?: string) => nameTxt(name) || translateTxt('无来往单位')
const saleFreightTitle = txt('销售运费')
/** Express fees that the store paid for sales are stored as 快递费, but listed as 销售运费. */
const toListedFundName = (name: string) => name === '快递费' ? saleFreightTitle : name
const titles = Object.values(fundTitles).flatMap(({ name, back }) => back ? [name, back] : [name])

const toFundRow = createRowMapper<IncomeExpenseOrder>(order => ({
  // A sale among the incomes and its express fee among the expenses have the same `OrderID`.
  id: `${order.OrderType} ${order.IsReturn} ${order.OrderID} ${order.SettleAccountID}`,
  group: order.OrderDate.slice(0, 10),
  icon: incomeOrExpenseIcon(order.Icon),
  title: partyTxt(order.CounterpartyName),
  notes: [translateTxt(order.Name), documentNumber(order)],
  amount: order.Pay,
}), openMoneyRow)

/** Reads the names of the store's income types (1) or expense types (2). */
const readItemNames = {
  1: async () => (await httpOtherIncome.getIncomeTypes()).Data?.map(({ IncomeTypeName }) => IncomeTypeName) ?? [],
  2: async () => (await httpOtherExpense.getExpenseTypes()).Data?.map(({ ExpenditureTypeName }) => ExpenditureTypeName) ?? [],
}

/** `OrderType` 1 = other incomes, 2 = other expenses. */
const createFundList = (OrderType: 1 | 2, text: string, add: DocumentList['add']): DocumentList => ({
  text,
  add,
  search: { key: `funds${OrderType}`, fields },
  isGrouped: true,
  sumLabel: () => txt('总计'),
  read: async query => {
    const [CounterpartyName = '', number = '', SearchType = ''] = fields.map((_, index) => index === query.field ? query.text : '')
    const StoredNames = SearchType
      ? searchNames(SearchType, [...titles, ...await readItemNames[OrderType]()], name => translateTxt(toListedFundName(name)))
      : searchNames(CounterpartyName, [...builtInNames, ''], partyTxt)
    const { Data, ...answer } = await httpOtherIncome.getInComeOrExpensPageList({
      ...commonQuery(query, Right.seeAllFunds), OrderType, CounterpartyName, OrderID: parseDocumentNumber(number), SearchType, StoredNames,
    })
    return mapReplyRows(
      { ...answer, Data: Data?.Datas.map(order => ({ ...order, Name: toListedFundName(order.Name) })), Sum: Data?.StatisMoney }, toFundRow,
    )
  },
})

export const incomes = createFundList(1, txt('收入单'), createAddAction(Right.otherIncome, 2))
export const expenses = createFundList(2, txt('支出单'), createAddAction(Right.otherExpense, 3))
