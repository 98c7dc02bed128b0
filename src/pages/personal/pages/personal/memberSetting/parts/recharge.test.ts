import { expect, test } from 'vitest'
import { rechargeRefusal, toRechargeRequest, type RechargeForm } from './recharge.ts'

const form: RechargeForm = {
  operation: 'recharge', customer: { CustomerID: 7, Name: '黄丽萍', CustomerType: 0, CardBalance: 80 },
  Pay: 80, GrantMoney: 5, GrantPoints: 10,
}

test.each([
  ['a recharge as entered', {}, { Pay: 80, GrantMoney: 5, GrantPoints: 10 }],
  // A gift (`GrantMoney`) that was entered before the recharge became a refund is still sent. It gets no minus, since the server
  // refuses gifts below 0.
  ['a refund with negative money and points', { operation: 'refund' }, { Pay: -80, GrantMoney: 5, GrantPoints: -10 }],
  ['a refund above the balance with permission to overdraw the card', { operation: 'refund', Pay: 80.01 }, { Pay: -80.01, GrantMoney: 5, GrantPoints: -10, MayOverdraw: true }],
  ['0 for an empty field', { GrantMoney: undefined, GrantPoints: undefined }, { Pay: 80, GrantMoney: 0, GrantPoints: 0 }],
] as const)('the form for a member card sends %s', (_, typed, sent) =>
  expect(toRechargeRequest({ ...form, ...typed }, 3)).toEqual({ PayType: 3, CustomerID: 7, MayOverdraw: false, ...sent }))

test.each([
  ['without a payment account is refused', { Pay: undefined }, 0, '请选择账户'],
  ['without an amount is refused', { Pay: undefined }, 3, '请输入正确的金额！'],
  ['with three decimals is refused', { Pay: 12.345 }, 3, '输入的金额最多保留两位小数！'],
  ['with one decimal is accepted', { Pay: 12.5 }, 3, undefined],
])('a recharge %s', (_, typed, account, refusal) => expect(rechargeRefusal({ ...form, ...typed }, account)).toBe(refusal))
