import { WalkInRetailCustomerID } from '#model/customer.ts'
import { txt } from '#src/utils/txt.ts'

/** For each kind of price the field of the product and the label before the price. */
export const priceKinds = txt({
  retail: { field: 'RetailPrice', label: '零' },
  wholesale: { field: 'WholesalePrice', label: '批' },
  agent: { field: 'AgentPrice', label: '代' },
  purchase: { field: 'PurchaseCost', label: '进' },
} as const)

export type PriceKind = keyof typeof priceKinds

/** How the product picker works for the page that opened it. */
export interface PickerMode {
  /** Undefined if only quantities are asked for. */
  prices?: PriceKind
  /** The customer whose quotes replace the usual prices. */
  customerID: number
  warehouseID: number
  /** 0 = all products; 1 = without those that have no stock tracking; 2 = without those that are sold out. */
  zero: 0 | 1 | 2
  /** The chosen products leave the warehouse. */
  takesStock: boolean
  /** The kind of document. The phone remembers for each kind which products are chosen often. */
  origin: string
  /** The cart is for a quote: each product has one line, with the quoted price. */
  isOffer: boolean
  /** The cart becomes a new quote. */
  startsOffer: boolean
  /** Only quantities matter. The cart shows no amount, and each product has one line, whatever its price. */
  countsOnly: boolean
}

const saleOrigins = ['sales_sale', 'sales_return', 'orderItem']

const findPriceKind = (column: string | undefined, from: string, isForCustomer: boolean): PriceKind | undefined => {
  if (column === '3') return undefined
  if (from === 'purchase') return 'purchase'
  if (column === '2') return isForCustomer ? 'agent' : 'purchase'
  return column === '1' ? 'wholesale' : 'retail'
}

/**
 * Reads how the picker works from the address of the page. If the previous page passed no cart, a purchase shows purchase
 * prices, and everything else retail prices.
 */
export const toPickerMode = (options: Readonly<Partial<Record<string, string>>>, hasCart: boolean): PickerMode => {
  const { from = '', fromPage, type, customerid, warehouseID } = options
  const startsOffer = options.formDetail === 'true'
  const isTransfer = fromPage === 'transfer'
  const isUsedUp = from === 'assemble' && warehouseID !== undefined && options.select === undefined
  const column = options.ischangePrice === 'true' ? '3' : hasCart || startsOffer ? type : undefined
  const prices = findPriceKind(column, from, customerid !== undefined || saleOrigins.includes(from))
  return {
    prices,
    customerID: Number(customerid ?? WalkInRetailCustomerID),
    warehouseID: Number(warehouseID ?? 0),
    zero: prices === 'purchase' ? 1 : from === 'sales_sale' || isTransfer ? 2 : 0,
    takesStock: from === 'sales_sale' || fromPage === 'purchaseReturn' || isTransfer || isUsedUp,
    origin: fromPage ?? from,
    isOffer: startsOffer || options.offered === 'true',
    startsOffer,
    countsOnly: !prices || options.fromSelectComponent === 'true',
  }
}
