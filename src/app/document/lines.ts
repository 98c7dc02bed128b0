import { priceFieldByType, type CustomerOffer } from '#model/customer.ts'
import type { OrderLine } from '#model/document.ts'
import { amountByProduct, withoutGoods } from '#model/returns.ts'
import type { LatestGoods } from '#src/app/goods/latestGoods.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { sum } from '#src/utils/compute.ts'
import { roundBillAmount, isMoneyWhole, twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import type { CartLine, SourceLine } from './cart.ts'
import type { BillLine } from './forms.ts'

/** What a line comes to: what it did when it was saved, as long as quantity and price are those, or its share of what was reserved. */
const goodsMoneyOf = ({ count, price, saved, reserved }: Pick<CartLine, 'count' | 'price' | 'saved' | 'reserved'>) => {
  if (saved?.count === count && saved.price === price) return saved.goodsMoney
  if (reserved?.price !== price || count > reserved.count) return roundBillAmount(price * count)
  return reserved.count === count ? reserved.goodsMoney : roundBillAmount(reserved.goodsMoney * count / reserved.count)
}

/** A line with its amount. The price keeps its fraction, so that an amount typed by hand comes out the same again. */
export const withGoodsMoney = <T extends CartLine>(line: T): T & BillLine => {
  const [count, price] = [twoDecimal(Number(line.count), 4), Number(line.price)]
  return { ...line, count, price, goodsMoney: goodsMoneyOf({ ...line, count, price }) }
}

/** Lines as they come onto a bill: they remember the goods' own prices and remark, before a customer's lie over them. */
export const toBillLines = (cart: readonly CartLine[]) => cart.map(line => withGoodsMoney({
  ...line,
  copyDesc: line.copyDesc ?? line.Description,
  oldRetailPrice: line.oldRetailPrice ?? line.RetailPrice,
  oldWholesalePrice: line.oldWholesalePrice ?? line.WholesalePrice,
}))

/** A line with the stock, unit and own prices of its goods as they are now; what was agreed for it stays. */
export const withLatestGoods = (line: BillLine, goods: LatestGoods | undefined): BillLine => {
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
export const hasTypedPrice = ({ PriceType, price }: CartLine) => PriceType === 1 && price > 0
/** Whether the line stays as it is when the bill is priced anew: somebody has said on this page, or agreed before, what it costs. */
const hasFixedPrice = ({ PriceType, isAgreed }: CartLine) => PriceType === 1 || isAgreed

/** What a customer was promised for one goods. */
export type Quote = Pick<CustomerOffer, 'ProductID' | 'RetailPrice' | 'WholesalePrice' | 'Desc'>

const quotedPrice = (offer: Quote | undefined) => offer && (offer.WholesalePrice || offer.RetailPrice)

/** The goods' own prices, under what the customer was quoted. A quote of 0 is only a remark. */
const withQuote = (line: BillLine, offer: Quote | undefined): BillLine => {
  const quote = quotedPrice(offer)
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
export const priceLinesFor = ({ CustomerType }: ChosenCustomer, lines: readonly BillLine[], offers: readonly Quote[] = []) => {
  const byGoods = offersByGoods(offers)
  const isQuoted = lines.some(({ ProductID }) => quotedPrice(byGoods.get(ProductID)))
  const field = isQuoted ? 'WholesalePrice' : priceFieldByType[CustomerType]
  return lines.map(line => {
    const quoted = withQuote(line, byGoods.get(line.ProductID))
    if (hasFixedPrice(line)) return quoted
    const priceIn = (list: typeof field) => quoted[list] || quoted.RetailPrice || line.price
    return withGoodsMoney(
      { ...quoted, price: priceIn(field), unmovedPrice: isQuoted ? priceIn(priceFieldByType[CustomerType]) : undefined },
    )
  })
}

const hasQuoted = (lines: readonly BillLine[]) => lines.some(({ isQuoted }) => isQuoted)

/**
 * What is left of the lines `before`. With the last goods that were quoted goes what they did to the others,
 * but for prices that were typed or saved.
 */
export const restoreUnquotedPrices = (before: readonly BillLine[], left: BillLine[]) => {
  if (!hasQuoted(before) || hasQuoted(left)) return left
  return left.map(line => line.unmovedPrice === undefined || hasFixedPrice(line) || line.saved?.price === line.price
    ? line
    : withGoodsMoney({ ...line, price: line.unmovedPrice }))
}

/** A customer as reservations price their goods: at wholesale until it is known whose they are. */
export const customerForReservation = (customer: ChosenCustomer): ChosenCustomer =>
  isStoredCustomer(customer) ? customer : { CustomerID: 0, Name: '', CustomerType: 1 }

/** Only goods that were quoted change their price: the others keep what a template gave them. */
export const repriceQuotedLines = (lines: readonly BillLine[], offers: readonly Quote[]) => {
  const byGoods = offersByGoods(offers)
  return lines.map(line => {
    const offer = byGoods.get(line.ProductID)
    return withGoodsMoney({ ...withQuote(line, offer), price: quotedPrice(offer) || line.price })
  })
}

/**
 * What a new customer begins with: neither a remark that came with the last one's quote nor,
 * unless it was `agreed` with him too, a price that stays.
 */
export const resetLinePricing = (line: BillLine, agreed = false): BillLine =>
  ({ ...line, PriceType: agreed && hasFixedPrice(line) ? 1 : 2, isAgreed: false, Description: line.copyDesc })

/** How many of each goods the lines hold, whatever they cost there. */
export const countsByProduct = (lines: readonly SourceLine[]) => {
  const counts = new Map<number, number>()
  for (const { ProductID, count } of lines) counts.set(ProductID, sum([counts.get(ProductID), count]))
  return counts
}

/** How many more of some goods a document holds than `before` it was edited; below zero there are fewer. */
export const countChanges = (items: readonly SourceLine[], before: readonly Pick<OrderLine, 'ProductID' | 'Amount'>[]) => {
  const [counts, countsBefore] = [countsByProduct(items), amountByProduct(before)]
  return (ProductID: number) => sum([counts.get(ProductID), -(countsBefore.get(ProductID) ?? 0)])
}

/** Where goods stand in the cart once, whatever they cost. */
export interface CartMode {
  countsOnly?: boolean
  isOffer?: boolean
}

/**
 * The line that grows when there is more of some goods: the last one that is paid, since nobody gets the same at two prices unasked.
 * Pieces that were given away count only where prices don't matter, or the goods have none yet.
 */
export const findLineToIncrease = <Line extends CartLine>(
  lines: readonly Line[], goods: CartLine, { countsOnly, isOffer }: CartMode = {},
) => {
  const own = lines.filter(({ ProductID }) => ProductID === goods.ProductID)
  return own.findLast(({ price }) => price > 0) ?? (countsOnly || isOffer || !goods.price ? own.at(-1) : undefined)
}

/** One more of the scanned goods, with the stock they have now. */
export const addScannedLine = (lines: readonly BillLine[], goods: CartLine) => {
  const held = findLineToIncrease(lines, goods)
  const stocked = lines.map(line => {
    if (line.ProductID !== goods.ProductID) return line
    return { ...line === held ? withGoodsMoney({ ...line, count: sum([line.count, 1]) }) : line, Amount: goods.Amount }
  })
  return held ? stocked : [...stocked, ...toBillLines([goods])]
}

/**
 * One more of the scanned goods comes back, from the first line of their document that has some left, and from gifts last;
 * nothing if none has.
 */
export const addReturnedGoods = (lines: readonly BillLine[], source: readonly CartLine[], { ProductID }: Pick<CartLine, 'ProductID'>) => {
  const goodsIn = <Line extends CartLine>(all: readonly Line[]) =>
    all
      .filter(line => line.ProductID === ProductID)
      .map(line => ({ ProductID, Spec: line.Spec, Price: line.price, Amount: line.count, line }))
  const left = withoutGoods(goodsIn(source), goodsIn(lines))
  const from = left.find(({ Price }) => Price > 0) ?? left[0]
  if (!from) return undefined
  const more = Math.min(1, from.Amount)
  const back = lines.find(line => line.ProductID === ProductID && line.Spec === from.Spec && line.price === from.Price)
  if (!back) return [...lines, ...toBillLines([{ ...from.line, count: more }])]
  return lines.map(line => line === back ? withGoodsMoney({ ...line, count: sum([line.count, more]) }) : line)
}

/**
 * What stands in the line editor after a keystroke: the amount follows count and price, the price follows the amount.
 * `usualCount` counts while no quantity is typed.
 */
export const applyTypedChange = (line: BillLine, change: Partial<BillLine>, usualCount = 1): BillLine => {
  const next = { ...line, ...change }
  if (change.Description !== undefined) next.copyDesc = change.Description
  if (change.price !== undefined || change.goodsMoney !== undefined) next.PriceType = 1
  if (change.goodsMoney !== undefined) next.price = next.goodsMoney / (next.count || usualCount)
  else if (change.price !== undefined || change.count !== undefined) next.goodsMoney = goodsMoneyOf(next)
  return next
}

/**
 * The lines of a document as somebody else has left them, with what a person changed, added and struck out in the ones before.
 * Their stock may have been read anew meanwhile: nobody has typed that.
 */
export const mergedLines = (latest: readonly BillLine[], { loaded, typed }: LocalEdit<readonly BillLine[]>) => {
  // Once the last line of a document is deleted, the server gives its number to the next new one.
  const sameIn = (lines: readonly BillLine[], { OrderProductID, ProductID }: BillLine) =>
    lines.find(line => OrderProductID && line.OrderProductID === OrderProductID && line.ProductID === ProductID)
  const kept = latest.flatMap(line => {
    const [before, after] = [sameIn(loaded, line), sameIn(typed, line)]
    if (!before) return [line]
    const { Amount, IsZeroStock } = line
    return after ? [withGoodsMoney({ ...applyEdit(line, { loaded: before, typed: after }), Amount, IsZeroStock })] : []
  })
  // What was added here may stand there already: it was saved, and the answer got lost.
  const added = latest.filter(line => !sameIn(loaded, line))
  const isSaved = ({ OrderProductID, ProductID, count, goodsMoney }: BillLine) =>
    !OrderProductID && added.some(line => line.ProductID === ProductID && line.count === count && line.goodsMoney === goodsMoney)
  // Goods that were struck out come back only for whoever has said how many he wants of them, of which kind or at what price.
  const isWanted = (line: BillLine, before: BillLine) =>
    line.count !== before.count || line.Spec !== before.Spec || line.PriceType === 1 && line.price !== before.price
  const entered = typed.filter(line => {
    const before = sameIn(loaded, line)
    return !sameIn(latest, line) && !isSaved(line) && (!before || isWanted(line, before))
  })
  // Deleted lines that come back are new ones: other goods may have their number.
  return [...kept, ...entered.map(line => ({ ...line, OrderProductID: undefined }))]
}

/** Where money has no cents, amounts have two digits more. What was stored `before` may stay, or be lowered. */
export const isTooMuch = (amount: number, before = 0, limit = 100_000_000) =>
  amount > before && amount >= (isMoneyWhole() ? limit * 100 : limit)
export const tooMuchText = txt('金额大于或等于1亿，超出界限')

/** How many of the goods a line may take: what is there, and what it took before it was edited. */
export const maxLineCount = ({ Amount = 0, OldAmount = 0 }: CartLine) => sum([Math.max(0, Amount), OldAmount])

/** Whether there is less of the goods than the line holds. */
export const isBeyondStock = (line: CartLine) => !line.IsZeroStock && line.Amount !== undefined && line.count > maxLineCount(line)

/** How many of a line's goods can come back beside the other lines. `source` is what they come back from; without it, any number. */
export const maxReturnCount = ({ ProductID }: BillLine, others: readonly BillLine[], source: readonly SourceLine[]) => {
  const countOf = (lines: readonly SourceLine[]) =>
    sum(lines.filter(line => line.ProductID === ProductID).map(({ count }) => Math.abs(count)))
  const most = countOf(source)
  return most ? sum([most, -countOf(others)]) : Infinity
}

/** Why an edited line can't be taken; nothing when it can. */
export const lineRefusal = (line: BillLine, others: readonly BillLine[], source: readonly SourceLine[]) => {
  if (Math.abs(line.count) > maxReturnCount(line, others, source)) return txt('siml_货品超过销售单中数量')
  if (!line.count) return txt('数量请输入非零值')
  if (isTooMuch(line.goodsMoney, line.saved?.goodsMoney)) return tooMuchText
  return undefined
}
