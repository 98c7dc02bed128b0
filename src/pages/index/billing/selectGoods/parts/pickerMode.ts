import { WalkInRetailCustomerID } from '#model/customer.ts'
import { txt } from '#src/utils/txt.ts'

/** What goods cost here, and the word before the price. */
export const priceKinds = txt({
  retail: { field: 'RetailPrice', label: '零' },
  wholesale: { field: 'WholesalePrice', label: '批' },
  agent: { field: 'AgentPrice', label: '代' },
  purchase: { field: 'PurchaseCost', label: '进' },
} as const)

export type PriceKind = keyof typeof priceKinds

/** What the page that opened the picker wants of it. */
export interface PickerMode {
  /** None where only quantities are asked for. */
  prices?: PriceKind
  /** Whose quotes lie over the prices. */
  customerID: number
  warehouseID: number
  /** 0 all goods, 1 only those that keep stock, 2 only those in stock. */
  zero: 0 | 1 | 2
  /** What is chosen leaves the stock. */
  takesStock: boolean
  /** Under which documents the goods were billed often. */
  origin: string
  /** The cart belongs to an offer to customers: goods stand in it once, at the price that is offered. */
  isOffer: boolean
  /** It becomes a new one. */
  startsOffer: boolean
  /** Only quantities matter: the cart has no sum, and goods stand in it once, whatever their price. */
  countsOnly: boolean
}

const saleOrigins = ['sales_sale', 'sales_return', 'orderItem']

const choosePriceKind = (column: string | undefined, from: string, isForCustomer: boolean): PriceKind | undefined => {
  if (column === '3') return undefined
  if (from === 'purchase') return 'purchase'
  if (column === '2') return isForCustomer ? 'agent' : 'purchase'
  return column === '1' ? 'wholesale' : 'retail'
}

/** Without a cart that was handed in, goods stand at their retail price. */
export const toPickerMode = (options: Readonly<Partial<Record<string, string>>>, hasCart: boolean): PickerMode => {
  const { from = '', fromPage, type, customerid, warehouseID } = options
  const startsOffer = options.formDetail === 'true'
  const isTransfer = fromPage === 'transfer'
  const isUsedUp = from === 'assemble' && warehouseID !== undefined && options.select === undefined
  const column = options.ischangePrice === 'true' ? '3' : hasCart || startsOffer ? type : undefined
  const prices = choosePriceKind(column, from, customerid !== undefined || saleOrigins.includes(from))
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
