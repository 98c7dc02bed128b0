import type { Product } from '#model/goods.ts'
import type { Returnable } from '#model/returns.ts'
import type { ChosenUser } from '#src/app/parties/chosenParties.ts'

type Goods = Pick<Product, 'ProductID' | 'ProductName' | 'ProductPic' | 'BarCode' | 'Spec' | 'UnitID'>
type GoodsPrices = Pick<Product, 'RetailPrice' | 'WholesalePrice' | 'AgentPrice' | 'PurchaseCost' | 'LastPaid' | 'UnitCost'>
type GoodsStock = Pick<Product, 'Amount' | 'MinStock' | 'MaxStock' | 'IsZeroStock'>

/** One line of a cart. `Amount` is the stock of the goods, as their record has it; `count` is the quantity. */
export interface CartLine extends Goods, Partial<GoodsPrices>, Partial<GoodsStock> {
  count: number
  /** Up to four decimals. */
  price: number
  /** What the line comes to; pages that take a cart work it out. */
  goodsMoney?: number
  /** The unit's name. */
  unitName?: string
  /** The line's remark, and what it was when the picker gave it. */
  Description?: string
  copyDesc?: string
  /** The goods' own prices; `RetailPrice` and `WholesalePrice` may hold what a customer was quoted. */
  oldRetailPrice?: number
  oldWholesalePrice?: number
  /** The customer was promised their price: all others on his bill stand at wholesale then. */
  isQuoted?: true
  /** What they cost him else, where goods that were quoted have moved them to wholesale. */
  unmovedPrice?: number
  /** Where the price came from: 1 typed on this page, 2 retail, 3 wholesale, 4 agent. */
  PriceType?: 1 | 2 | 3 | 4
  /** It came with a saved document, and is none of the goods' own: it stays, as a typed one does. */
  isAgreed?: boolean
  /** The line's number in a saved document, and how many it held there. */
  OrderProductID?: number
  OldAmount?: number
  /** What it came to when it was saved, and for what, with its remark and that of its goods. */
  saved?: { count: number, price: number, goodsMoney: number, Description?: string, copyDesc?: string }
  /** What is left of a reserved line, and what that comes to: the parts in which it goes out share it. */
  reserved?: { count: number, price: number, goodsMoney: number }
}

export interface CartSummary {
  count: number
  money: number
  /** The price of the goods that were changed last. */
  price?: number
}

/** What a document held from which goods come back. */
export type SourceLine = Pick<CartLine, 'ProductID' | 'count'>

/** What a return knows of the sale or the purchase that it starts from. */
export interface ReturnStart {
  SalesOrderID?: number
  PurchaseOrderID?: number
  WarehouseID: number
  returnable: Returnable
  /** Whose sale it was. */
  OperatorID?: number
  seller?: ChosenUser
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** A cart on its way to the goods picker, and back. */
    shoppingArr: CartLine[]
    shopping: CartSummary
    /** A second cart of the same page, such as the goods that an assembly yields. */
    newShoppingArr: CartLine[]
    /** How the return of a document's goods begins. */
    returnStart: ReturnStart
    /** The goods picker was closed since. */
    selectBack: boolean
    /** 1 = the page for new goods has saved some. */
    isAddSuccess: 0 | 1
    /** Which picker answered last: only a choice of customer prices the goods anew. */
    billingSource: 'customer' | 'goods'
    /** The template that the cart came from. */
    salesTemplateID: number
    reserveTemplateID: number
    /** A whole form as it was kept, in JSON. */
    templatevalue: string
    /** The goods whose bar code was scanned: billing starts with them. */
    barCodeProduct: Product
  }
}
