import { expect, test } from 'vitest'
import { rechargeRefusal, toRechargeRequest, type RechargeForm } from './recharge.ts'

const form: RechargeForm = {
  operation: 'recharge', customer: { CustomerID: 7, Name: '黄丽萍', CustomerType: 0, CardBalance: 80 },
  Pay: 80, GrantMoney: 5, GrantPoints: 10,
}

test.each([
  [{}, { Pay: 80, GrantMoney: 5, GrantPoints: 10 }],
  // `GrantMoney` was typed before the person changed the recharge to a refund. It is sent unchanged.
  [{ operation: 'refund' }, { Pay: -80, GrantMoney: 5, GrantPoints: -10 }],
  [{ operation: 'refund', Pay: 80.01 }, { Pay: -80.01, GrantMoney: 5, GrantPoints: -10, MayOverdraw: true }],
  [{ GrantMoney: undefined, GrantPoints: undefined }, { Pay: 80, GrantMoney: 0, GrantPoints: 0 }],
] as const)('%o is booked as %o', (typed, sent) =>
  expect(toRechargeRequest({ ...form, ...typed }, 3)).toEqual({ PayType: 3, CustomerID: 7, MayOverdraw: false, ...sent }))

test.each([
  [{ Pay: undefined }, 0, '请选择账户'],
  [{ Pay: undefined }, 3, '请输入正确的金额！'],
  [{ Pay: 12.345 }, 3, '输入的金额最多保留两位小数！'],
  [{ Pay: 12.5 }, 3, undefined],
])('%o into account %i: %s', (typed, account, refusal) => expect(rechargeRefusal({ ...form, ...typed }, account)).toBe(refusal))
