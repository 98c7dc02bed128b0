import type { CustomerOffer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import type { CartLine, CartSummary } from '#src/app/document/cart.ts'
import { buyingPrice } from '#src/app/document/lines.ts'
import type { GoodsToday } from '#src/app/goods/goodsToday.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { priceKinds, type Mode, type PriceKind } from './mode.ts'

type Prices = Pick<Product, (typeof priceKinds)[PriceKind]['field'] | 'LastPaid'>

/** A customer's quote goes before the goods' own price; without one of his kind, they cost him what they cost everybody. */
export const priceOf = (goods: Prices, kind: PriceKind, quoted?: number) =>
  twoDecimal(quoted || (kind === 'purchase' ? buyingPrice(goods) : goods[priceKinds[kind].field] || goods.RetailPrice))

/** Goods as they would stand in the cart. */
export const lineOf = (goods: Product, { prices }: Pick<Mode, 'prices'>, unitName = '', offer?: CustomerOffer): CartLine => ({
  ...goods,
  unitName,
  count: 0,
  price: prices ? priceOf(goods, prices, offer?.WholesalePrice) : 0,
  PriceType: 2,
  Description: offer?.Desc || goods.Description,
  copyDesc: goods.Description,
  RetailPrice: offer?.RetailPrice || goods.RetailPrice,
  WholesalePrice: offer?.WholesalePrice || goods.WholesalePrice,
  oldRetailPrice: goods.RetailPrice,
  oldWholesalePrice: goods.WholesalePrice,
})

/** A line that was picked from what the phone remembers, with its goods as they are now. What was typed into it stays. */
export const lineToday = (line: CartLine, goods: GoodsToday, mode: Pick<Mode, 'prices'>, offer?: CustomerOffer): CartLine => {
  const { count, Spec, Description, copyDesc, price, PriceType } = line
  const today = lineOf(goods, mode, goods.unitName, offer)
  return { ...today, count, Spec, Description, copyDesc, ...PriceType === 1 && { price, PriceType } }
}

/** Goods that are in the cart go on at the price that they have there: nobody gets the same at two prices unasked. Pieces that were given away don't count. */
export const asHeld = (goods: CartLine, lines: readonly CartLine[]): CartLine => {
  const held = lines.findLast(({ ProductID, price }) => ProductID === goods.ProductID && Number(price) > 0)
  return held ? { ...goods, price: Number(held.price), PriceType: held.PriceType } : goods
}

/** Whether more of the goods is in the cart than the stock gives, with what an edited document took before. */
export const isShort = ({ ProductID, Amount, IsZeroStock }: Product, lines: readonly CartLine[]) => {
  const own = lines.filter(line => line.ProductID === ProductID)
  return !IsZeroStock && sum(own.map(({ count, OldAmount = 0 }) => count - OldAmount)) > Math.max(0, Amount) && own.length > 0
}

/** Documents that take goods back count them below zero; here they are counted like any others. */
export const turned = (lines: CartLine[], { returnTag }: { returnTag?: string }) =>
  returnTag ? lines.map(line => ({ ...line, count: -line.count })) : lines

export const summaryOf = (lines: readonly CartLine[]): CartSummary => ({
  count: sum(lines.map(({ count }) => count)),
  money: twoDecimal(sum(lines.map(({ price, count }) => multiplication(price, count)))),
})

/** Where goods stand in the cart once, whatever they cost. */
type Single = Pick<Mode, 'countsOnly'> & Partial<Pick<Mode, 'isOffer'>>

const isLineOf = (line: CartLine, goods: CartLine, { countsOnly, isOffer }: Single) =>
  line.ProductID === goods.ProductID && (countsOnly || isOffer || Number(line.price) === goods.price)

/**
 * Puts as many of the goods into the cart as `count` says: the line at their present price grows or shrinks,
 * and what it can't give comes off the others. Goods in one cart may have several prices, such as those given away.
 */
export const withCount = (lines: CartLine[], goods: CartLine, count: number, mode: Single): CartLine[] => {
  const own = lines.filter(({ ProductID }) => ProductID === goods.ProductID)
  const change = sum([count, ...own.map(line => -line.count)])
  if (!change) return lines
  const line = own.find(each => isLineOf(each, goods, mode)) ?? (change < 0 ? own.at(-1) : undefined)
  if (!line) return [...lines, { ...goods, count: change }]
  const left = sum([line.count, change])
  if (left > 0) return lines.map(other => other === line ? { ...line, count: left } : other)
  return withCount(lines.filter(other => other !== line), goods, count, mode)
}

/**
 * The line that an entry goes into: the one with the same price and specification, in an offer the one with the same goods.
 * Goods that were picked before they had a price get it where they stand: `opened` is how the entry began.
 */
export const sameLine = (lines: readonly CartLine[], entry: CartLine, mode: Single, opened = entry) => {
  const standing = (goods: CartLine) => lines.find(each => isLineOf(each, goods, mode) && (mode.isOffer || each.Spec === goods.Spec))
  return standing(entry) ?? (opened.price ? undefined : standing(opened))
}

export const withEntry = (lines: CartLine[], entry: CartLine, mode: Single, opened?: CartLine): CartLine[] => {
  const line = sameLine(lines, entry, mode, opened)
  const { count, Description, copyDesc, PriceType, price, Spec } = entry
  return line ? lines.map(other => other === line ? { ...line, count, Description, copyDesc, PriceType, price, Spec } : other) : [...lines, entry]
}
