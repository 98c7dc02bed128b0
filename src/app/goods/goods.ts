import type { Brand, Product, ProductComponent, ProductType, Unit } from '#model/goods.ts'
import type { ScrapOrder, StockInOutItem } from '#model/stock.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import { isolatedTxt, factsTxt, textOverflow } from '#src/app/language.ts'
import { formatNumber } from '#src/utils/numbers.ts'

/** Goods as their pages hand them on. */
export interface ProductFromPage extends Product {
  /** They were deleted. */
  isDel?: boolean
}

/** Goods on their way to a stock check: what the books say, and what was counted. */
export interface CountedLine extends CartLine {
  depositCount: number
  realCount: number
  /** When, in milliseconds; missing = now. */
  countedAt?: number
  cost: number
  profitLossCount: string
  profitLossPrice: string
}

/** Goods by name and size: some are sold in several. */
export const goodsName = ({ ProductName = '', Spec }: { ProductName?: string, Spec?: string }) =>
  isolatedTxt(Spec ? `${ProductName} ${isolatedTxt(Spec)}` : ProductName)

/** The same where there is little room: the name is cut, never the size. */
export const shortGoodsName = ({ ProductName, Spec }: { ProductName: string, Spec?: string }, characters: number) =>
  goodsName({ ProductName: textOverflow(ProductName, characters), Spec })

/** The size of goods that move; of several, how many in each. */
export const sizesTxt = ({ Spec, Sizes }: Pick<StockInOutItem, 'Spec' | 'Sizes'>) =>
  Sizes ? factsTxt(...Sizes.map(size => `${size.Spec || '-'} ×\u00a0${formatNumber(size.Amount)}`)) : Spec

/** Whether the stock has left the bounds that were set for it. */
export const isStockOutOfRange = ({ Amount, MinStock, MaxStock, IsZeroStock }: Product) =>
  !IsZeroStock && MaxStock !== 0 && (Amount <= 0 || Amount < MinStock || Amount > MaxStock)

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** What was chosen for goods: a category, a unit, a brand. */
    productType: Pick<ProductType, 'ProductTypeID' | 'ProductTypeName'>
    unit: Pick<Unit, 'UnitID' | 'UnitName'>
    selectBrandItem: Pick<Brand, 'BrandID' | 'BrandName'>
    /** The category that is edited. */
    currentProductType: ProductType
    /** What became of the goods whose record was looked at. */
    editProductDetail: ProductFromPage
    /** New goods start as a copy of these, or with what is known of them. */
    copyData: Partial<ProductFromPage>
    /** Lists and records show no cost and purchase prices. */
    hidePrice: boolean
    /** A document was saved: the stock is another one. */
    toInventoryHasSave: boolean
    /** A saved loss that is looked at; it was entered at a time as people read it. */
    scrapOrderItem: Omit<ScrapOrder, 'Created'> & { Created: string }
    /** The goods whose components are put together, and whether that was saved. */
    componentProductID: number
    fromCompoment: boolean
    /** Goods to assemble, or to take apart. */
    fromComponent: { product: [Product], componentList: ProductComponent[] }
    /** The goods whose label is printed. */
    alonePrintItem: Product
    /** The goods that a promotion is about. */
    ProductItem: Product & { SalePrice?: number }
    /** The pictures of an introduction, as whole addresses, and its text. */
    promotionOfferInfo: { currentImgArr: string[], Introduce: string }
  }
}
