import { beforeEach, expect, test, vi } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { Generalize } from '#model/promotion.ts'
import { Right } from '#model/rights.ts'
import { newPromotionForm } from './promotion.ts'

const rights = new Set<number | undefined>()
vi.mock('#src/app/rights.ts', () => ({ may: (right?: number) => rights.has(right) }))
beforeEach(() => { rights.add(Right.seeWholesalePrice) })

const cup = { ProductID: 1, ProductName: '茶杯', Spec: '', RetailPrice: 15, WholesalePrice: 11, AgentPrice: 10 } as Product
const last = { ProductName: '白瓷茶杯', Spec: '350ml', SalePrice: 12, OfferPrice: 12, OfferCount: 6 } as Generalize

test.each([
  ['at their retail price', undefined, 15],
  ['again at what they cost today', { ...last, PriceType: 3 } as const, 11],
  ['again at a price that was typed', { ...last, PriceType: 1 } as const, 12],
])('goods are promoted %s', (_, before, OfferPrice) => {
  expect(newPromotionForm(cup, before)).toMatchObject({ OfferPrice, card: { ProductName: before?.ProductName ?? '茶杯', SalePrice: 15 } })
})

test('whoever is shown no wholesale price promotes at the retail price what was promoted at that', () => {
  rights.clear()
  expect(newPromotionForm(cup, { ...last, PriceType: 3 })).toMatchObject({ PriceType: 2, OfferPrice: 15 })
})
