import type { CustomerOffer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import type { CartLine, CartSummary } from '#src/app/document/cart.ts'
import { buyingPrice, findLineToIncrease, withGoodsMoney, type CartMode } from '#src/app/document/lines.ts'
import type { LatestGoods } from '#src/app/goods/latestGoods.ts'
import { priceOfKind } from '#src/app/offers/offers.ts'
import { sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { priceKinds, type PickerMode, type PriceKind } from './pickerMode.ts'

type Prices = Pick<Product, (typeof priceKinds)[PriceKind]['field'] | 'LastPaid'>

/** A customer's quote goes before the goods' own price; without one of his kind, they cost him what they cost everybody. */
export const choosePrice = (goods: Prices, kind: PriceKind, quoted?: number) =>
  twoDecimal(quoted || (kind === 'purchase' ? buyingPrice(goods) : goods[priceKinds[kind].field] || goods.RetailPrice))

/** Goods as they would stand in the cart. */
export const newCartLine = (goods: Product, { prices }: Pick<PickerMode, 'prices'>, unitName = '', offer?: CustomerOffer): CartLine => ({
  ...goods,
  unitName,
  count: 0,
  price: prices ? choosePrice(goods, prices, offer?.WholesalePrice) : 0,
  PriceType: 2,
  Description: offer?.Desc || goods.Description,
  copyDesc: goods.Description,
  RetailPrice: offer?.RetailPrice || goods.RetailPrice,
  WholesalePrice: offer?.WholesalePrice || goods.WholesalePrice,
  oldRetailPrice: goods.RetailPrice,
  oldWholesalePrice: goods.WholesalePrice,
  isQuoted: offer?.WholesalePrice ? true : undefined,
})

/**
 * A line that was picked from what the phone remembers, with its goods as they are now. What was typed into it stays; an offer at one
 * of the goods' own prices follows that one.
 */
export const refreshCartLine = (line: CartLine, goods: LatestGoods, mode: Pick<PickerMode, 'prices'>, offer?: CustomerOffer): CartLine => {
  const { count, Spec, Description, copyDesc, PriceType = 2 } = line
  const latestLine = { ...newCartLine(goods, mode, goods.unitName, offer), count, Spec, Description, copyDesc }
  return PriceType === 2 ? latestLine : { ...latestLine, price: PriceType === 1 ? line.price : priceOfKind(goods, PriceType), PriceType }
}

/** Goods as the cart holds them. */
export const withTypedValues = (goods: CartLine, held: CartLine | undefined): CartLine => {
  if (!held) return goods
  const { price, unmovedPrice, PriceType, isAgreed, Spec, Description, copyDesc } = held
  return { ...goods, price, unmovedPrice, PriceType, isAgreed, Spec, Description, copyDesc }
}

/** Whether more of the goods is in the cart than the stock gives, with what an edited document took before. */
export const isBeyondStock = ({ ProductID, Amount, IsZeroStock }: Product, lines: readonly CartLine[]) => {
  const own = lines.filter(line => line.ProductID === ProductID)
  return !IsZeroStock && sum(own.map(({ count, OldAmount = 0 }) => count - OldAmount)) > Math.max(0, Amount) && own.length > 0
}

/** Documents that take goods back count them below zero; here they are counted like any others. */
export const invertReturnCounts = (lines: CartLine[], { returnTag }: { returnTag?: string }) =>
  returnTag ? lines.map(line => ({ ...line, count: -line.count })) : lines

export const summarizeCart = (lines: readonly CartLine[]): CartSummary => ({
  count: sum(lines.map(({ count }) => count)),
  money: sum(lines.map(line => withGoodsMoney(line).goodsMoney)),
})

/**
 * Puts as many of the goods into the cart as `count` says: the line that their row stands for grows or shrinks,
 * and what it can't give comes off the others. Goods in one cart may have several prices, such as those given away.
 */
export const withCount = (lines: CartLine[], goods: CartLine, count: number, mode: CartMode): CartLine[] => {
  const own = lines.filter(({ ProductID }) => ProductID === goods.ProductID)
  const change = sum([count, ...own.map(line => -line.count)])
  if (!change) return lines
  const line = findLineToIncrease(lines, goods, mode) ?? (change < 0 ? own.at(-1) : undefined)
  if (!line) return [...lines, { ...goods, count: change }]
  const left = sum([line.count, change])
  if (left > 0) return lines.map(other => other === line ? { ...line, count: left } : other)
  return withCount(lines.filter(other => other !== line), goods, count, mode)
}

/** The line that an entry at this price changes. What is given away beside paid goods is one of its own. */
const findLineToChange = (held: CartLine | undefined, price: number, { countsOnly, isOffer }: CartMode) =>
  countsOnly || isOffer || price || !held?.price ? held : undefined

/** While no quantity is typed, that of the line stays as it is; whatever is new is one piece. */
export const defaultCount = (held: CartLine | undefined, price: number, mode: CartMode) => findLineToChange(held, price, mode)?.count || 1

/**
 * The cart with an entry: as the line that it changes, or as one more. Where it is both, the person has to say which was meant:
 * a quantity was typed along with another price or specification.
 */
export const withEntry = (
  lines: CartLine[],
  entry: CartLine,
  held: CartLine | undefined,
  mode: CartMode,
): { changed?: CartLine[], added?: CartLine[] } => {
  const line = findLineToChange(held, entry.price, mode)
  const count = entry.count || defaultCount(held, entry.price, mode)
  const added = [...lines, { ...entry, count }]
  if (!line) return { added }
  const changed = lines.map(other => other === line ? { ...withTypedValues(line, entry), count } : other)
  const isOther = entry.Spec !== line.Spec || !mode.countsOnly && line.price > 0 && entry.price !== line.price
  return entry.count && isOther && !mode.isOffer ? { changed, added } : { changed }
}
