import { beforeEach, expect, test, vi } from 'vitest'
import { newSettleForm, type SettleForm } from '#src/app/document/forms.ts'
import type { DebtRow } from './debts.ts'
import { unlinkDebtsOfOthers, linkDebts, mergedFormAndChangedDebts, toSettlement } from './settlement.ts'

const told: string[] = []
vi.mock('#src/runtime/dialogs.ts', () => ({ showToast: (text: string) => told.push(text) }))
beforeEach(() => { told.length = 0 })

const row = (OrderID: number, OrderDebtSum: number, selected = true): DebtRow =>
  ({ OrderID, OrderDebtSum, selected, partyID: 3, name: '张三', debtOrderDate: '', OrderSum: 100 })

test('if the debt of linked sales has changed, their receipt gets the latest debt as its amount, and a list of these sales for a notice', () => {
  const form = { ...newSettleForm(), relevanceOrderList: [row(1, 100), row(2, 50), row(3, 30), row(4, 20, false)] }
  expect(mergedFormAndChangedDebts(form, [row(1, 100, false), row(2, 20, false), row(4, 5, false)])).toMatchObject({
    changed: [{ OrderID: 2, before: 50, now: 20 }, { OrderID: 3, before: 30, now: undefined }],
    form: { relevanceOrderList: [row(1, 100), row(2, 20), row(4, 5, false)], totalAmount: 120 },
  })
})

test.each<[string, DebtRow[], number, DebtRow[], number]>([
  ['the entered amount of a receipt stays while no sale is linked', [], 70, [row(1, 100, false)], 70],
  ['linking a sale sets the amount of a receipt to the sale\'s debt', [], 70, [row(1, 100)], 100],
  ['unlinking a sale sets the amount of a receipt back to 0', [row(1, 100)], 100, [row(1, 100, false)], 0],
  ['unlinking a sale keeps the amount of a receipt if it was entered after linking the sale', [row(1, 100)], 70, [row(1, 100, false)], 70],
])('%s', (_, before, totalAmount, after, amount) => {
  const form = { ...newSettleForm(), totalAmount, relevanceOrderList: before }
  linkDebts(form, 3, after)
  expect(form).toMatchObject({ totalAmount: amount, relevanceOrderList: after, debtParty: 3 })
})

test('only the first sale linked to a receipt shows a notice that the entered amount was replaced', () => {
  const form = { ...newSettleForm(), totalAmount: 70 }
  linkDebts(form, 3, [row(1, 100)])
  linkDebts(form, 3, [row(1, 100), row(2, 20)])
  linkDebts(form, 3, [])
  expect([form.totalAmount, told]).toEqual([70, ['关联单据须整单结清，金额已由70.00改为100.00']])
})

test.each([
  ['comes back when the sale is unlinked', 400, (form: SettleForm) => { linkDebts(form, 3, [row(1, 100, false)]) }],
  ['comes back when the sale was settled elsewhere', 400, (form: SettleForm) => { Object.assign(form, mergedFormAndChangedDebts(form, []).form) }],
  ['comes back when another customer is chosen', 400, (form: SettleForm) => { unlinkDebtsOfOthers(form, { CustomerID: 4, Name: '李四', CustomerType: 0 }) }],
  ['doesn\'t come back on unlinking if the field was emptied since', 0, (form: SettleForm) => {
    linkDebts(form, 3, [])
    form.totalAmount = 0
    linkDebts(form, 3, [row(1, 100)])
    linkDebts(form, 3, [])
  }],
])('an amount of 400 that was entered before a sale was linked %s', (_, left, unlink) => {
  const form = { ...newSettleForm(), totalAmount: 400 }
  linkDebts(form, 3, [row(1, 100)])
  linkDebts(form, 3, [row(1, 100), row(2, 20)])
  expect(form.totalAmount).toBe(120)
  unlink(form)
  expect(form.totalAmount).toBe(left)
})

test('a saved receipt keeps its linked sales if the same customer is chosen again, but not for another customer', async () => {
  const order = {
    StoreID: 1, GroupID: 0, CollectionID: 7, OrderID: 7,
    Pay: 100, Desc: '', OperatorID: 1, OrderDate: '2026-12-26 09:00:00', SettleAccountID: 1,
  }
  const customer = { CustomerID: 3, Name: '张三', CustomerType: 0 } as const
  const { Data } = await toSettlement({ ret: 200, Data: order }, { ret: 200, Data: [row(1, 100)] }, async () => customer)
  const form = Data?.salePayment ?? newSettleForm()
  unlinkDebtsOfOthers(form, customer)
  expect(form).toMatchObject({ totalAmount: 100, relevanceOrderList: [row(1, 100)] })
  unlinkDebtsOfOthers(form, { ...customer, CustomerID: 4 })
  expect(form).toMatchObject({ totalAmount: 0, relevanceOrderList: [] })
})
