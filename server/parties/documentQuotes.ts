import { isWalkIn, priceFieldByType, type CustomerType } from '#model/customer.ts'
import type { OrderLine } from '#model/document.ts'
import type { Product } from '#model/goods.ts'
import { round } from '#model/rounding.ts'
import type { StoreContext } from '#server/ledger/movements.ts'
import { requireCustomer } from '#server/parties/customers.ts'
import { currentQuotesSql, type OfferRow } from '#server/parties/currentQuotes.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

/** A sale or a reservation. */
interface PricedDocument {
  Kind: 'XSD' | 'XSDD'
  OrderID: number
  CustomerID: number
  Created: string
  lines: readonly Pick<OrderLine, 'ProductID' | 'Price' | 'IsTyped'>[]
}

const quoteSource = ({ Kind, OrderID }: PricedDocument) => Kind + OrderID

/** The price of each product: the last line counts, but not gifts, whose price is 0. */
const pricedLinesByProduct = ({ lines }: PricedDocument) => new Map(
  lines.filter(({ Price }) => Price > 0).map(line => [line.ProductID, { ...line, Price: round(line.Price, 4) }]),
)

/**
 * Whether the customer got another quote or price for the product after this sale was entered. Then an edit of the sale
 * doesn't change the quote any more.
 */
const hasNewerPrice = ({ db, StoreID }: StoreContext, order: PricedDocument, ProductID: number) => order.Kind === 'XSD' && db.get(`
  select 1 from customeroffer where StoreID = ?1 and TargetID = ?2 and ProductID = ?3 and Source <> ?4 and Created > ?5
  union all
  select 1 from salesorder join saleorderproduct using (StoreID, OrderID)
  where StoreID = ?1 and CustomerID = ?2 and OrderID > ?6 and ProductID = ?3 and Price > 0`,
StoreID, order.CustomerID, ProductID, quoteSource(order), order.Created, order.OrderID) !== undefined

/**
 * Finds the prices in `order` that `other`, the same document before or after an edit, doesn't have. If `other` has another
 * customer, all prices count. Leaves out products for which the customer has got a newer quote or price.
 */
const findChangedPrices = (context: StoreContext, order: PricedDocument, other?: PricedDocument) => {
  const prices = other?.CustomerID === order.CustomerID ? pricedLinesByProduct(other) : undefined
  return [...pricedLinesByProduct(order).values()].filter(({ ProductID, Price }) =>
    prices?.get(ProductID)?.Price !== Price && !hasNewerPrice(context, order, ProductID))
}

/**
 * Removes the quotes that a document gave its customer, except for prices that are still in `current`.
 * The quotes before the removed ones count again.
 */
export const removeQuotesOfDocument = (context: StoreContext, before: PricedDocument, current?: PricedDocument) => {
  const { db, StoreID } = context
  if (isWalkIn(before.CustomerID)) return
  for (const { ProductID } of findChangedPrices(context, before, current)) {
    const quote = [StoreID, before.CustomerID, ProductID, quoteSource(before)]
    db.run('delete from customeroffer where StoreID = ? and TargetID = ? and ProductID = ? and Source = ?', ...quote)
    db.run(`update customeroffer set EndedBy = '' where StoreID = ? and TargetID = ? and ProductID = ? and EndedBy = ?`, ...quote)
  }
}

/** The list price for a type of customer; the retail price if the product has no price for this type. */
const findListPrice = ({ db, StoreID }: Call, ProductID: number, type: CustomerType) => {
  const price = db.get<Pick<Product, 'RetailPrice' | 'WholesalePrice' | 'AgentPrice'>>(
    'select RetailPrice, WholesalePrice, AgentPrice from product where StoreID = ? and ProductID = ?', StoreID, ProductID)
  return price && (price[priceFieldByType[type]] || price.RetailPrice)
}

/**
 * Saves prices that were entered on a document as quotes for its customer, if the store has switched this on. The list
 * price isn't saved but ends a quote: the customer then pays the current list price. Prices that the reservation of a
 * delivery already had (`reserved`) don't count, since they were agreed on earlier.
 */
export const saveTypedPricesAsQuotes = (call: Call, current: PricedDocument, before?: PricedDocument, reserved: PricedDocument['lines'] = []) => {
  const { db, StoreID, UserID } = call
  if (before) removeQuotesOfDocument(call, before, current)
  const { CustomerID: TargetID } = current
  if (isWalkIn(TargetID) || !db.get('select 1 from store where StoreID = ? and AutoUpCustomerOffer = 1', StoreID)) return
  const { CustomerType } = requireCustomer(call, TargetID)
  const Source = quoteSource(current)
  for (const { ProductID, Price: WholesalePrice, IsTyped } of findChangedPrices(call, current, before)) {
    const isListed = WholesalePrice === findListPrice(call, ProductID, CustomerType)
    // Phones with release 9 don't say whether a price was typed. For them, each price that isn't on the price list counts as typed.
    const isTyped = IsTyped ?? !(isListed || WholesalePrice === findListPrice(call, ProductID, 1))
    const isReserved = reserved.some(line => line.ProductID === ProductID && round(line.Price, 4) === WholesalePrice)
    const quote = db.get<OfferRow>(currentQuotesSql('TargetID = ?2 and ProductID = ?3 and Source <> ?4'), StoreID, TargetID, ProductID, Source)
    if (!isTyped || isReserved || quote?.WholesalePrice === WholesalePrice) continue
    if (isListed) {
      db.run(
        `update customeroffer set EndedBy = ? where StoreID = ? and TargetID = ? and ProductID = ? and EndedBy = ''`,
        Source, StoreID, TargetID, ProductID,
      )
    } else {
      db.insert('customeroffer', { StoreID, ProductID, TargetID, WholesalePrice, OperatorID: UserID, Created: stamp(call.now), Source })
    }
  }
}
