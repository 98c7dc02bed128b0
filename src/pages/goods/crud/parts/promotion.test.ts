/*
 * Checks which price and texts a new promotion starts with, depending on the last promotion and on
 * the user's rights.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { Generalize } from '#model/promotion.ts'
import { Right } from '#model/rights.ts'
import { newPromotionForm } from './promotion.ts'

/**
 * Holds the rights of the pretended user. Tests change this set, and the mocked `may` looks into
 * it at each call.
 */
const rights = new Set<number | undefined>()
// Vitest runs this before the imports, so the factory may use `rights` only inside the function
// that is called later.
vi.mock('#src/app/rights.ts', () => ({ may: (right?: number) => rights.has(right) }))
beforeEach(() => { rights.add(Right.seeWholesalePrice) })

/**
 * The three prices differ, so the result shows which one was taken.
 */
const cup = { ProductID: 1, ProductName: '茶杯', Spec: '', RetailPrice: 15, WholesalePrice: 11, AgentPrice: 10 } as Product
const last = { ProductName: '白瓷茶杯', Spec: '350ml', SalePrice: 12, OfferPrice: 12, OfferCount: 6 } as Generalize

test.each([
  ['its retail price the first time', undefined, 15],
  ['its current wholesale price if the last promotion was at wholesale', { ...last, PriceType: 3 } as const, 11],
  ['the last offered price if that was entered by hand', { ...last, PriceType: 1 } as const, 12],
])('a product is promoted at %s', (_, before, OfferPrice) => {
  expect(newPromotionForm(cup, before)).toMatchObject({ OfferPrice, card: { ProductName: before?.ProductName ?? '茶杯', SalePrice: 15 } })
})

test('a promotion at the wholesale price is repeated at the retail price by users who may not see wholesale prices', () => {
  rights.clear()
  expect(newPromotionForm(cup, { ...last, PriceType: 3 })).toMatchObject({ PriceType: 2, OfferPrice: 15 })
})
