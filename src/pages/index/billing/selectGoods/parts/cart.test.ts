import { expect, test } from 'vitest'
import type { CartLine } from '#src/app/document/cart.ts'
import { asHeld, priceOf, summaryOf, withCount, withEntry } from './cart.ts'

const water = (count: number, price = 1.5, more: Partial<CartLine> = {}): CartLine =>
  ({ ProductID: 7, ProductName: '矿泉水', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count, price, ...more })
const bread: CartLine = { ...water(1, 4), ProductID: 8 }

const prices = { countsOnly: false }
const shape = (lines: CartLine[]) => lines.map(({ ProductID, count, price }) => [ProductID, count, price])

test.each<[string, CartLine[], number, number[][]]>([
  ['a first piece', [bread], 1, [[8, 1, 4], [7, 1, 1.5]]],
  ['one more', [water(2), bread], 3, [[7, 3, 1.5], [8, 1, 4]]],
  ['one more beside pieces that were given away', [water(1, 0)], 2, [[7, 1, 0], [7, 1, 1.5]]],
  ['one less of goods that only stand at another price', [water(2, 1)], 1, [[7, 1, 1]]],
  ['fewer than the line at the usual price holds', [water(2, 0), water(3)], 1, [[7, 1, 0]]],
  ['none', [water(2, 0), water(3), bread], 0, [[8, 1, 4]]],
  ['parts of a piece', [water(0.2)], 0.3, [[7, 0.3, 1.5]]],
])('puts %s into the cart', (_, lines, count, expected) => expect(shape(withCount(lines, water(0), count, prices))).toEqual(expected))

test('where only quantities matter, goods stand in the cart once', () => {
  expect(shape(withCount([water(2, 9)], water(0, 0), 5, { countsOnly: true }))).toEqual([[7, 5, 9]])
})

test.each([
  ['in the cart go on at the price that they have there', [water(2, 1.2)], 1.2],
  ['that were given away cost what they cost', [water(1, 0)], 1.5],
])('goods %s', (_, lines, price) => expect(asHeld(water(0), lines).price).toBe(price))

test('an entry replaces the line with its price and specification, else it is a line of its own', () => {
  const lines = withEntry([water(3)], water(5, 1.5, { Description: '冰的' }), prices)
  expect(lines).toMatchObject([{ count: 5, Description: '冰的' }])
  expect(shape(withEntry(lines, water(1, 0), prices))).toEqual([[7, 5, 1.5], [7, 1, 0]])
  expect(withEntry(lines, water(1, 1.5, { Spec: '大瓶' }), prices)).toHaveLength(2)
  // Nobody is offered the same at two prices.
  expect(withEntry(lines, water(100, 1.2, { Spec: '大瓶' }), { ...prices, isOffer: true })).toMatchObject([{ count: 100, price: 1.2, Spec: '大瓶' }])
})

test('goods that were picked before they had a price get it where they stand; what was given away stays beside what is paid', () => {
  expect(shape(withEntry([water(10, 0)], water(10, 96), prices, water(0, 0)))).toEqual([[7, 10, 96]])
  expect(shape(withEntry([water(1, 0)], water(10, 96), prices, water(0, 1.5)))).toEqual([[7, 1, 0], [7, 10, 96]])
})

test.each([
  ['wholesale', undefined, 1.2],
  ['agent', undefined, 1.5],
  ['agent', 0.9, 0.9],
  ['purchase', undefined, 0],
] as const)('goods without agent or purchase price stand at %s price, quoted %s, for %s', (kind, quoted, price) => {
  expect(priceOf({ RetailPrice: 1.5, WholesalePrice: 1.2, AgentPrice: 0, PurchaseCost: 0 }, kind, quoted)).toBe(price)
})

test('the sum is exact', () => {
  expect(summaryOf([water(3, 0.1), water(1, 0.2), water(0.5, 2.345)])).toEqual({ count: 4.5, money: 1.67 })
})
