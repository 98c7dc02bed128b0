import { beforeEach, expect, test, vi } from 'vitest'
import { newSettleForm, type SettleForm } from '#src/app/document/forms.ts'
import type { DebtRow } from './debts.ts'
import { unlinkDebtsOfOthers, linkDebts, mergeLatestDebts, settlementOf } from './settlement.ts'

const told: string[] = []
vi.mock('#src/runtime/dialogs.ts', () => ({ showToast: (text: string) => told.push(text) }))
beforeEach(() => { told.length = 0 })

const row = (OrderID: number, OrderDebtSum: number, selected = true): DebtRow =>
  ({ OrderID, OrderDebtSum, selected, partyID: 3, name: '张三', debtOrderDate: '', OrderSum: 100 })

test('what somebody else collected or settled meanwhile is named, and the receipt asks for what is owed now', () => {
  const form = { ...newSettleForm(), relevanceOrderList: [row(1, 100), row(2, 50), row(3, 30), row(4, 20, false)] }
  expect(mergeLatestDebts(form, [row(1, 100, false), row(2, 20, false), row(4, 5, false)])).toMatchObject({
    changed: [{ OrderID: 2, before: 50, now: 20 }, { OrderID: 3, before: 30, now: undefined }],
    form: { relevanceOrderList: [row(1, 100), row(2, 20), row(4, 5, false)], totalAmount: 120 },
  })
})

test.each<[string, DebtRow[], number, DebtRow[], number]>([
  ['an amount that was typed for no sale in particular stays', [], 70, [row(1, 100, false)], 70],
  ['what is linked sets it', [], 70, [row(1, 100)], 100],
  ['and takes it away again', [row(1, 100)], 100, [row(1, 100, false)], 0],
  ['but not what was typed in its place', [row(1, 100)], 70, [row(1, 100, false)], 70],
])('%s', (_, before, totalAmount, after, amount) => {
  const form = { ...newSettleForm(), totalAmount, relevanceOrderList: before }
  linkDebts(form, 3, after)
  expect(form).toMatchObject({ totalAmount: amount, relevanceOrderList: after, debtParty: 3 })
})

test('an instalment that becomes the whole sum does so aloud, and what is linked besides goes on in silence', () => {
  const form = { ...newSettleForm(), totalAmount: 70 }
  linkDebts(form, 3, [row(1, 100)])
  linkDebts(form, 3, [row(1, 100), row(2, 20)])
  linkDebts(form, 3, [])
  expect([form.totalAmount, told]).toEqual([70, ['关联单据须整单结清，金额已由70.00改为100.00']])
})

test.each([
  [400, (form: SettleForm) => { linkDebts(form, 3, [row(1, 100, false)]) }],
  [400, (form: SettleForm) => { Object.assign(form, mergeLatestDebts(form, []).form) }],
  [400, (form: SettleForm) => { unlinkDebtsOfOthers(form, { CustomerID: 4, Name: '李四', CustomerType: 0 }) }],
  // The person has emptied the amount since, so the 400 don't come back.
  [0, (form: SettleForm) => {
    linkDebts(form, 3, [])
    form.totalAmount = 0
    linkDebts(form, 3, [row(1, 100)])
    linkDebts(form, 3, [])
  }],
])('a sum of 400 that was typed before a sale was linked is %d once the sale is gone', (left, unlink) => {
  const form = { ...newSettleForm(), totalAmount: 400 }
  linkDebts(form, 3, [row(1, 100)])
  linkDebts(form, 3, [row(1, 100), row(2, 20)])
  expect(form.totalAmount).toBe(120)
  unlink(form)
  expect(form.totalAmount).toBe(left)
})

test('a saved receipt keeps what it settled while the same customer is chosen again, and lets go of it for another', async () => {
  const order = {
    StoreID: 1, GroupID: 0, CollectionID: 7, OrderID: 7,
    Pay: 100, Desc: '', OperatorID: 1, OrderDate: '2026-12-26 09:00:00', SettleAccountID: 1,
  }
  const customer = { CustomerID: 3, Name: '张三', CustomerType: 0 } as const
  const { Data } = await settlementOf({ ret: 200, Data: order }, { ret: 200, Data: [row(1, 100)] }, async () => customer)
  const form = Data?.salePayment ?? newSettleForm()
  unlinkDebtsOfOthers(form, customer)
  expect(form).toMatchObject({ totalAmount: 100, relevanceOrderList: [row(1, 100)] })
  unlinkDebtsOfOthers(form, { ...customer, CustomerID: 4 })
  expect(form).toMatchObject({ totalAmount: 0, relevanceOrderList: [] })
})
