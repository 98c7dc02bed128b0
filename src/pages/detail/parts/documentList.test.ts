/*
 * Checks which payment name a row shows for different paid amounts.
 */
import { expect, test } from 'vitest'
import { paymentMethodText } from './documentList.ts'

test.each([
  ['its payment account if money was paid', { Pay: 10, CardPay: 5 }, '微信'],
  ['the member card if that has paid everything', { Pay: 0, CardPay: 15 }, '会员卡支付'],
  ['no payment method before it is paid', { Pay: 0, CardPay: 0 }, undefined],
])('the row of a document shows %s', (_, paid, name) => {
  // The account name is present in every case, so only `Pay` and `CardPay` decide the result.
  expect(paymentMethodText({ SettleAccountName: '微信', ...paid })).toBe(name)
})
