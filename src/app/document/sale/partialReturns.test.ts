import { afterEach, expect, test } from 'vitest'
import type { Customer } from '#model/customer.ts'
import type { MemberSetting } from '#model/member.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { seededRandom } from '#model/seededRandom.fake.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { withTypedCardPayment, withFees, withItemsAtCustomerRate, withPointsSwitch, withRate } from '#src/app/document/amounts.ts'
import { newGoodsForm } from '#src/app/document/forms.ts'
import { toBillLines } from '#src/app/document/lines.ts'
import type { Terms } from '#src/app/document/terms.ts'
import { setLargeNumberFormat } from '#src/utils/numbers.ts'
import { toFeeRecord, salesOrderInfo } from './saleRecords.ts'

const yuan = { unit: 10_000, name: '万' }
const dong = { unit: 1_000_000, name: 'tr', inFullTo: 1_000_000_000, withoutCents: true } as const
afterEach(() => setLargeNumberFormat(yuan))

test.each([['yuan', yuan, 1], ['whole đồng', dong, 10_000]])('a sale in %s that is returned piece by piece leaves only its extra fees, paid or as a debt', async (_, figures, worth) => {
  setLargeNumberFormat(figures)
  const { api, storeContext, customer: CustomerID, goods, cash, readBalances } = await startFilledTestStore()
  await api('PUT', '/customer/member/setting', { DiscountLevel1: 9.7, ISDiscount: 1, ISPoint: 1, Point: 1, PointPay: 2, PointMax: 5000 })
  setCurrentBalance(storeContext, 'card', CustomerID, 0, 200 * worth)
  const memberSetting = (await api<MemberSetting>('GET', '/customer/membersetting/detail')).Data
  const random = seededRandom(7)
  const upTo = (most: number) => Math.round(random() * most * 100) / 100
  const money = (most: number) => upTo(most) * worth
  const line = (count: number, price: number) =>
    ({ ProductID: goods, ProductName: '茶杯', ProductPic: '', BarCode: '', Spec: '', UnitID: 0, count, price })
  const before = readBalances()

  const customerNow = async () => {
    const { Data } = await api<Customer>('GET', `/customer/${CustomerID}`)
    if (!Data) throw new Error('no customer')
    return Data
  }

  for (let turn = 0; turn < 30; turn++) {
    const customer = await customerNow()
    const terms: Terms = { customer, memberSetting, isReturn: false, defaultReceive: false }
    const choices = { customer, OperatorID: 0, WarehouseID: 0, SettleAccountID: cash }
    const otherIncomeAmount = turn % 3 ? 0 : money(20)
    const bill = withRate(
      withItemsAtCustomerRate(newGoodsForm(), toBillLines([line(1 + Math.floor(random() * 5), money(40)), line(1.5, money(9))]), terms),
      60 + upTo(40),
      terms,
    )
    const form = withPointsSwitch(
      withTypedCardPayment(withFees(bill, { otherIncome: { ...toFeeRecord({}), otherIncomeAmount } }, terms), money(10), terms),
      turn % 3 === 1,
      terms,
    )
    const realIncome = Math.min(form.realIncome, money(turn % 2 ? 50 : 5))
    const sold = await api<number>('POST', '/salesorderinfo', salesOrderInfo({ ...form, realIncome }, choices, false))
    expect(sold).toMatchObject({ ret: 201 })

    const fetchReturnable = async () => (await api<SalesOrderInfo>('GET', `/salesorderinfo/${sold.Data}`)).Data?.Returnable
    for (let returnable = await fetchReturnable(); returnable?.Lines.length; returnable = await fetchReturnable()) {
      const back = returnable.Lines.slice(0, 1).map(({ Amount, Price }) => line(Math.min(Amount, 2), Price))
      const returned = withItemsAtCustomerRate(
        { ...newGoodsForm(), returnable, SalesOrderID: sold.Data },
        toBillLines(back),
        { ...terms, customer: await customerNow(), isReturn: true },
      )
      expect(await api('POST', '/salesreturnorderinfo', salesOrderInfo(returned, choices, true))).toMatchObject({ ret: 201 })
    }
    const after = readBalances()
    const kept = Math.min(otherIncomeAmount, realIncome + form.memberDebit)
    expect(after).toMatchObject({ stock: before.stock, points: before.points })
    expect(after.cash - before.cash + before.card - after.card).toBeCloseTo(kept, 2)
    expect(after.customer - before.customer).toBeCloseTo(otherIncomeAmount - kept, 2)
    Object.assign(before, after)
  }
})
