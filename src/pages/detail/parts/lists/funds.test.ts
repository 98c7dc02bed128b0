import { expect, test, vi } from 'vitest'
import type { IncomeExpenseOrder } from '#model/finance.ts'
import { incomes } from './funds.ts'

const { rows } = vi.hoisted(() => ({ rows: [] as object[] }))
vi.mock('#src/datas/finance.ts', () => ({
  httpOtherIncome: { getInComeOrExpensPageList: async () => ({ ret: 200, Data: { Datas: rows } }) },
}))

test('two incomes have different row ids, even if their document and account numbers joined give the same digits', async () => {
  const paid = { OrderType: 'SRD', IsReturn: 0, OrderDate: '2026-12-25', Name: '服务费' } satisfies Partial<IncomeExpenseOrder>
  rows.push({ ...paid, OrderID: 1, SettleAccountID: 11 }, { ...paid, OrderID: 11, SettleAccountID: 1 })
  const { Data = [] } = await incomes.read({ Page: 1, PageSize: 20, text: '', field: 0, labels: [], startDate: '', endDate: '' })
  expect(new Set(Data.map(({ id }) => id)).size).toBe(2)
})
