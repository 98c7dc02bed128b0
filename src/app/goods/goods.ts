import type { Brand, Product, ProductComponent, ProductType, Unit } from '#model/goods.ts'
import type { ScrapOrder, StockInOutItem } from '#model/stock.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import { isolatedTxt, factsTxt, textOverflow } from '#src/app/language.ts'
import { formatNumber } from '#src/utils/numbers.ts'

/** A product that one page passes to another. */
export interface ProductFromPage extends Product {
  isDel?: boolean
}

/** A line of a stock check. `depositCount` is the stock in the system, `realCount` what was counted. */
export interface CountedLine extends CartLine {
  depositCount: number
  realCount: number
  /** In milliseconds; missing = now. */
  countedAt?: number
  cost: number
  profitLossCount: string
  profitLossPrice: string
}

/** The name with the size, since many products are sold in several sizes. */
export const goodsName = ({ ProductName = '', Spec }: { ProductName?: string, Spec?: string }) =>
  isolatedTxt(Spec ? `${ProductName} ${isolatedTxt(Spec)}` : ProductName)

/** Shortens only the name, never the size. */
export const shortGoodsName = ({ ProductName, Spec }: { ProductName: string, Spec?: string }, maxNameLength: number) =>
  goodsName({ ProductName: textOverflow(ProductName, maxNameLength), Spec })

/** The size of a moved product. If the document has several sizes of it: all of them, each with its quantity. */
export const sizesTxt = ({ Spec, Sizes }: Pick<StockInOutItem, 'Spec' | 'Sizes'>) =>
  Sizes ? factsTxt(...Sizes.map(size => `${size.Spec || '-'} ×\u00a0${formatNumber(size.Amount)}`)) : Spec

/** Whether the stock is used up, below its minimum or above its maximum. Without a maximum (0), it is never out of range. */
export const isStockOutOfRange = ({ Amount, MinStock, MaxStock, IsZeroStock }: Product) =>
  !IsZeroStock && MaxStock !== 0 && (Amount <= 0 || Amount < MinStock || Amount > MaxStock)

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The chosen category. */
    productType: Pick<ProductType, 'ProductTypeID' | 'ProductTypeName'>
    unit: Pick<Unit, 'UnitID' | 'UnitName'>
    selectBrandItem: Pick<Brand, 'BrandID' | 'BrandName'>
    /** The category that is being edited. */
    currentProductType: ProductType
    /** The product that was opened from a list, after it was edited or deleted. */
    editProductDetail: ProductFromPage
    /** Values for the form of a new product, such as a copy of another one. */
    copyData: Partial<ProductFromPage>
    /** Hide costs and purchase prices on this phone. */
    hidePrice: boolean
    /** A document was saved, so the stock has changed. */
    toInventoryHasSave: boolean
    /** The saved loss that is opened, with its time as shown on the screen. */
    scrapOrderItem: Omit<ScrapOrder, 'Created'> & { Created: string }
    /** The product whose components are being edited. */
    componentProductID: number
    /** Whether the components were saved. */
    fromCompoment: boolean
    /** The product to assemble or take apart, with its components. */
    fromComponent: { product: [Product], componentList: ProductComponent[] }
    /** The product whose label is printed. */
    alonePrintItem: Product
    /** The product that is promoted. */
    ProductItem: Product & { SalePrice?: number }
    /** The pictures, as full URLs, and the text of a product's introduction, for the preview. */
    promotionOfferInfo: { currentImgArr: string[], Introduce: string }
  }
}
