import { expect, test } from 'vitest'
import { promotionCode, readPromotionCode } from '#src/app/offers/promotionCode.ts'
import { settings } from '#src/runtime/settings.ts'

settings.API_URL = 'https://shop.example/salesapi/'

test.each(['和顺粮油', 'A_B=C', '茶&酒 100%?#+', '50%25'])('the QR code of a promotion can be read again with the shop name %s, also after a browser has rewritten its URL', name => {
  const code = promotionCode(123, name)
  const found = { ID: '123', ShopName: name }
  expect([readPromotionCode(code), readPromotionCode(new URL(code).href)]).toEqual([found, found])
})

test.each([
  ['https://elsewhere.example/?shop=1&code=7_茶馆', { ID: '7', ShopName: '茶馆' }],
  ['https://shop.example/referrer/sales/generalize/?params=7_%E8%8C%B6%E9%A6%86&fbclid=IwAR0=', { ID: '7', ShopName: '茶馆' }],
  ['https://elsewhere.example/?params=茶馆', undefined],
  ['6901234567892', undefined],
])('the scanned text %s leads to the promotion %j', (code, found) => { expect(readPromotionCode(code)).toEqual(found) })
