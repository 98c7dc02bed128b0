import type { Product } from '#model/goods.ts'
import type { Returnable } from '#model/returns.ts'
import type { ChosenUser } from '#src/app/parties/chosenParties.ts'

type Goods = Pick<Product, 'ProductID' | 'ProductName' | 'ProductPic' | 'BarCode' | 'Spec' | 'UnitID'>
type GoodsPrices = Pick<Product, 'RetailPrice' | 'WholesalePrice' | 'AgentPrice' | 'PurchaseCost' | 'LastPaid' | 'UnitCost'>
type GoodsStock = Pick<Product, 'Amount' | 'MinStock' | 'MaxStock' | 'IsZeroStock'>

/** `count` is the quantity in the cart, `Amount` the product's stock. */
export interface CartLine extends Goods, Partial<GoodsPrices>, Partial<GoodsStock> {
  count: number
  /** Up to four decimals. */
  price: number
  /** The line's amount. The page that takes over the cart calculates it. */
  goodsMoney?: number
  unitName?: string
  /** The line's remark. A customer's quote may replace it; `copyDesc` keeps the one from before. */
  Description?: string
  copyDesc?: string
  /** The product's own prices; `RetailPrice` and `WholesalePrice` may hold a customer's quote. */
  oldRetailPrice?: number
  oldWholesalePrice?: number
  /** The customer has a quote for this product, which moves all other lines to wholesale prices. */
  isQuoted?: true
  /** The price before another product's quote moved this line to wholesale. It comes back when no quoted product is left. */
  unmovedPrice?: number
  /** How the price was set: 1 = entered on this page, 2 = retail, 3 = wholesale, 4 = agent. */
  PriceType?: 1 | 2 | 3 | 4
  /** The saved price is none of the product's list prices, so it was agreed with the customer: repricing keeps it, like a manual one. */
  isAgreed?: boolean
  /** Id of the line in its saved document, and the quantity there. */
  OrderProductID?: number
  OldAmount?: number
  /** The line as it was saved; `copyDesc` is the product's own remark. */
  saved?: { count: number, price: number, goodsMoney: number, Description?: string, copyDesc?: string }
  /** The part of a reserved line that is still to be delivered. Several deliveries share its `goodsMoney`, so that they add up to it. */
  reserved?: { count: number, price: number, goodsMoney: number }
}

export interface CartSummary {
  count: number
  money: number
  /** Not used: a new offer stores the price of its first product here, and a stock check only passes it on. */
  price?: number
}

/** A product and its quantity in a document. In a `source`, the quantity is the most that a return may have. */
export type SourceLine = Pick<CartLine, 'ProductID' | 'count'>

/** The sale or purchase from which a return is started. */
export interface ReturnStart {
  SalesOrderID?: number
  PurchaseOrderID?: number
  WarehouseID: number
  returnable: Returnable
  /** The operator of the sale: the return belongs to them too. */
  OperatorID?: number
  seller?: ChosenUser
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The cart that a page passes to the product picker, and gets back from it. */
    shoppingArr: CartLine[]
    shopping: CartSummary
    /** The second cart of a page, such as the products that an assembly makes. */
    newShoppingArr: CartLine[]
    returnStart: ReturnStart
    /** Set by the product picker, so that the page below knows that the user comes back from there. */
    selectBack: boolean
    /** 1 = a product was saved on the page for new products. */
    isAddSuccess: 0 | 1
    /**
     * Set by the pickers of customers ('customer') and products ('goods'). If it is 'customer', the customer in `guestInfo`
     * was chosen from the list, so the products get new prices. Otherwise this customer was just created, and manual prices
     * stay.
     */
    billingSource: 'customer' | 'goods'
    /** Id of the template from which the cart was filled. */
    salesTemplateID: number
    reserveTemplateID: number
    /** A form that was saved as a template, as JSON. */
    templatevalue: string
    /** The product that was scanned on the home screen: the billing page begins with it. */
    barCodeProduct: Product
  }
}
