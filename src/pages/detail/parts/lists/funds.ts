import type { IncomeExpenseOrder } from '#model/finance.ts'
import { Right } from '#model/rights.ts'
import { numberOf, openMoneyRow } from '#src/app/document/funds/moneyRows.ts'
import { nameTxt, translateTxt } from '#src/app/language.ts'
import { itemIcon } from '#src/components/icons.ts'
import { httpOtherIncome } from '#src/datas/finance.ts'
import { txt } from '#src/utils/written.ts'
import { bill, drawing, drawn, type DocumentList } from '../documentList.ts'
import { numberIn, orderQuery } from './queries.ts'

const fields = txt([
  { text: '往来单位', hint: '请输入往来单位名称' },
  { text: '单号', hint: '请输入订单单号', isNumber: true, isDocument: (text: string) => numberIn(text) > 0 },
  { text: '类型', hint: '请输入订单类型' },
] as const)

const row = drawing<IncomeExpenseOrder>(order => ({
  // A sale stands among the incomes, and its parcel among the expenses, under the same number.
  id: `${order.OrderType}${order.IsReturn}${order.OrderID}${order.SettleAccountID}`,
  group: order.OrderDate.slice(0, 10),
  icon: itemIcon(order.Icon),
  title: nameTxt(order.CounterpartyName) || translateTxt('无来往单位'),
  notes: [translateTxt(order.Name), numberOf(order)],
  amount: order.Pay,
}), openMoneyRow)

/** Incomes are 1, expenses 2. */
const funds = (OrderType: 1 | 2, text: string, add: DocumentList['add']): DocumentList => ({
  text,
  add,
  search: { key: `funds${OrderType}`, fields },
  isGrouped: true,
  sumLabel: () => txt('总计'),
  read: async asked => {
    const [CounterpartyName = '', number = '', SearchType = ''] = fields.map((_, place) => place === asked.field ? asked.text : '')
    const { Data, ...answer } = await httpOtherIncome.getInComeOrExpensPageList({
      ...orderQuery(asked, Right.seeAllFunds), OrderType, CounterpartyName, OrderID: numberIn(number), SearchType,
    })
    const rows = Data?.Datas.map(order => order.Name === '快递费' ? { ...order, Name: txt('销售运费') } : order)
    return drawn({ ...answer, Data: rows, Sum: Data?.StatisMoney }, row)
  },
})

export const incomes = funds(1, txt('收入单'), bill(Right.otherIncome, 2))
export const expenses = funds(2, txt('支出单'), bill(Right.otherExpense, 3))
