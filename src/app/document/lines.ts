import { listPrices, type CustomerOffer } from '#model/customer.ts'
import type { OrderLine } from '#model/document.ts'
import { amountsOf, withoutGoods } from '#model/returns.ts'
import type { GoodsToday } from '#src/app/goods/goodsToday.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import { withChanges, type Typed } from '#src/app/record.ts'
import { sum } from '#src/utils/compute.ts'
import { billed, isMoneyWhole, twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/written.ts'
import type { CartLine, SourceLine } from './cart.ts'
import type { BillLine } from './forms.ts'

/** What a line comes to: what it did when it was saved, as long as quantity and price are those, or its share of what was reserved. */
const amountOf = ({ count, price, saved, reserved }: Pick<CartLine, 'count' | 'price' | 'saved' | 'reserved'>) => {
  if (saved?.count === count && saved.price === price) return saved.goodsMoney
  if (reserved?.price !== price || count > reserved.count) return billed(price * count)
  return reserved.count === count ? reserved.goodsMoney : billed(reserved.goodsMoney * count / reserved.count)
}

/** A line with its amount. The price keeps its fraction, so that an amount typed by hand comes out the same again. */
export const withMoney = <T extends CartLine>(line: T): T & BillLine => {
  const [count, price] = [twoDecimal(Number(line.count), 4), Number(line.price)]
  return { ...line, count, price, goodsMoney: amountOf({ ...line, count, price }) }
}

/** Lines as they come onto a bill: they remember the goods' own prices and remark, before a customer's lie over them. */
export const taken = (cart: readonly CartLine[]) => cart.map(line => withMoney({
  ...line,
  copyDesc: line.copyDesc ?? line.Description,
  oldRetailPrice: line.oldRetailPrice ?? line.RetailPrice,
  oldWholesalePrice: line.oldWholesalePrice ?? line.WholesalePrice,
}))

/** A line with the stock, unit and own prices of its goods as they are now; what was agreed for it stays. */
export const withGoodsToday = (line: BillLine, goods: GoodsToday | undefined): BillLine => {
  if (!goods) return line
  const { Amount, IsZeroStock, UnitID, unitName, RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, UnitCost } = goods
  return {
    ...line,
    Amount, IsZeroStock, UnitID, unitName, RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, UnitCost,
    oldRetailPrice: RetailPrice,
    oldWholesalePrice: WholesalePrice,
  }
}

/** What goods are bought for, as far as it is known. */
export const buyingPrice = ({ PurchaseCost, LastPaid }: Pick<CartLine, 'PurchaseCost' | 'LastPaid'>) => PurchaseCost || LastPaid || 0

/** Whether a price was typed on this page: what is given away has none. */
export const isTyped = ({ PriceType, price }: CartLine) => PriceType === 1 && price > 0
/** Whether the line stays as it is when the bill is priced anew: somebody has said on this page, or agreed before, what it costs. */
const isFixed = ({ PriceType, isAgreed }: CartLine) => PriceType === 1 || isAgreed

/** What a customer was promised for one goods. */
export type Quote = Pick<CustomerOffer, 'ProductID' | 'RetailPrice' | 'WholesalePrice' | 'Desc'>

const quoteOf = (offer: Quote | undefined) => offer && (offer.WholesalePrice || offer.RetailPrice)

/** The goods' own prices, under what the customer was quoted. A quote of 0 is only a remark. */
const withQuote = (line: BillLine, offer: Quote | undefined): BillLine => {
  const quote = quoteOf(offer)
  return {
    ...line,
    RetailPrice: quote || (line.oldRetailPrice ?? line.RetailPrice),
    WholesalePrice: quote || (line.oldWholesalePrice ?? line.WholesalePrice),
    Description: offer?.Desc || line.Description,
    isQuoted: quote ? true : undefined,
  }
}

const offersByGoods = (offers: readonly Quote[]) => new Map(offers.map(offer => [offer.ProductID, offer]))

/**
 * Prices a bill for its customer: by the customer's type or, once one of the goods was quoted, all at wholesale.
 * A price that was typed or agreed stays. Goods without a price of the kind cost him what they cost everybody.
 */
export const pricedFor = ({ CustomerType }: ChosenCustomer, lines: readonly BillLine[], offers: readonly Quote[] = []) => {
  const byGoods = offersByGoods(offers)
  const isQuoted = lines.some(({ ProductID }) => quoteOf(byGoods.get(ProductID)))
  const field = isQuoted ? 'WholesalePrice' : listPrices[CustomerType]
  return lines.map(line => {
    const quoted = withQuote(line, byGoods.get(line.ProductID))
    if (isFixed(line)) return quoted
    const priceIn = (list: typeof field) => quoted[list] || quoted.RetailPrice || line.price
    return withMoney({ ...quoted, price: priceIn(field), unmovedPrice: isQuoted ? priceIn(listPrices[CustomerType]) : undefined })
  })
}

const hasQuoted = (lines: readonly BillLine[]) => lines.some(({ isQuoted }) => isQuoted)

/**
 * What is left of the lines `before`. With the last goods that were quoted goes what they did to the others,
 * but for prices that were typed or saved.
 */
export const movedBack = (before: readonly BillLine[], left: BillLine[]) => {
  if (!hasQuoted(before) || hasQuoted(left)) return left
  return left.map(line => line.unmovedPrice === undefined || isFixed(line) || line.saved?.price === line.price
    ? line
    : withMoney({ ...line, price: line.unmovedPrice }))
}

/** A customer as reservations price their goods: at wholesale until it is known whose they are. */
export const reserving = (customer: ChosenCustomer): ChosenCustomer =>
  isStoredCustomer(customer) ? customer : { CustomerID: 0, Name: '', CustomerType: 1 }

/** Only goods that were quoted change their price: the others keep what a template gave them. */
export const quotedOnly = (lines: readonly BillLine[], offers: readonly Quote[]) => {
  const byGoods = offersByGoods(offers)
  return lines.map(line => {
    const offer = byGoods.get(line.ProductID)
    return withMoney({ ...withQuote(line, offer), price: quoteOf(offer) || line.price })
  })
}

/**
 * What a new customer begins with: neither a remark that came with the last one's quote nor,
 * unless it was `agreed` with him too, a price that stays.
 */
export const unpriced = (line: BillLine, agreed = false): BillLine =>
  ({ ...line, PriceType: agreed && isFixed(line) ? 1 : 2, isAgreed: false, Description: line.copyDesc })

/** How many of each goods the lines hold, whatever they cost there. */
export const countsOf = (lines: readonly SourceLine[]) => {
  const counts = new Map<number, number>()
  for (const { ProductID, count } of lines) counts.set(ProductID, sum([counts.get(ProductID), count]))
  return counts
}

/** How many more of some goods a document holds than `before` it was edited; below zero there are fewer. */
export const changeOf = (items: readonly SourceLine[], before: readonly Pick<OrderLine, 'ProductID' | 'Amount'>[]) => {
  const [counts, countsBefore] = [countsOf(items), amountsOf(before)]
  return (ProductID: number) => sum([counts.get(ProductID), -(countsBefore.get(ProductID) ?? 0)])
}

/** Where goods stand in the cart once, whatever they cost. */
export interface Single {
  countsOnly?: boolean
  isOffer?: boolean
}

/**
 * The line that grows when there is more of some goods: the last one that is paid, since nobody gets the same at two prices unasked.
 * Pieces that were given away count only where prices don't matter, or the goods have none yet.
 */
export const heldLine = <Line extends CartLine>(lines: readonly Line[], goods: CartLine, { countsOnly, isOffer }: Single = {}) => {
  const own = lines.filter(({ ProductID }) => ProductID === goods.ProductID)
  return own.findLast(({ price }) => price > 0) ?? (countsOnly || isOffer || !goods.price ? own.at(-1) : undefined)
}

/** One more of the scanned goods, with the stock they have now. */
export const scanned = (lines: readonly BillLine[], goods: CartLine) => {
  const held = heldLine(lines, goods)
  const stocked = lines.map(line => {
    if (line.ProductID !== goods.ProductID) return line
    return { ...line === held ? withMoney({ ...line, count: sum([line.count, 1]) }) : line, Amount: goods.Amount }
  })
  return held ? stocked : [...stocked, ...taken([goods])]
}

/**
 * One more of the scanned goods comes back, from the first line of their document that has some left, and from gifts last;
 * nothing if none has.
 */
export const broughtBack = (lines: readonly BillLine[], source: readonly CartLine[], { ProductID }: Pick<CartLine, 'ProductID'>) => {
  const goodsIn = <Line extends CartLine>(all: readonly Line[]) =>
    all
      .filter(line => line.ProductID === ProductID)
      .map(line => ({ ProductID, Spec: line.Spec, Price: line.price, Amount: line.count, line }))
  const left = withoutGoods(goodsIn(source), goodsIn(lines))
  const from = left.find(({ Price }) => Price > 0) ?? left[0]
  if (!from) return undefined
  const more = Math.min(1, from.Amount)
  const back = lines.find(line => line.ProductID === ProductID && line.Spec === from.Spec && line.price === from.Price)
  if (!back) return [...lines, ...taken([{ ...from.line, count: more }])]
  return lines.map(line => line === back ? withMoney({ ...line, count: sum([line.count, more]) }) : line)
}

/**
 * What stands in the line editor after a keystroke: the amount follows count and price, the price follows the amount.
 * `usualCount` counts while no quantity is typed.
 */
export const retyped = (line: BillLine, change: Partial<BillLine>, usualCount = 1): BillLine => {
  const next = { ...line, ...change }
  if (change.Description !== undefined) next.copyDesc = change.Description
  if (change.price !== undefined || change.goodsMoney !== undefined) next.PriceType = 1
  if (change.goodsMoney !== undefined) next.price = next.goodsMoney / (next.count || usualCount)
  else if (change.price !== undefined || change.count !== undefined) next.goodsMoney = amountOf(next)
  return next
}

/**
 * The lines of a document as somebody else has left them, with what a person changed, added and struck out in the ones before.
 * Their stock may have been read anew meanwhile: nobody has typed that.
 */
export const mergedLines = (today: readonly BillLine[], { loaded, typed }: Typed<readonly BillLine[]>) => {
  // Once the last line of a document is deleted, the server gives its number to the next new one.
  const sameIn = (lines: readonly BillLine[], { OrderProductID, ProductID }: BillLine) =>
    lines.find(line => OrderProductID && line.OrderProductID === OrderProductID && line.ProductID === ProductID)
  const kept = today.flatMap(line => {
    const [before, after] = [sameIn(loaded, line), sameIn(typed, line)]
    if (!before) return [line]
    const { Amount, IsZeroStock } = line
    return after ? [withMoney({ ...withChanges(line, { loaded: before, typed: after }), Amount, IsZeroStock })] : []
  })
  // What was added here may stand there already: it was saved, and the answer got lost.
  const added = today.filter(line => !sameIn(loaded, line))
  const isSaved = ({ OrderProductID, ProductID, count, goodsMoney }: BillLine) =>
    !OrderProductID && added.some(line => line.ProductID === ProductID && line.count === count && line.goodsMoney === goodsMoney)
  // Goods that were struck out come back only for whoever has said how many he wants of them, of which kind or at what price.
  const isWanted = (line: BillLine, before: BillLine) =>
    line.count !== before.count || line.Spec !== before.Spec || line.PriceType === 1 && line.price !== before.price
  const entered = typed.filter(line => {
    const before = sameIn(loaded, line)
    return !sameIn(today, line) && !isSaved(line) && (!before || isWanted(line, before))
  })
  // Deleted lines that come back are new ones: other goods may have their number.
  return [...kept, ...entered.map(line => ({ ...line, OrderProductID: undefined }))]
}

/** Where money has no cents, amounts have two digits more. What was stored `before` may stay, or be lowered. */
export const isTooMuch = (amount: number, before = 0, limit = 100_000_000) =>
  amount > before && amount >= (isMoneyWhole() ? limit * 100 : limit)
export const tooMuch = txt('金额大于或等于1亿，超出界限')

/** How many of the goods a line may take: what is there, and what it took before it was edited. */
export const mostOf = ({ Amount = 0, OldAmount = 0 }: CartLine) => sum([Math.max(0, Amount), OldAmount])

/** Whether there is less of the goods than the line holds. */
export const isShort = (line: CartLine) => !line.IsZeroStock && line.Amount !== undefined && line.count > mostOf(line)

/** How many of a line's goods can come back beside the other lines. `source` is what they come back from; without it, any number. */
export const mostBack = ({ ProductID }: BillLine, others: readonly BillLine[], source: readonly SourceLine[]) => {
  const countOf = (lines: readonly SourceLine[]) =>
    sum(lines.filter(line => line.ProductID === ProductID).map(({ count }) => Math.abs(count)))
  const most = countOf(source)
  return most ? sum([most, -countOf(others)]) : Infinity
}

/** Why an edited line can't be taken; nothing when it can. */
export const lineRefusal = (line: BillLine, others: readonly BillLine[], source: readonly SourceLine[]) => {
  if (Math.abs(line.count) > mostBack(line, others, source)) return txt('siml_货品超过销售单中数量')
  if (!line.count) return txt('数量请输入非零值')
  if (isTooMuch(line.goodsMoney, line.saved?.goodsMoney)) return tooMuch
  return undefined
}
