import type { OfferProductQuery, QuotedProduct } from '#model/customer.ts'
import type {
  Brand, BrandQuery, Product, ProductComponent, ProductCostQuery, ProductIntroduction, ProductPage, ProductPageQuery, ProductPriceRow,
  ProductType, Unit,
} from '#model/goods.ts'
import type { Edited, Flag } from '#model/reply.ts'
import type { StockWarningQuery, StockWarningRow } from '#model/stat.ts'
import type {
  AssembleInfo, AssembleOrder, AssembleQuery, NewAssembleInfo, ProductCheckStock, ProductCheckStockDetail, ProductCheckStockInfo,
  ProductCheckStockQuery, ScrapOrderPage, ScrapOrderQuery,
} from '#model/stock.ts'
import { createCachedRead, sendAndDropCache, fetchAndStore } from '#src/datas/cache.ts'
import { compactDates } from '#src/datas/compactDates.ts'
import { del, get, post, put } from '#src/datas/http.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    productList: Product[]
    /** When the list was read, as YYYY-MM-DD hh:mm:ss. */
    getProductListTime: string
    productTypes: ProductType[]
    unitList: Unit[]
  }
}

export const httpProduct = {
  getProductListPageV2: (query: ProductPageQuery) => post<ProductPage>('/product/list/page/v2', query),
  getWarehouseGoodsList: (query: ProductPageQuery) => post<ProductPage>('/product/warehouse/list/page', query),
  /** Reads the further pages of a large list. The server does this in a separate process, so that other requests don't wait. */
  getWarehouseGoodsRest: (query: ProductPageQuery) => post<ProductPage>('/product/warehouse/list/rest', query),
  getProducts: createCachedRead('productList', '/products', 'getProductListTime'),
  getProductById: (productID: number) => get<Product>(`/product/${productID}`),
  createProduct: (product: Product) => sendAndDropCache('productList', post<number>('/product', product)),
  updateProduct: (product: Edited<Product>) => sendAndDropCache('productList', put('/product', product)),
  /** 205 = the product is in use; `Amount` is a code for the kind of record that uses it. */
  delProduct: (productID: number) => sendAndDropCache('productList', del(`/product/${productID}`)),
  updateIntroduce: (introduction: Edited<ProductIntroduction>) => put('/product/detail', introduction),
  postProductByBarcode: (code: string) => post<Product>('/productbybarcode', JSON.stringify(code)),
  /** 1 = some prices are lower than the product's cost. */
  postBelowCost: (lines: readonly { ProductID: number, Price: number }[]) => post<Flag>('/product/belowcost', lines),
  /** Returns the indexes of the lines whose price is lower than the product's cost. */
  postReservedBelowCost: (lines: readonly { ProductID: number, Price: number }[]) => post<number[]>('/product/belowcost/reserved', lines),
  postProductPrice: (productIDs: readonly number[]) => post<ProductPriceRow[]>('/ProductPrice', `'${productIDs.join(',')}'`),
  postProductDataSummarizingGet: (query: ProductCostQuery) => post<{ TotalCost: number }>('/ProductDataSummarizingGet', query),
  getOfferProductListPage: (query: OfferProductQuery) => post<QuotedProduct[]>('/product/offer/list/page', query),
  getStockwarninglist: (query: StockWarningQuery) => post<StockWarningRow[]>('/getstockwarninglist', query),

  getProductTypes: () => fetchAndStore('productTypes', get('/producttypes')),
  /** -201 = this level already has a category with the same name. Also for `updateProductType`. */
  createProductType: (type: ProductType) => post('/producttype', type),
  updateProductType: (type: Edited<ProductType>) => put('/producttype', type),
  delProductType: (typeID: number) => del(`/producttype/${typeID}`),

  /** Always reads from the server: if a colleague adds or renames a unit, the next document must show it. */
  getUnits: () => fetchAndStore('unitList', get('/units')),
  createUnit: (unit: Unit) => sendAndDropCache('unitList', post<number>('/unit', unit)),
  updateUnit: (unit: Unit) => sendAndDropCache('unitList', put('/unit', unit)),
  delUnit: (unitID: number) => sendAndDropCache('unitList', del(`/unit/${unitID}`)),

  getProductBrandPage: (query: BrandQuery) => post<Brand[]>('/product/brand/page', query),
  creatProductBrand: (brand: Omit<Brand, 'BrandID'>) => post<number>('/product/brand', brand),
  updateProductBrand: (brand: Edited<Brand>) => put<number>('/product/brand', brand),
  delProductBrand: (brandID: number) => del(`/product/brand/${brandID}`),

  getProductcomponents: (productID: number) => get<ProductComponent[]>(`/productcomponents/${productID}`),
  /** Replaces the whole bill of materials of a product. */
  creatProductcomponent: (components: readonly ProductComponent[]) => post('/productcomponent', components),
  creatProductassemble: (info: NewAssembleInfo) => sendAndDropCache('productList', post('/productassemble', info)),
  getProductassemblelogs: (query: AssembleQuery) => post<AssembleOrder[]>('/productassemblelogs', query),
  getProductassembleinfo: (assembleID: number) => get<AssembleInfo>(`/productassembleinfo/${assembleID}`),
  delProductassemblelog: (assembleID: number) => sendAndDropCache('productList', del(`/productassemblelog/${assembleID}`)),

  getProductCheckStockID: () => get<number>('/productcheckstockid'),
  postProductCheckStock: (info: ProductCheckStockInfo) => sendAndDropCache('productList', post('/productcheckstockpost', info)),
  getProductCheckDetail: (orderID: number) => get<ProductCheckStockDetail[]>(`/productcheckstockdetailsbyorderid/${orderID}`),
  delProductCheckOrder: (checkID: number) => sendAndDropCache('productList', del(`/productcheckstockdel/${checkID}`)),
  postProductCheckStockPageList: (query: ProductCheckStockQuery) => post<ProductCheckStock[]>('/productcheckstockpagelist', query),

  postProductScrapPageList: (query: ScrapOrderQuery) => post<ScrapOrderPage>('/scraporder/list', compactDates(query)),
}
