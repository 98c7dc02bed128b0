import { priceFieldByType, type CustomerOffer } from '#model/customer.ts'
import type { OrderLine } from '#model/document.ts'
import { sumAmountsByProduct, remainingLines } from '#model/returns.ts'
import type { LatestGoods } from '#src/app/goods/latestGoods.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { sum } from '#src/utils/compute.ts'
import { roundBillAmount, isMoneyWhole, twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import type { CartLine, SourceLine } from './cart.ts'
import type { BillLine } from './forms.ts'

/**
 * Quantity times price. But a saved line keeps its amount while both are the same, and part of a reserved line gets its
 * share of the reserved amount.
 */
const lineAmount = ({ count, price, saved, reserved }: Pick<CartLine, 'count' | 'price' | 'saved' | 'reserved'>) => {
  if (saved?.count === count && saved.price === price) return saved.goodsMoney
  if (reserved?.price !== price || count > reserved.count) return roundBillAmount(price * count)
  return reserved.count === count ? reserved.goodsMoney : roundBillAmount(reserved.goodsMoney * count / reserved.count)
}

/** Calculates the line's amount. The price isn't rounded: if it was calculated from an entered amount, it has to give that amount again. */
export const withGoodsMoney = <T extends CartLine>(line: T): T & BillLine => {
  const [count, price] = [twoDecimal(Number(line.count), 4), Number(line.price)]
  return { ...line, count, price, goodsMoney: lineAmount({ ...line, count, price }) }
}

/** Turns a cart into lines of a form. They remember the product's own prices and remark, which a customer's quote may replace. */
export const toBillLines = (cart: readonly CartLine[]) => cart.map(line => withGoodsMoney({
  ...line,
  copyDesc: line.copyDesc ?? line.Description,
  oldRetailPrice: line.oldRetailPrice ?? line.RetailPrice,
  oldWholesalePrice: line.oldWholesalePrice ?? line.WholesalePrice,
}))

/** Updates the stock, unit and list prices of the line's product; the line's own price stays. */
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

/** The price in the product's record, otherwise the price that was paid last; 0 if neither is known. */
export const buyingPrice = ({ PurchaseCost, LastPaid }: Pick<CartLine, 'PurchaseCost' | 'LastPaid'>) => PurchaseCost || LastPaid || 0

/** An entered 0 means a gift, so it doesn't count as a price. */
export const hasTypedPrice = ({ PriceType, price }: CartLine) => PriceType === 1 && price > 0
/** Manual and agreed prices stay when the lines are priced again. */
const hasTypedOrAgreedPrice = ({ PriceType, isAgreed }: CartLine) => PriceType === 1 || isAgreed

/** The price that a customer was promised for a product. */
export type Quote = Pick<CustomerOffer, 'ProductID' | 'RetailPrice' | 'WholesalePrice' | 'Desc'>

const quotedPrice = (offer: Quote | undefined) => offer && (offer.WholesalePrice || offer.RetailPrice)

/**
 * Replaces the product's prices by the customer's quote. Without a quote, the product's own prices come back. A quote with
 * price 0 only adds a remark.
 */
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

const quotesByProduct = (offers: readonly Quote[]) => new Map(offers.map(offer => [offer.ProductID, offer]))

/**
 * Prices the lines for a customer: by the customer's type, or all at wholesale as soon as one product has a quote. Typed and
 * agreed prices stay. A product without a price for this type costs its retail price.
 */
export const priceLinesFor = ({ CustomerType }: ChosenCustomer, lines: readonly BillLine[], offers: readonly Quote[] = []) => {
  const byGoods = quotesByProduct(offers)
  const isQuoted = lines.some(({ ProductID }) => quotedPrice(byGoods.get(ProductID)))
  const field = isQuoted ? 'WholesalePrice' : priceFieldByType[CustomerType]
  return lines.map(line => {
    const quoted = withQuote(line, byGoods.get(line.ProductID))
    if (hasTypedOrAgreedPrice(line)) return quoted
    const priceIn = (list: typeof field) => quoted[list] || quoted.RetailPrice || line.price
    return withGoodsMoney(
      { ...quoted, price: priceIn(field), unmovedPrice: isQuoted ? priceIn(priceFieldByType[CustomerType]) : undefined },
    )
  })
}

const hasQuotedLine = (lines: readonly BillLine[]) => lines.some(({ isQuoted }) => isQuoted)

/**
 * A quoted product moves all other lines to wholesale. Once the last quoted one is removed, the other lines get their usual
 * prices back, except for manual and saved prices.
 */
export const restorePricesIfNoQuoteLeft = (previousLines: readonly BillLine[], remaining: BillLine[]) => {
  if (!hasQuotedLine(previousLines) || hasQuotedLine(remaining)) return remaining
  return remaining.map(line => line.unmovedPrice === undefined || hasTypedOrAgreedPrice(line) || line.saved?.price === line.price
    ? line
    : withGoodsMoney({ ...line, price: line.unmovedPrice }))
}

/** Reservations use wholesale prices until a stored customer is chosen. */
export const pricingCustomerForReservation = (customer: ChosenCustomer): ChosenCustomer =>
  isStoredCustomer(customer) ? customer : { CustomerID: 0, Name: '', CustomerType: 1 }

/** Applies quotes to their own products only: the other lines keep the prices that a template gave them. */
export const repriceQuotedLines = (lines: readonly BillLine[], offers: readonly Quote[]) => {
  const byGoods = quotesByProduct(offers)
  return lines.map(line => {
    const offer = byGoods.get(line.ProductID)
    return withGoodsMoney({ ...withQuote(line, offer), price: quotedPrice(offer) || line.price })
  })
}

/**
 * Prepares a line for another customer: drops the remark from the last customer's quote, and the manual price unless it was
 * agreed with the new customer too (`keepsTypedPrice`).
 */
export const prepareLineForRepricing = (line: BillLine, keepsTypedPrice = false): BillLine =>
  ({ ...line, PriceType: keepsTypedPrice && hasTypedOrAgreedPrice(line) ? 1 : 2, isAgreed: false, Description: line.copyDesc })

export const countsByProduct = (lines: readonly SourceLine[]) => {
  const counts = new Map<number, number>()
  for (const { ProductID, count } of lines) counts.set(ProductID, sum([counts.get(ProductID), count]))
  return counts
}

/** Returns a function that says how many more pieces of a product there are than in `savedLines`; below 0 there are fewer. */
export const createCountChangeLookup = (items: readonly SourceLine[], savedLines: readonly Pick<OrderLine, 'ProductID' | 'Amount'>[]) => {
  const [counts, countsBefore] = [countsByProduct(items), sumAmountsByProduct(savedLines)]
  return (ProductID: number) => sum([counts.get(ProductID), -(countsBefore.get(ProductID) ?? 0)])
}

/** With either option, each product has only one line in the cart, whatever its price. */
export interface CartMode {
  countsOnly?: boolean
  isOffer?: boolean
}

/**
 * The line that grows when more of a product is added: its last line with a price, so that the customer doesn't pay two
 * prices by accident. A gift (price 0) grows only if prices don't matter, or if the product has no price.
 */
export const findLineToIncrease = <Line extends CartLine>(
  lines: readonly Line[], goods: CartLine, { countsOnly, isOffer }: CartMode = {},
) => {
  const productLines = lines.filter(({ ProductID }) => ProductID === goods.ProductID)
  return productLines.findLast(({ price }) => price > 0) ?? (countsOnly || isOffer || !goods.price ? productLines.at(-1) : undefined)
}

/** Adds one piece of a scanned product, and updates the stock on all its lines. */
export const addScannedLine = (lines: readonly BillLine[], goods: CartLine) => {
  const lineToIncrease = findLineToIncrease(lines, goods)
  const updated = lines.map(line => {
    if (line.ProductID !== goods.ProductID) return line
    return { ...line === lineToIncrease ? withGoodsMoney({ ...line, count: sum([line.count, 1]) }) : line, Amount: goods.Amount }
  })
  return lineToIncrease ? updated : [...updated, ...toBillLines([goods])]
}

/**
 * Adds one piece of a scanned product to a return. It comes from the first line in `source` that has some left, from gifts
 * last. Undefined if nothing is left to return.
 */
export const addPieceToReturn = (lines: readonly BillLine[], source: readonly CartLine[], { ProductID }: Pick<CartLine, 'ProductID'>) => {
  const goodsIn = <Line extends CartLine>(all: readonly Line[]) =>
    all
      .filter(line => line.ProductID === ProductID)
      .map(line => ({ ProductID, Spec: line.Spec, Price: line.price, Amount: line.count, line }))
  const returnable = remainingLines(goodsIn(source), goodsIn(lines))
  const sourceLine = returnable.find(({ Price }) => Price > 0) ?? returnable[0]
  if (!sourceLine) return undefined
  const addedCount = Math.min(1, sourceLine.Amount)
  const returnedLine = lines.find(line => line.ProductID === ProductID && line.Spec === sourceLine.Spec && line.price === sourceLine.Price)
  if (!returnedLine) return [...lines, ...toBillLines([{ ...sourceLine.line, count: addedCount }])]
  return lines.map(line => line === returnedLine ? withGoodsMoney({ ...line, count: sum([line.count, addedCount]) }) : line)
}

/**
 * Recalculates a line after each key press: an entered quantity or price changes the amount, an entered amount changes the price.
 * `countIfEmpty` stands in for an empty quantity.
 */
export const applyTypedChange = (line: BillLine, change: Partial<BillLine>, countIfEmpty = 1): BillLine => {
  const next = { ...line, ...change }
  if (change.Description !== undefined) next.copyDesc = change.Description
  if (change.price !== undefined || change.goodsMoney !== undefined) next.PriceType = 1
  if (change.goodsMoney !== undefined) next.price = next.goodsMoney / (next.count || countIfEmpty)
  else if (change.price !== undefined || change.count !== undefined) next.goodsMoney = lineAmount(next)
  return next
}

/**
 * Two users have edited the same document: applies this user's changes to the latest lines. The latest stock always counts,
 * since it is never entered.
 */
export const mergedLines = (latest: readonly BillLine[], { loaded, typed }: LocalEdit<readonly BillLine[]>) => {
  // Compares the product as well: once a document's last line is deleted, the server may give its id to a new line.
  const sameIn = (lines: readonly BillLine[], { OrderProductID, ProductID }: BillLine) =>
    lines.find(line => OrderProductID && line.OrderProductID === OrderProductID && line.ProductID === ProductID)
  const merged = latest.flatMap(line => {
    const [before, after] = [sameIn(loaded, line), sameIn(typed, line)]
    if (!before) return [line]
    const { Amount, IsZeroStock } = line
    return after ? [withGoodsMoney({ ...applyEdit(line, { loaded: before, typed: after }), Amount, IsZeroStock })] : []
  })
  // If a reply got lost, lines that this user added may be saved already. They must not be added twice.
  const addedByOthers = latest.filter(line => !sameIn(loaded, line))
  const isSaved = ({ OrderProductID, ProductID, count, goodsMoney }: BillLine) =>
    !OrderProductID && addedByOthers.some(line => line.ProductID === ProductID && line.count === count && line.goodsMoney === goodsMoney)
  // A line that the other user removed comes back only if this user changed its quantity, size or price.
  const isWanted = (line: BillLine, before: BillLine) =>
    line.count !== before.count || line.Spec !== before.Spec || line.PriceType === 1 && line.price !== before.price
  const linesToAdd = typed.filter(line => {
    const before = sameIn(loaded, line)
    return !sameIn(latest, line) && !isSaved(line) && (!before || isWanted(line, before))
  })
  // Removed lines come back without their id: by now it may belong to another product.
  return [...merged, ...linesToAdd.map(line => ({ ...line, OrderProductID: undefined }))]
}

/**
 * In currencies without cents the limit is 100 times higher. The `savedAmount` of a document may stay or be lowered, even
 * above the limit.
 */
export const isAmountTooHigh = (amount: number, savedAmount = 0, limit = 100_000_000) =>
  amount > savedAmount && amount >= (isMoneyWhole() ? limit * 100 : limit)
export const tooMuchText = txt('金额大于或等于1亿，超出界限')

/** The available stock, plus what the saved line has already taken from it. */
export const maxLineCount = ({ Amount = 0, OldAmount = 0 }: CartLine) => sum([Math.max(0, Amount), OldAmount])

export const isBeyondStock = (line: CartLine) => !line.IsZeroStock && line.Amount !== undefined && line.count > maxLineCount(line)

/**
 * How many pieces a line may return in addition to the `others` of the same product. `source` is what was sold or bought; if
 * the product isn't in it, there is no limit.
 */
export const maxReturnCount = ({ ProductID }: BillLine, others: readonly BillLine[], source: readonly SourceLine[]) => {
  const countOf = (lines: readonly SourceLine[]) =>
    sum(lines.filter(line => line.ProductID === ProductID).map(({ count }) => Math.abs(count)))
  const sourceCount = countOf(source)
  return sourceCount ? sum([sourceCount, -countOf(others)]) : Infinity
}

/** Why an edited line can't be accepted; undefined if it can. */
export const editedLineRefusal = (line: BillLine, others: readonly BillLine[], source: readonly SourceLine[]) => {
  if (Math.abs(line.count) > maxReturnCount(line, others, source)) return txt('siml_货品超过销售单中数量')
  if (!line.count) return txt('数量请输入非零值')
  if (isAmountTooHigh(line.goodsMoney, line.saved?.goodsMoney)) return tooMuchText
  return undefined
}
