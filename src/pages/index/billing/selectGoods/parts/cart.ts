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

/**
 * The price of a product: the customer's quote, otherwise the price for this type of customer, otherwise the retail price.
 * For suppliers it is the purchase price.
 */
export const quotedOrUsualPrice = (goods: Prices, kind: PriceKind, quoted?: number) =>
  twoDecimal(quoted || (kind === 'purchase' ? buyingPrice(goods) : goods[priceKinds[kind].field] || goods.RetailPrice))

export const newCartLine = (goods: Product, { prices }: Pick<PickerMode, 'prices'>, unitName = '', offer?: CustomerOffer): CartLine => ({
  ...goods,
  unitName,
  count: 0,
  price: prices ? quotedOrUsualPrice(goods, prices, offer?.WholesalePrice) : 0,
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
 * Updates a line of the cart with the latest data of its product. Entered values stay. If the price is one of the product's
 * own, such as the wholesale price, it is updated too.
 */
export const refreshCartLine = (line: CartLine, goods: LatestGoods, mode: Pick<PickerMode, 'prices'>, offer?: CustomerOffer): CartLine => {
  const { count, Spec, Description, copyDesc, PriceType = 2 } = line
  const latestLine = { ...newCartLine(goods, mode, goods.unitName, offer), count, Spec, Description, copyDesc }
  return PriceType === 2 ? latestLine : { ...latestLine, price: PriceType === 1 ? line.price : priceOfKind(goods, PriceType), PriceType }
}

/** The product with the price, size and remark that its line in the cart has. */
export const withPriceAndSpecFrom = (goods: CartLine, lineInCart: CartLine | undefined): CartLine => {
  if (!lineInCart) return goods
  const { price, unmovedPrice, PriceType, isAgreed, Spec, Description, copyDesc } = lineInCart
  return { ...goods, price, unmovedPrice, PriceType, isAgreed, Spec, Description, copyDesc }
}

/** Whether the cart has more of a product than there is in stock. What an edited document has already taken doesn't count. */
export const isBeyondStock = ({ ProductID, Amount, IsZeroStock }: Product, lines: readonly CartLine[]) => {
  const own = lines.filter(line => line.ProductID === ProductID)
  return !IsZeroStock && sum(own.map(({ count, OldAmount = 0 }) => count - OldAmount)) > Math.max(0, Amount) && own.length > 0
}

/** Changes the sign of all quantities if the cart belongs to a return: returns have negative quantities, the picker positive ones. */
export const negateCountsIfReturn = (lines: CartLine[], { returnTag }: { returnTag?: string }) =>
  returnTag ? lines.map(line => ({ ...line, count: -line.count })) : lines

export const summarizeCart = (lines: readonly CartLine[]): CartSummary => ({
  count: sum(lines.map(({ count }) => count)),
  money: sum(lines.map(line => withGoodsMoney(line).goodsMoney)),
})

/**
 * Sets the quantity of a product in the cart. A product can have several lines, such as a paid one and a gift. The line that
 * the picker shows is changed first. If that isn't enough to lower the quantity, the other lines are lowered too.
 */
export const withCount = (lines: CartLine[], goods: CartLine, count: number, mode: CartMode): CartLine[] => {
  const own = lines.filter(({ ProductID }) => ProductID === goods.ProductID)
  const change = sum([count, ...own.map(line => -line.count)])
  if (!change) return lines
  const line = findLineToIncrease(lines, goods, mode) ?? (change < 0 ? own.at(-1) : undefined)
  if (!line) return [...lines, { ...goods, count: change }]
  const newCount = sum([line.count, change])
  if (newCount > 0) return lines.map(other => other === line ? { ...line, count: newCount } : other)
  return withCount(lines.filter(other => other !== line), goods, count, mode)
}

/** The line that is changed if this price is entered. A gift beside paid products becomes a line of its own. */
const findLineToChange = (lineInCart: CartLine | undefined, price: number, { countsOnly, isOffer }: CartMode) =>
  countsOnly || isOffer || price || !lineInCart?.price ? lineInCart : undefined

/** The quantity if none is entered: that of the changed line, or 1 for a new line. */
export const defaultCount = (lineInCart: CartLine | undefined, price: number, mode: CartMode) =>
  findLineToChange(lineInCart, price, mode)?.count || 1

/**
 * The cart after something was entered on the sheet of a product, which changes the line (`changed`) or adds one (`added`). If
 * a quantity was entered together with another price or size, both are possible, and the user has to choose.
 */
export const cartsWithLineChangedOrAdded = (
  lines: CartLine[],
  typedLine: CartLine,
  lineInCart: CartLine | undefined,
  mode: CartMode,
): { changed?: CartLine[], added?: CartLine[] } => {
  const line = findLineToChange(lineInCart, typedLine.price, mode)
  const count = typedLine.count || defaultCount(lineInCart, typedLine.price, mode)
  const added = [...lines, { ...typedLine, count }]
  if (!line) return { added }
  const changed = lines.map(other => other === line ? { ...withPriceAndSpecFrom(line, typedLine), count } : other)
  const isOther = typedLine.Spec !== line.Spec || !mode.countsOnly && line.price > 0 && typedLine.price !== line.price
  return typedLine.count && isOther && !mode.isOffer ? { changed, added } : { changed }
}
