import { expect, test } from 'vitest'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import type { CartLine } from './cart.ts'
import type { BillLine } from './forms.ts'
import { addPieceToReturn, editedLineRefusal, mergedLines, priceLinesFor, applyTypedChange, addScannedLine, toBillLines, prepareLineForRepricing, withGoodsMoney, type Quote } from './lines.ts'

const goods = (ProductID: number, more: Partial<CartLine> = {}): CartLine => ({
  ProductID, ProductName: '大米', ProductPic: '', BarCode: '', Spec: '', UnitID: 1,
  count: 1, price: 10, RetailPrice: 10, WholesalePrice: 9, AgentPrice: 8, ...more,
})
const customer = (CustomerType: ChosenCustomer['CustomerType']): ChosenCustomer => ({ CustomerID: 3, Name: '王小明', CustomerType })
const offer = (ProductID: number, quote: number): Quote => ({ ProductID, RetailPrice: quote, WholesalePrice: quote, Desc: '老客户' })
const prices = (lines: CartLine[]) => lines.map(({ price }) => price)

const cart = toBillLines([goods(1), goods(2), goods(3, { AgentPrice: 0 })])

test.each<[string, number[], ChosenCustomer, Quote[]]>([
  ['a retail customer', [10, 10, 10], customer(0), []],
  ['a wholesale customer', [9, 9, 9], customer(1), []],
  ['an agent, at retail if a product has no agent price', [8, 8, 10], customer(2), []],
  ['a customer with one quote, the others at wholesale', [7, 9, 9], customer(0), [offer(1, 7)]],
  ['a customer with a quote of 0 as if there were none', [10, 10, 10], customer(0), [offer(1, 0)]],
])('products are priced for %s', (_, expected, to, offers) => expect(prices(priceLinesFor(to, cart, offers))).toEqual(expected))

test('if a wholesale customer replaces another customer, a product without a wholesale price costs its retail price', () => {
  const bare = toBillLines([goods(1, { WholesalePrice: 0 })])
  for (const before of [priceLinesFor(customer(2), bare), priceLinesFor(customer(0), bare, [offer(1, 6)])]) {
    expect(prices(priceLinesFor(customer(1), before.map(line => prepareLineForRepricing(line))))).toEqual([10])
  }
})

test('choosing another customer removes the last one\'s quoted prices and remarks', () => {
  const quoted = priceLinesFor(customer(0), cart, [offer(1, 7)])
  expect(quoted[0]?.Description).toBe('老客户')
  const next = priceLinesFor(customer(0), quoted.map(line => prepareLineForRepricing(line)))
  expect(prices(next)).toEqual([10, 10, 10])
  expect(next[0]?.Description).toBeUndefined()
})

test('scanning a product again changes its quantity, not its manual price', () => {
  const [line] = toBillLines([goods(1, { count: 2 })])
  const typed = line ? [applyTypedChange(line, { price: 6 })] : []
  const after = priceLinesFor(customer(1), addScannedLine(addScannedLine(typed, goods(1, { Amount: 4 })), goods(2)))
  expect(after.map(({ count, price, goodsMoney, Amount }) => [count, price, goodsMoney, Amount]))
    .toEqual([[3, 6, 18, 4], [1, 9, 9, undefined]])
})

const paid = goods(1, { price: 8.8 })
const gift = goods(1, { price: 0, PriceType: 1 })
test.each<[string, CartLine[], CartLine, number[][]]>([
  ['to its paid line, not to the gift beside it', [paid, gift], goods(1), [[2, 8.8], [1, 0]]],
  ['to the last of its paid lines', [paid, goods(1), gift], goods(1), [[1, 8.8], [2, 10], [1, 0]]],
  ['in a new line if it is only there as a gift', [gift], goods(1), [[1, 0], [1, 10]]],
  ['to its line with price 0 if it has no price', [gift], goods(1, { price: 0 }), [[2, 0]]],
])('scanning a product adds one piece %s', (_, lines, code, expected) => {
  expect(addScannedLine(toBillLines(lines), code).map(({ count, price }) => [count, price])).toEqual(expected)
})

test('products scanned for a return come from one line of their sale after the other, gifts last, and no more than were sold', () => {
  const source = [gift, goods(1, { count: 1.5 }), goods(1, { price: 8 }), goods(2)]
  let lines: ReturnType<typeof addPieceToReturn> = []
  const backs = [1, 1, 1, 1, 1].map(ProductID => {
    lines = lines && addPieceToReturn(lines, source, { ProductID })
    return lines?.map(({ count, price }) => [count, price])
  })
  expect(backs).toEqual([[[1, 10]], [[1.5, 10]], [[1.5, 10], [1, 8]], [[1.5, 10], [1, 8], [1, 0]], undefined])
})

test('products scanned for a return get one line for each size, and no more than were sold', () => {
  const source = [goods(1, { Spec: 'S' }), goods(1, { Spec: 'S', count: 2 }), goods(1, { Spec: 'M' })]
  let lines: ReturnType<typeof addPieceToReturn> = []
  for (let scans = 0; scans < 4; scans++) lines = lines && addPieceToReturn(lines, source, { ProductID: 1 })
  expect(lines?.map(({ Spec, count }) => [Spec, count])).toEqual([['S', 3], ['M', 1]])
  expect(lines && addPieceToReturn(lines, source, { ProductID: 1 })).toBeUndefined()
})

test('an amount entered for a line stays the same when the line is calculated again', () => {
  const [line] = toBillLines([goods(1, { count: 3 })])
  const typed = line && applyTypedChange(line, { goodsMoney: 10 })
  expect(toBillLines(typed ? [typed] : [])[0]?.goodsMoney).toBe(10)
})

test.each<[string, Partial<CartLine>, string | undefined]>([
  ['is refused with more pieces than were sold', { count: 4 }, 'siml_货品超过销售单中数量'],
  ['may have as many pieces as were sold', { count: 3 }, undefined],
  ['is refused with quantity 0', { count: 0 }, '数量请输入非零值'],
  ['is refused with a price of 100 million', { price: 100_000_000 }, '金额大于或等于1亿，超出界限'],
])('a line of a return %s', (_, change, refusal) => {
  const [line] = toBillLines([goods(1, change)])
  expect(line && editedLineRefusal(line, [], [{ ProductID: 1, count: 3 }])).toBe(refusal)
})

test('two users edit the lines of one sale: the changes of both are kept', () => {
  const stored = (ProductID: number, count: number) => goods(ProductID, { OrderProductID: 70 + ProductID, count })
  const loaded = toBillLines([stored(1, 1), stored(2, 1), stored(3, 1), stored(4, 1), stored(5, 1)])
  const latest = toBillLines([stored(1, 2), stored(2, 1), stored(3, 1), stored(6, 1)])
  const typed = toBillLines([stored(1, 1), stored(2, 7), stored(4, 1), stored(5, 9), goods(8)])
  expect(mergedLines(latest, { loaded, typed }).map(({ ProductID, count, goodsMoney }) => [ProductID, count, goodsMoney]))
    .toEqual([[1, 2, 20], [2, 7, 70], [6, 1, 10], [5, 9, 90], [8, 1, 10]])
})

test('an edit of a line that a colleague has removed doesn\'t change the colleague\'s new line, even if that got the same id', () => {
  const [oil, salt] = [goods(1, { OrderProductID: 72 }), goods(2, { OrderProductID: 72 })]
  const merged = mergedLines(toBillLines([salt]), { loaded: toBillLines([oil]), typed: toBillLines([{ ...oil, count: 4 }]) })
  expect(merged.map(({ ProductID, count, OrderProductID }) => [ProductID, count, OrderProductID])).toEqual([[2, 1, 72], [1, 4, undefined]])
})

test.each<[string, (lines: BillLine[]) => BillLine[]]>([
  ['has only read the stock again', lines => lines.map(line => ({ ...line, Amount: 4 }))],
  ['has only been to the product picker', lines => toBillLines(lines)],
  ['has only chosen another customer', lines => priceLinesFor(customer(1), lines.map(line => prepareLineForRepricing(line)))],
])('a line that another user has removed stays removed if this user %s', (_, change) => {
  const stored = (ProductID: number, Amount: number) => withGoodsMoney(goods(ProductID, { OrderProductID: 70 + ProductID, Amount }))
  const loaded = [stored(1, 5), stored(2, 5)]
  const merged = mergedLines([stored(1, 3)], { loaded, typed: change(loaded) })
  expect(merged.map(({ ProductID, Amount }) => [ProductID, Amount])).toEqual([[1, 3]])
})

test(
  'a line that was saved though the reply got lost isn\'t added twice after another user has changed the document',
  () => {
    const loaded = toBillLines([goods(1, { OrderProductID: 1 })])
    const typed = toBillLines([goods(1, { OrderProductID: 1 }), goods(2, { count: 3 })])
    const latest = toBillLines([goods(1, { OrderProductID: 1, count: 5 }), goods(2, { OrderProductID: 2, count: 3 })])
    expect(mergedLines(latest, { loaded, typed })).toEqual(latest)
  },
)
