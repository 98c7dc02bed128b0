import { computed } from 'vue'
import { equivalentBarCodes } from '#model/barCodes.ts'
import { foldForSearch } from '#model/textNormalization.ts'
import type { Product, ProductType } from '#model/goods.ts'
import { searchColumns } from '#model/searchColumns.ts'
import { allGoods, compareInitials, frequentGoods, withSubcategories } from '#src/app/goods/categories.ts'
import { translateTxt } from '#src/app/language.ts'
import { hiddenGoodsMatch, maxHiddenMatches, hiddenReasons, soldOutReason } from '#src/app/hiddenMatches.ts'
import { lookupFailedText } from '#src/app/scanWithCamera.ts'
import { createSearchIndex, defineCachedList } from '#src/app/cachedList.ts'
import { httpProduct } from '#src/datas/product.ts'
import { unusedCodesText } from '#src/device/scannedCodes.ts'
import { storage } from '#src/runtime/storage.ts'
import { until } from '#src/utils/until.ts'

const goodsIndex = createSearchIndex((goods: Product) => searchColumns.goods.map(column => goods[column]), equivalentBarCodes)

interface Selection {
  warehouseID: number
  /** 0 = all products; 1 = without those that have no stock tracking; 2 = without those that are sold out. */
  zero: 0 | 1 | 2
  /** The products will leave the warehouse, so only available stock counts. */
  takesStock?: boolean
  /** Include products that are no longer sold. */
  withStopped?: boolean
}

/**
 * From A to Z, and the newest first if the names are the same. The server uses the same order, so that nothing moves when
 * its reply replaces the phone's own results.
 */
const compareGoods = (one: Product, other: Product) =>
  compareInitials(one, other)
  || (one.ProductName < other.ProductName ? -1 : Number(one.ProductName > other.ProductName))
  || other.ProductID - one.ProductID

/** Products with exactly this number come first. */
const moveExactNumberFirst = (goods: readonly Product[], search: string) => {
  const wanted = foldForSearch(search)
  const hasExactNumber = ({ ProductNumber }: Product) => ProductNumber.toLowerCase() === wanted
  const exact = wanted ? goods.filter(hasExactNumber) : []
  return exact.length ? [...exact, ...goods.filter(each => !hasExactNumber(each))] : goods
}

/** The first `count` products that the search finds. Stops there, since the list may be long. */
const findFirstMatchingProducts = (
  goods: readonly Product[], search: string, count: number, isIncluded: (goods: Product) => boolean = () => true,
) => {
  const isFound = goodsIndex.matching(search)
  const first: Product[] = []
  for (const each of goods) {
    if (first.length === count) break
    if (isFound(each) && isIncluded(each)) first.push(each)
  }
  return first
}

/** Why the selection leaves out a product; undefined if it doesn't. */
const hiddenReasonFor = ({ Status, IsZeroStock, Amount }: Product, { warehouseID, zero, withStopped }: Selection) => {
  if (!Status && !withStopped) return hiddenReasons.stopped
  if (IsZeroStock) return zero === 1 ? hiddenReasons.stockless : undefined
  return zero === 2 && Amount <= 0 ? soldOutReason(warehouseID) : undefined
}

const useCachedGoods = defineCachedList(({ ProductID }: Product) => ProductID, goodsIndex)

/** The products of a warehouse (0 = all). Selections of the same warehouse share one cached list, and filter it on the phone. */
export const useGoodsList = (selection: Selection, search: () => string) => {
  const { warehouseID, zero, takesStock = false, withStopped = false } = selection
  const list = useCachedGoods(`${warehouseID} ${takesStock}`, async (page, Name) => {
    const ask = page.After ? httpProduct.getWarehouseGoodsRest : httpProduct.getWarehouseGoodsList
    const { Data, ...reply } = await ask({
      WarehouseID: warehouseID, Name: Name ?? '', OrderBy: Name ? 4 : 5, Warning: 0, Zero: Name === undefined ? 0 : zero, ProductTypeID: -1,
      ProductStatus: withStopped || Name === undefined ? -1 : 1, Free: takesStock ? 1 : 0, RowsOnly: 1, ...page,
    })
    return { ...reply, ...Data, Data: Data?.Products }
  }, search)
  const onSale = computed(() => withStopped ? list.rows : list.rows.filter(({ Status }) => Status))
  const rows = computed(() => zero ? onSale.value.filter(goods => !hiddenReasonFor(goods, selection)) : onSale.value)
  const toHiddenMatch = (goods: Product) => hiddenGoodsMatch(goods, hiddenReasonFor(goods, selection) ?? hiddenReasons.chosen)
  return {
    get rows() { return rows.value },
    /** All products that are still sold, even those that the selection leaves out because of their stock. */
    get allOnSale() { return onSale.value },
    get state() { return list.state },
    /** Products that match the search, but that the selection leaves out, each with the reason. */
    findHidden: (search: string) => search.trim() && list.state === 'end' ? findFirstMatchingProducts(list.rows, search, maxHiddenMatches).map(toHiddenMatch) : [],
    /** The left-out products with a scanned code, each with the reason. */
    findHiddenByBarCode: (code: string) => filterByBarCode(list.rows, code).map(toHiddenMatch),
    refresh: list.refresh,
    searchServer: list.searchServer,
  }
}

/** In milliseconds. Until then a search uses the stored catalogue without reading it again. */
const maxCatalogueAge = 10 * 60 * 1000

/** All products from A to Z, for the user and store in `owner`; `since` is when they were read. */
let catalogue: { owner: string, since: number, goods: readonly Product[] } = { owner: '', since: 0, goods: [] }

/**
 * Searches all products on the phone, to show the first results with each key press, before the server replies. Prices and
 * stock may be out of date, so documents have to read them again.
 */
export const useLocalGoodsSearch = () => {
  const { StoreID, Book, UserID } = storage.get('loginInfo') ?? {}
  const currentOwner = `${StoreID} ${Book} ${UserID}`
  const list = useGoodsList({ warehouseID: 0, zero: 0, withStopped: true }, () => '')
  const known = () => catalogue.owner === currentOwner ? catalogue.goods : []
  return {
    /** Reads the catalogue, unless this was done within `maxCatalogueAge`. */
    read: async () => {
      if (catalogue.owner === currentOwner && Date.now() - catalogue.since < maxCatalogueAge) return
      await list.refresh()
      if (list.state === 'end') catalogue = { owner: currentOwner, since: Date.now(), goods: [...list.rows].sort(compareGoods) }
    },
    /** Updates the catalogue with products that the server has just sent. */
    learn: (rows: readonly Product[]) => {
      const fresh = new Map(rows.map(goods => [goods.ProductID, goods]))
      if (!known().length || !fresh.size) return
      catalogue.goods = [...known().filter(({ ProductID }) => !fresh.has(ProductID)), ...rows].sort(compareGoods)
    },
    forget: ({ ProductID }: Product) => { catalogue.goods = catalogue.goods.filter(goods => goods.ProductID !== ProductID) },
    findFirst: (count: number, search: string, isIncluded: (goods: Product) => boolean) =>
      findFirstMatchingProducts(moveExactNumberFirst(known(), search), search, count, isIncluded),
  }
}

const sortedLists = new WeakMap<readonly Product[], readonly Product[]>()
/** Sorts a list only once, not with each key press of a search. */
const sortGoodsOnce = (goods: readonly Product[]) => {
  const known = sortedLists.get(goods) ?? [...goods].sort(compareGoods)
  sortedLists.set(goods, known)
  return known
}

/** The products in a category that match the search, from A to Z. Without a search, the newest come first. */
export const searchGoods = (
  goods: readonly Product[],
  { search, category }: { search: string, category: number },
  types: readonly ProductType[],
  frequentIDs: readonly number[],
) => {
  const found = goodsIndex.find(search.trim() ? sortGoodsOnce(goods) : goods, search)
  if (category === frequentGoods) {
    const byID = new Map(found.map(each => [each.ProductID, each]))
    return frequentIDs.flatMap(id => byID.get(id) ?? [])
  }
  const ids = new Set(withSubcategories(types, category))
  const inCategory = category === allGoods ? found : found.filter(({ ProductTypeID }) => ids.has(ProductTypeID))
  return search.trim() ? moveExactNumberFirst(inCategory, search) : inCategory
}

/** The products with this bar code. Several may share one. */
export const filterByBarCode = (goods: readonly Product[], code: string) =>
  equivalentBarCodes(code).map(each => goods.filter(({ BarCode }) => BarCode === each)).find(found => found.length) ?? []

/**
 * Returns the product with a scanned code, or the notice why there is none. If several products have the code, the notice
 * leaves the choice to the user.
 */
export const findScannedGoodsOrRefusal = async (
  list: Pick<ReturnType<typeof useGoodsList>, 'rows' | 'state' | 'searchServer' | 'findHiddenByBarCode'>,
  code: string,
) => {
  // The complete list of a large shop takes a while to load, so ask the server for this code.
  if (!filterByBarCode(list.rows, code).length) void list.searchServer(code)
  await until(() => filterByBarCode(list.rows, code).length > 0 || list.state !== 'first' && list.state !== 'more')
  const [hit, another] = filterByBarCode(list.rows, code)
  if (!hit) return list.state === 'end' ? `${list.findHiddenByBarCode(code)[0]?.text ?? translateTxt('无记录')}\n${unusedCodesText(code)}` : lookupFailedText(code)
  return another ? unusedCodesText(code) : hit
}
