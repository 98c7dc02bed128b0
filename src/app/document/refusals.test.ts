/*
 * Checks the rules by which sales, returns, purchases, settlements, reservations and funds are
 * refused, mostly by comparing the refusal's text, with undefined for a form that is accepted.
 * `line`, `bill` and `termsOf` build a small valid document, and each case changes just the fields
 * that matter to its rule. Since the refusal functions return the first rule that fails, a case
 * must pass the earlier checks to reach the one it is about. The limits on amounts depend on the
 * number format, which is shared state: the last test changes it and the `afterEach` hook restores
 * it.
 */
import { afterEach, expect, test } from 'vitest'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { WalkInRetailCustomer, WalkInSupplier, WalkInWholesaleCustomer } from '#src/app/parties/party.ts'
import { setLargeNumberFormat } from '#src/utils/numbers.ts'
import { withItemsAtTypedOrCustomerRate } from './amounts.ts'
import {
  fundRefusal, belowCostGoodsNames, hasLineBelowCost, purchasePaymentOrStockRefusal, reservationRefusal, reservationAmountLimitRefusal,
  returnRefusal, salePaymentRefusal, saleRefusal, settleRefusal, amountLimitRefusal,
} from './refusals.ts'
import { newFundForm, newGoodsForm, newSettleForm, type BillLine, type GoodsForm } from './forms.ts'
import { settlementRefusal } from './settle/settlement.ts'
import type { Terms } from './terms.ts'

/**
 * The member level makes `saleRefusal` check card, points and overpayment before the stock. A
 * customer without a level skips those checks there.
 */
const known: ChosenCustomer = { CustomerID: 3, Name: '王小明', CustomerType: 0, MemberLevel: 1, CardBalance: 20, MemberPoints: 0 }
const termsOf = (customer: ChosenCustomer): Terms => ({ customer, defaultReceive: false, isReturn: false })
/**
 * With the default count of 4 and price of 10, goodsMoney is 40. The helper doesn't recompute it,
 * so a case that overrides count or price must pass a matching goodsMoney if its rule reads that.
 */
const line = (ProductName: string, Amount: number, more: Partial<BillLine> = {}): BillLine =>
  ({ ProductID: 1, ProductName, ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 4, price: 10, goodsMoney: 40, Amount, ...more })
/**
 * `change` is spread last, over totals that are already computed, so it can set a payment or total
 * that doesn't follow from the lines. Without lines, the bill has one line worth 40 with a stock
 * of 9. The totals are computed with the terms of `known`, even if the case then checks the bill
 * for another customer.
 */
const bill = (change: Partial<GoodsForm> = {}, ...lines: BillLine[]) =>
  ({ ...withItemsAtTypedOrCustomerRate(newGoodsForm(), lines.length ? lines : [line('大米', 9)], termsOf(known)), ...change })

test('a sale beyond the stock names each missing product once, and never one without stock tracking', () => {
  // Each line takes 4. Rice has 1 and salt 2, so both are short; flour has exactly 4, which is
  // enough. The delivery line has 0 in stock but is skipped because of IsZeroStock.
  const lines = [
    line('大米', 1),
    line('食盐', 2, { ProductID: 2 }),
    line('食盐', 2, { ProductID: 2, price: 0 }),
    line('送货', 0, { ProductID: 3, IsZeroStock: 1 }),
    line('面粉', 4, { ProductID: 4 }),
  ]
  expect(saleRefusal(bill({}, ...lines), termsOf(known))?.short?.map(({ ProductName }) => ProductName)).toEqual(['大米', '食盐'])
})

// Amounts are measured against the 40 that is due: 20 by card plus 21 in money makes 41 and is
// refused. The case with negative balances needs limits that stop at 0, since a debit of 0 would
// otherwise exceed a card balance of -5.
test.each([
  ['more from the card than it holds is refused', saleRefusal, known,
    { memberDebit: 21 }, '会员卡扣款不能大于会员卡余额'],
  ['more than is due is refused', saleRefusal, known,
    { memberDebit: 20, realIncome: 21 }, '支付金额不能大于折后应收'],
  ['all in money is accepted if card and points are below 0', saleRefusal, { ...known, CardBalance: -5, MemberPoints: -210 },
    { memberDebit: 0, realIncome: 40 }, undefined],
  ['less than is due is accepted from a stored customer', salePaymentRefusal, known,
    { realIncome: 0 }, undefined],
  ['less than is due is refused from the walk-in retail customer', salePaymentRefusal, WalkInRetailCustomer,
    { realIncome: 39.99 }, '零售客户不能欠款'],
  ['less than is due is refused from the walk-in wholesale customer', salePaymentRefusal, WalkInWholesaleCustomer,
    { realIncome: 0 }, '批发客户不能欠款'],
  ['back more than a return is worth is refused for a walk-in customer', returnRefusal, WalkInRetailCustomer,
    { realIncome: 41 }, '零售客户不能欠款'],
])('paying %s', (_, refusal, customer, paid, text) => expect(refusal(bill(paid), termsOf(customer))?.text).toBe(text))

const supplier = { SupplierID: 3, SupplierName: '农场' }
// The bill is worth 40 and takes 4 from a stock of 3. Paying 39 leaves a debt on a purchase, while
// getting back 41 leaves one on a return. The shortage is reported only for the return at exactly
// 40: purchases skip the stock check, and at 41 the payment is refused first.
test.each<[string, ChosenSupplier, boolean, number, string | undefined]>([
  ['a purchase on credit from a stored supplier is accepted', supplier, false, 39, undefined],
  ['a purchase on credit from the walk-in supplier is refused', WalkInSupplier, false, 39, '零散供应商不能欠款'],
  ['a purchase on credit without a supplier is refused', { SupplierID: 0, SupplierName: '无' }, false, 39, '零散供应商不能欠款'],
  ['a purchase that pays more than is due is refused', WalkInSupplier, false, 41, '本单实收不能大于折后应收'],
  ['a purchase return that gets back more than it is worth is refused', supplier, true, 41, '本单实收不能大于折后应收'],
  ['a purchase return that gets back more than it is worth is refused for the walk-in supplier', WalkInSupplier, true, 41, '零散供应商不能欠款'],
  ['a purchase return beyond the stock is refused', supplier, true, 40, 'siml_退货大于库存'],
])('%s', (_, party, isReturn, realIncome, text) =>
  expect(purchasePaymentOrStockRefusal(bill({ realIncome }, line('大米', 3)), party, isReturn)?.text).toBe(text))

test.each<[title: string, number, ChosenCustomer | ChosenSupplier, string | undefined, owed?: number]>([
  ['may be as high as the linked debts', 150.3, known, undefined],
  ['is refused if it is below the linked debts', 150, known, '还款金额和欠款金额不一致，部分还款请不要关联单据'],
  ['may be as high as all that the customer owes', 120, known, undefined, 120],
  ['may be as high as the linked debts, though the customer owes less in all', 150.3, known, undefined, 120],
  ['is refused between the linked debts and all that the customer owes', 130, known, '还款金额和欠款金额不一致，部分还款请不要关联单据', 120],
  ['is refused without a stored customer', 150.3, WalkInRetailCustomer, '客户不能为空'],
  ['is refused without a stored supplier', 150.3, WalkInSupplier, '供应商不能为空'],
])('a receipt or payment %s', (_, totalAmount, party, text, owed) => {
  const debt = (OrderDebtSum: number, selected = true): DebtRow =>
    ({ OrderID: 1, partyID: 3, name: '', debtOrderDate: '', OrderSum: 0, OrderDebtSum, selected })
  // The debt of 7 isn't selected, so it must not count towards the sum.
  const form = { ...newSettleForm(), totalAmount, relevanceOrderList: [debt(100.1), debt(50.2), debt(7, false)], owed }
  expect(settleRefusal(form, party)?.text).toBe(text)
})

// The deposit of 0 passes the comparison with the total, so the missing customer is what refuses
// it.
test.each([
  ['as high as its total is accepted', 40, known, undefined],
  ['above its total is refused', 40.01, known, '定金不能大于总金额'],
  ['of 0 is refused without a stored customer', 0, WalkInRetailCustomer, '客户不能为空'],
])('a reservation with a deposit %s', (_, EarnestMoney, customer, text) =>
  expect(reservationRefusal(bill({ EarnestMoney }), customer)?.text).toBe(text))

/**
 * Paying 0 keeps the member's overpayment check out of the way. A separate `goodsMoney` lets a
 * line exceed the limit while the document stays below it, as with 1e8 against 9e7.
 */
const receivable = (amountReceivable: number, goodsMoney = amountReceivable) =>
  bill({ amountReceivable, realIncome: 0, items: [line('大米', 9, { goodsMoney })] })
test.each([
  ['an amount of 99,999,999.99 is accepted', receivable(99_999_999.99), undefined],
  ['an amount of 100 million is refused', receivable(1e8), 'siml_ovflow折收'],
  ['a line of 100 million is refused', receivable(9e7, 1e8), '金额大于或等于1亿，超出界限'],
])('a sale with %s', (_, form, text) => expect(saleRefusal(form, termsOf(known))?.text).toBe(text))

// The line's price of 10 is scaled by amountReceivable / 40: 36 gives 9, equal to the cost, and
// 35.9 gives 8.975, which is below it.
test.each([
  ['its purchase price isn\'t below cost', 36, 9, false],
  ['less than its purchase price is below cost', 35.9, 9, true],
  ['0 is below cost, even if the product has no purchase price', 0, 0, true],
])('a line that the discount on the whole sale brings down to %s', (_, amountReceivable, PurchaseCost, expected) =>
  expect(hasLineBelowCost(bill({ amountReceivable }, line('大米', 9, { PurchaseCost })))).toBe(expected))

// Oil at exactly its cost isn't named. Flour at 3.3333 isn't either, because its unit cost of 10 /
// 3 is rounded to four decimals before the comparison.
test('a reservation below cost names the products that are too cheap', () => {
  expect(belowCostGoodsNames(bill(
    {},
    line('大米', 1, { PurchaseCost: 10.5 }),
    line('食盐', 2, { PurchaseCost: 10, UnitCost: 11 }),
    line('食油', 2, { PurchaseCost: 10 }),
    line('面粉', 3, { price: 3.3333, UnitCost: 10 / 3 }),
  ))).toEqual(['大米', '食盐'])
})

test.each([
  ['0 is refused', 0, '请输入正确的金额'],
  ['0.01 is accepted', 0.01, undefined],
  ['9,999,999.99 is accepted', 9_999_999.99, undefined],
  ['10 million is refused', 10_000_000, '金额不能超过7位数'],
])('an income or expense of %s', (_, totalAmount, text) =>
  expect(fundRefusal({ ...newFundForm(), totalAmount })?.text).toBe(text))

// Runs even when a test fails, so the format set for đồng can't raise the limits in a later test.
afterEach(() => setLargeNumberFormat({ unit: 10_000, name: '万' }))

const order = { StoreID: 1, GroupID: 0, CollectionID: 7, OrderID: 7, Desc: '', OperatorID: 1, OrderDate: '', SettleAccountID: 1 }
// Each row adapts one check to the same two arguments, the new amount and the stored one, because
// the checks take the stored amount from different places: a parameter, `saved` on the form or
// line, or the stored document's `Pay`.
test.each<[string, limit: number, refusal: (sum: number, before: number) => unknown]>([
  ['an expense', 1e7, (totalAmount, before) =>
    fundRefusal({ ...newFundForm(), totalAmount }, before)],
  ['a sale', 1e8, (amountReceivable, before) =>
    amountLimitRefusal(bill({ amountReceivable, saved: { ...bill(), amountReceivable: before } }))],
  ['a line of a sale', 1e8, (goodsMoney, before) =>
    amountLimitRefusal(bill({ items: [line('大米', 9, { goodsMoney, saved: { count: 4, price: 10, goodsMoney: before } })] }))],
  ['a reservation', 1e8, (totalAmount, before) =>
    reservationAmountLimitRefusal(bill({ totalAmount }), before)],
  ['a receipt', 1e8, (totalAmount, Pay) =>
    settlementRefusal({
      stored: { ...order, Pay },
      back: false,
      salePayment: { ...newSettleForm(), totalAmount },
      party: known,
      SettleAccountID: 1,
    }, '')],
])('the limit for %s is 100 times higher in đồng, and a stored amount above the limit may stay or be lowered', (_, limit, refusal) => {
  const isRefused = (sum: number, before = 0) => Boolean(refusal(sum, before))
  expect([limit - 0.01, limit].map(sum => isRefused(sum))).toEqual([false, true])
  // With 3 times the limit stored, lowering it to 2 times is accepted although that is still above
  // the limit, and so is keeping it; only raising it to 3.01 times is refused.
  expect([2, 3, 3.01].map(times => isRefused(times * limit, 3 * limit))).toEqual([false, false, true])
  setLargeNumberFormat({ unit: 1_000_000, name: 'tr', withoutCents: true })
  // For an expense, 999,999,999 is accepted and 1,000,000,000 refused. The step below the limit is
  // 1 here, as this format has no cents.
  expect([100 * limit - 1, 100 * limit].map(sum => isRefused(sum))).toEqual([false, true])
})
