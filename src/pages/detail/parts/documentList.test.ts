import { expect, test } from 'vitest'
import { paymentMethodText } from './documentList.ts'

test.each([
  ['money', { Pay: 10, CardPay: 5 }, '微信'],
  ['a card', { Pay: 0, CardPay: 15 }, '会员卡支付'],
  ['nothing yet', { Pay: 0, CardPay: 0 }, undefined],
])('a document paid with %s', (_, paid, name) => {
  expect(paymentMethodText({ SettleAccountName: '微信', ...paid })).toBe(name)
})
