import { expect, test } from 'vitest'
import { newSettleForm } from '#src/app/document/forms.ts'
import type { DebtRow } from './debts.ts'
import { linkDebts, relinked } from './settlement.ts'

const row = (OrderID: number, OrderDebtSum: number, selected = true): DebtRow => ({ OrderID, OrderDebtSum, selected, partyID: 3, name: '张三', debtOrderDate: '', OrderSum: 100 })

test('what somebody else collected or settled meanwhile is named, and the receipt asks for what is owed now', () => {
  const form = { ...newSettleForm(), relevanceOrderList: [row(1, 100), row(2, 50), row(3, 30), row(4, 20, false)] }
  expect(relinked(form, [row(1, 100, false), row(2, 20, false), row(4, 5, false)])).toEqual({
    changed: [{ OrderID: 2, before: 50, now: 20 }, { OrderID: 3, before: 30, now: undefined }],
    relevanceOrderList: [row(1, 100), row(2, 20), row(4, 5, false)],
    totalAmount: 120,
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
