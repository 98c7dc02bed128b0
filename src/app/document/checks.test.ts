import { expect, test } from 'vitest'
import type { ChosenCustomer } from '#src/app/chosen.ts'
import type { DebtRow } from '#src/app/document/debts.ts'
import { WalkInRetailCustomer, WalkInWholesaleCustomer } from '#src/app/walkIns.ts'
import { withItems, type Terms } from './amounts.ts'
import { receiptRefusal, returnRefusal, saleBalanceRefusal, saleRefusal } from './checks.ts'
import { newGoodsForm, newSettleForm, type BillLine, type GoodsForm } from './forms.ts'

const known: ChosenCustomer = { CustomerID: 3, Name: '王小明', CustomerType: 0, MemberLevel: 1, CardBalance: 20, MemberPoints: 0 }
const termsOf = (customer: ChosenCustomer): Terms => ({ customer, defaultReceive: false, isReturn: false })
const line = (ProductName: string, Amount: number, more: Partial<BillLine> = {}): BillLine =>
  ({ ProductID: 1, ProductName, ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 4, price: 10, goodsMoney: 40, Amount, ...more })
const bill = (change: Partial<GoodsForm> = {}, ...lines: BillLine[]) => ({ ...withItems(newGoodsForm(), lines.length ? lines : [line('大米', 9)], termsOf(known)), ...change })

test('names the last goods of which there are too few; goods without stock are never short', () => {
  expect(saleRefusal(bill({}, line('大米', 1), line('食盐', 2), line('送货', 0, { IsZeroStock: 1 })), termsOf(known))?.short?.ProductName).toBe('食盐')
})

test.each([
  ['more from the card than it holds', saleRefusal, known, { memberDebit: 21 }, 'siml_会员扣款大于余额'],
  ['more than is due', saleRefusal, known, { memberDebit: 20, realIncome: 21 }, '支付金额不能大于折后应收'],
  ['less than is due, known by name', saleBalanceRefusal, known, { realIncome: 0 }, undefined],
  ['less than is due, retail at the counter', saleBalanceRefusal, WalkInRetailCustomer, { realIncome: 39.99 }, '零售客户不能欠款'],
  ['less than is due, wholesale at the counter', saleBalanceRefusal, WalkInWholesaleCustomer, { realIncome: 0 }, '批发客户不能欠款'],
  ['more back than the goods are worth', returnRefusal, WalkInRetailCustomer, { realIncome: 41 }, '零售客户不能欠款'],
])('paying %s', (_, refusal, customer, paid, text) => expect(refusal(bill(paid), termsOf(customer))?.text).toBe(text))

test.each([
  [150.3, known, undefined],
  [150, known, '还款金额和欠款金额不一致'],
  [150.3, WalkInRetailCustomer, '客户不能为空'],
])('a receipt of %s settles exactly what it is linked to', (totalAmount, customer, text) => {
  const debt = (OrderDebtSum: number, selected = true): DebtRow => ({ OrderID: 1, partyID: 3, name: '', debtOrderDate: '', OrderSum: 0, OrderDebtSum, selected })
  const form = { ...newSettleForm(), totalAmount, relevanceOrderList: [debt(100.1), debt(50.2), debt(7, false)] }
  expect(receiptRefusal(form, termsOf(customer))?.text).toBe(text)
})
