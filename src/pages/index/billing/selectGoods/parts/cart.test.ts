import { expect, test } from 'vitest'
import type { CartLine } from '#src/app/document/cart.ts'
import { findLineToIncrease } from '#src/app/document/lines.ts'
import type { LatestGoods } from '#src/app/goods/latestGoods.ts'
import { withPriceAndSpecFrom, refreshCartLine, quotedOrUsualPrice, summarizeCart, withCount, cartsWithLineChangedOrAdded } from './cart.ts'

const water = (count: number, price = 1.5, more: Partial<CartLine> = {}): CartLine =>
  ({ ProductID: 7, ProductName: '矿泉水', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count, price, ...more })
const bread: CartLine = { ...water(1, 4), ProductID: 8 }

const prices = { countsOnly: false, isOffer: false }
const counts = { countsOnly: true, isOffer: false }
const offer = { countsOnly: false, isOffer: true }
const shape = (lines: CartLine[]) => lines.map(({ ProductID, count, price }) => [ProductID, count, price])

test.each<[string, CartLine[], number, number[][]]>([
  ['a first piece adds a line', [bread], 1, [[8, 1, 4], [7, 1, 1.5]]],
  ['one more piece raises the quantity of its line', [water(2), bread], 3, [[7, 3, 1.5], [8, 1, 4]]],
  ['one more piece beside a gift adds a paid line', [water(1, 0)], 2, [[7, 1, 0], [7, 1, 1.5]]],
  ['one piece less lowers the quantity of its line, even if that has another price', [water(2, 1)], 1, [[7, 1, 1]]],
  ['1 piece instead of 5 removes the paid line before the gifts', [water(2, 0), water(3)], 1, [[7, 1, 0]]],
  ['0 pieces remove all lines of the product', [water(2, 0), water(3), bread], 0, [[8, 1, 4]]],
  ['0.1 pieces more raise the quantity of their line', [water(0.2)], 0.3, [[7, 0.3, 1.5]]],
])('if the quantity of a product is changed in the picker, %s', (_, lines, count, expected) => expect(shape(withCount(lines, water(0), count, prices))).toEqual(expected))

test('a cart for quantities only has one line for a product, whatever its price', () => {
  expect(shape(withCount([water(2, 9)], water(0, 0), 5, counts))).toEqual([[7, 5, 9]])
})

/** The quantity, price and size of a line. */
type Brief = [number, number, string?]
const bottles = ([count, price, Spec = '']: Brief) => water(count, price, { Spec })
const brief = (lines?: CartLine[]) => lines?.map(({ count, price, Spec }) => Spec ? [count, price, Spec] : [count, price])

// Columns: the cart; quantity, price and size on the sheet; what is entered there; the cart afterwards. If there is a
// last column, the user can choose between two results. The usual price is 1.50.
test.each<[string, Brief[], Brief, Partial<CartLine>, Brief[], Brief[]?]>([
  ['saving without any input adds one piece of a new product', [], [0, 1.5], {}, [[1, 1.5]]],
  ['a quantity and a price add a line for a new product', [], [0, 1.5], { count: 5, price: 1.2 }, [[5, 1.2]]],
  ['a quantity changes the product\'s line', [[3, 1.5]], [3, 1.5], { count: 5 }, [[5, 1.5]]],
  ['a price changes the product\'s line, which keeps its quantity', [[10, 1.5]], [10, 1.5], { price: 1.8 }, [[10, 1.8]]],
  ['a size changes the product\'s line, which keeps its quantity', [[2, 1.5]], [2, 1.5], { Spec: '大瓶' }, [[2, 1.5, '大瓶']]],
  ['the first line\'s price can be entered for the second line, and both stay separate', [[5, 1.5], [1, 1.2]], [1, 1.2], { price: 1.5 }, [[5, 1.5], [1, 1.5]]],
  ['a quantity with another price changes the line or adds one, as the user chooses', [[10, 1.5]], [10, 1.5], { count: 4, price: 1.8 }, [[4, 1.8]], [[10, 1.5], [4, 1.8]]],
  ['a quantity with another size changes the line or adds one, as the user chooses', [[10, 1.5, '小瓶']], [10, 1.5, '小瓶'], { count: 4, Spec: '大瓶' },
    [[4, 1.5, '大瓶']], [[10, 1.5, '小瓶'], [4, 1.5, '大瓶']]],
  ['the price 0 adds a gift beside a paid line', [[10, 1.5]], [10, 1.5], { price: 0 }, [[10, 1.5], [1, 0]]],
  ['the price 0 adds another gift line beside the first one', [[10, 1.5], [1, 0]], [10, 1.5], { count: 2, price: 0 }, [[10, 1.5], [1, 0], [2, 0]]],
  ['a quantity adds a paid line beside a gift', [[1, 0]], [0, 1.5], { count: 10 }, [[1, 0], [10, 1.5]]],
])('on the sheet of a product in the picker, %s', (_, lines, [count, price, Spec = ''], typed, ...expected) => {
  const cart = lines.map(bottles)
  const held = findLineToIncrease(cart, water(0), prices)
  const sheet = withPriceAndSpecFrom(water(0), held)
  expect([held?.count ?? 0, sheet.price, sheet.Spec]).toEqual([count, price, Spec])
  const { changed, added } = cartsWithLineChangedOrAdded(cart, { ...sheet, ...typed }, held, prices)
  expect([changed, added].filter(Boolean).map(brief)).toEqual(expected)
})

test.each([
  ['the first price of a product without one changes its line', [water(10, 0)], water(0, 0), { count: 10, price: 96 }, prices, [[10, 96]]],
  ['in a quote, another price with a quantity changes the product\'s only line', [water(3)], water(0), { count: 100, price: 1.2, Spec: '大瓶' }, offer, [[100, 1.2, '大瓶']]],
  ['in a cart where only quantities matter, a manual price of 0 changes the product\'s line instead of adding a gift', [water(3)], water(0), { count: 5, price: 0 }, counts, [[5, 0]]],
])('%s', (_, cart, goods, typed, mode, expected) => {
  const held = findLineToIncrease(cart, goods, mode)
  const { changed, added } = cartsWithLineChangedOrAdded(cart, { ...withPriceAndSpecFrom(goods, held), ...typed }, held, mode)
  expect([brief(changed), added]).toEqual([expected, undefined])
})

test.each([
  ['typed', 'stays', 1.1, 1], ['retail', 'becomes', 1.6, 2], ['wholesale', 'becomes', 1.3, 3], ['agent', 'becomes', 1.4, 4],
] as const)('after the prices of a product have changed, the %s price of a line %s %s', (_kind, _change, price, PriceType) => {
  const latestGoods: LatestGoods = {
    ...water(0), GroupID: 0, StoreID: 1, Code: '', ProductNumber: '', ProductTypeID: 0, BrandID: 0, WarehouseID: 0,
    Amount: 9, InitialStock: 0, InitialCost: 0, PurchaseCost: 0, RetailPrice: 1.6, WholesalePrice: 1.3, AgentPrice: 1.4,
    MinStock: 0, MaxStock: 0, Status: true, IsMaterial: false, Description: '', unitName: '瓶',
  }
  expect(refreshCartLine(water(10, 1.1, { PriceType }), latestGoods, { prices: 'retail' })).toMatchObject({ count: 10, price, PriceType })
})

test.each([
  ['a wholesale customer pays the wholesale price', 'wholesale', undefined, 1.2],
  ['an agent pays the retail price if the product has no agent price', 'agent', undefined, 1.5],
  ['an agent pays the price that they were quoted', 'agent', 0.9, 0.9],
  ['a purchase has the price 0 if the product has no purchase price', 'purchase', undefined, 0],
] as const)('%s', (_, kind, quoted, price) => {
  expect(quotedOrUsualPrice({ RetailPrice: 1.5, WholesalePrice: 1.2, AgentPrice: 0, PurchaseCost: 0 }, kind, quoted)).toBe(price)
})

test('the amount of a cart is the exact sum of its rounded lines', () => {
  expect(summarizeCart([water(3, 0.1), water(1, 0.2), water(0.5, 2.345)])).toEqual({ count: 4.5, money: 1.67 })
  // Each line is rounded on its own, as in the document.
  expect(summarizeCart([water(0.5, 0.25), water(0.5, 0.25, { Spec: '1L' })])).toEqual({ count: 1, money: 0.26 })
})
