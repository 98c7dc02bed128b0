import { test } from 'vitest'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'

const { api, db, storeContext, customer, cash, bank } = await startFilledTestStore()
setCurrentBalance(storeContext, 'account', bank, 0, 500)

const transfer = (change = {}) => () => api('POST', '/accounttransfer', {
  FromAccountID: bank, TargetAccountID: cash, Amount: 30, OrderDatetime: '2026-12-31', ...change,
})
const recharge = (change = {}) => () => api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: 100, ...change })
const refund = (CustomerID: number) => recharge({ CustomerID, Pay: -100, MayOverdraw: true })

test.each<Refusal>([
  ['a transfer of 0', transfer({ Amount: 0 }), -1, '请输入正确的金额', transfer()],
  ['a transfer of less than 0', transfer({ Amount: -30 }), -1, '请输入正确的金额', transfer()],
  ['a transfer from an account to itself', transfer({ TargetAccountID: bank }), -1, '转出账户和转入账户不能相同', transfer()],
  ['a refund from the card of a walk-in customer', refund(1), -1, '请选择客户', refund(customer)],
  ['a recharge with a gift below 0', recharge({ GrantMoney: -20 }), -1, '提交的内容有误，请检查后重试', recharge({ GrantMoney: 20 })],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
