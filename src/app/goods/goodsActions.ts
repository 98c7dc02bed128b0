import type { Product } from '#model/goods.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import { buyingPrice } from '#src/app/document/lines.ts'
import { toCountedLine } from '#src/app/goods/counting.ts'
import { fetchLatestProducts, type LatestGoods } from '#src/app/goods/latestGoods.ts'
import { openForResult } from '#src/app/pageResults.ts'
import { translateTxt } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { errorText } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showToast, whileLoading } from '#src/runtime/dialogs.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** Products that are no longer sold can't be bought or counted either. */
export const mayStartDocument = ({ Status }: Product, right: number) => Status && may(right)

/**
 * Reads the latest version of a product, then opens a new document with it. If the product was deleted or is no longer sold,
 * a notice says so.
 */
const createDocumentStarter = (open: (goods: LatestGoods) => void, onlyAvailable = false) => async ({ ProductID }: Pick<Product, 'ProductID'>) => {
  const reply = await whileLoading(translateTxt('加载中'), () => fetchLatestProducts([{ ProductID }], 0, onlyAvailable))
  const goods = reply.Data?.get(ProductID)
  if (goods?.Status) return open(goods)
  showToast(translateTxt(!reply.Data ? errorText(reply) : goods ? txt('当前货品已禁用') : txt('暂无此货品')))
}

/** Opens a page with a cart that has only this product. */
const openWithCart = (line: CartLine, summary: { count: number, money: number, price?: number }, url: Url) => {
  storage.set('shopping', summary)
  openForResult('shoppingArr', url, [line])
}

export const sell = createDocumentStarter(goods => {
  const price = goods.RetailPrice
  openWithCart({ ...goods, count: 1, price }, { count: 1, money: price }, '/pages/index/billing/billing?hover=0')
}, true)

export const buy = createDocumentStarter(goods => {
  const price = buyingPrice(goods)
  openWithCart({ ...goods, count: 1, price }, { count: 1, money: price }, '/pages/index/billing/billing?hover=1')
})

export const openLossForm = ({ ProductID, WarehouseID }: Product) =>
  navigateTo(pageUrl('/pages/goods/reportLoss/reportLoss', { productID: ProductID, warehouseID: WarehouseID }))

export const countStock = createDocumentStarter(goods => {
  storage.set('toInventoryHasSave', false)
  openWithCart(toCountedLine(goods, goods.unitName, []), { count: 0, money: 0 }, '/pages/detail/inventory/inventory')
})

/** `switchTab` is the kind of documents that the page shows first. */
export const openHistory = ({ ProductID, ProductName }: Product, switchTab?: number) =>
  navigateTo(pageUrl('/pages/goods/entryRecord/entryRecord', { id: ProductID, ProductName, switchTab }))

export const openComponents = ({ ProductID }: Product) =>
  openForResult(
    'componentProductID',
    pageUrl('/pages/assemble/setGoodParts/setGoodParts', { fromPage: 'product', productID: ProductID }),
    ProductID,
  )

/** Opens the page that assembles a product from its components (`zuhe`), or takes it apart (`chaifen`). */
export const openAssembly = async (goods: Product, to: 'zuhe' | 'chaifen') => {
  const reply = await httpProduct.getProductcomponents(goods.ProductID)
  if (reply.ret !== 200 || !reply.Data) return showToast(translateTxt(errorText(reply)))
  openForResult(
    'fromComponent',
    pageUrl('/pages/assemble/productassemble/productassemble', { to }),
    { product: [goods], componentList: reply.Data },
  )
}

export const openLabelPrintPage = (goods: Product) => {
  if (goods.BarCode) openForResult('alonePrintItem', '/pages/printBarcode/BarcodeSetting?aloneType=1', goods)
  else showToast(translateTxt('请先填写/生成条形码'))
}

/** Opens the form of a new product with the same values, except for number, bar code and stock. */
export const openCopyForm = (goods: Product) =>
  openForResult('copyData', '/pages/goods/crud/add', { ...goods, ProductID: 0, ProductNumber: '', BarCode: '', Amount: 0 })

export const openPromotionForm = (goods: Product, selectedImg: number) =>
  openForResult('ProductItem', pageUrl('/pages/goods/crud/promotionOffer', { ProductID: goods.ProductID, selectedImg }), goods)

/** Begins an offer of several products with this one. */
export const startOffer = createDocumentStarter(goods => {
  const { RetailPrice: price, WholesalePrice } = goods
  openWithCart(
    { ...goods, count: 1, price, oldRetailPrice: price, oldWholesalePrice: WholesalePrice, PriceType: 2 },
    { count: 1, money: price, price },
    '/pages/index/billing/selectGoods/selectGoods?formDetail=true&type=0',
  )
})
