import { computed } from 'vue'
import { equivalentBarCodes } from '#model/barCodes.ts'
import { folded } from '#model/textNormalization.ts'
import type { Product, ProductType } from '#model/goods.ts'
import { searchColumns } from '#model/searchColumns.ts'
import { allGoods, compareInitials, frequentGoods, withSubcategories } from '#src/app/goods/categories.ts'
import { translateTxt } from '#src/app/language.ts'
import { hiddenGoodsMatch, maxHiddenMatches, hiddenReasons, soldOutReason } from '#src/app/hiddenMatches.ts'
import { lookupFailedText } from '#src/app/readCode.ts'
import { createTextIndex, defineCachedList } from '#src/app/cachedList.ts'
import { httpProduct } from '#src/datas/product.ts'
import { unusedCodesText } from '#src/device/scannedCodes.ts'
import { storage } from '#src/runtime/storage.ts'
import { until } from '#src/utils/until.ts'

const goodsIndex = createTextIndex((goods: Product) => searchColumns.goods.map(column => goods[column]), equivalentBarCodes)

interface Selection {
  warehouseID: number
  /** 0 all goods, 1 only those that keep stock, 2 only those that keep none or have some. */
  zero: 0 | 1 | 2
  /** What is chosen leaves the warehouse: only what is free there counts. */
  takesStock?: boolean
  /** Also what is no longer sold. */
  withStopped?: boolean
}

/** By initials, then by name, the newest first: in the order of the server, whose answer takes the place of the phone's own. */
const compareGoods = (one: Product, other: Product) =>
  compareInitials(one, other)
  || (one.ProductName < other.ProductName ? -1 : Number(one.ProductName > other.ProductName))
  || other.ProductID - one.ProductID

/** The goods first whose whole number was typed: these are meant. */
const exactNumberFirst = (goods: readonly Product[], search: string) => {
  const wanted = folded(search)
  const hasExactNumber = ({ ProductNumber }: Product) => ProductNumber.toLowerCase() === wanted
  const exact = wanted ? goods.filter(hasExactNumber) : []
  return exact.length ? [...exact, ...goods.filter(each => !hasExactNumber(each))] : goods
}

/** The first goods that a search finds among those that are asked for. */
const findFirst = (goods: readonly Product[], search: string, count: number, isIncluded: (goods: Product) => boolean = () => true) => {
  const isFound = goodsIndex.matching(search)
  const first: Product[] = []
  for (const each of goods) {
    if (first.length === count) break
    if (isFound(each) && isIncluded(each)) first.push(each)
  }
  return first
}

/** Why a selection leaves goods out. */
const hiddenReasonFor = ({ Status, IsZeroStock, Amount }: Product, { warehouseID, zero, withStopped }: Selection) => {
  if (!Status && !withStopped) return hiddenReasons.stopped
  if (IsZeroStock) return zero === 1 ? hiddenReasons.stockless : undefined
  return zero === 2 && Amount <= 0 ? soldOutReason(warehouseID) : undefined
}

const useCachedGoods = defineCachedList(({ ProductID }: Product) => ProductID, goodsIndex)

/** The goods of one warehouse that are on sale. One reading serves all that show them, whatever these leave out. */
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
    /** Also what the selection leaves out for its stock. */
    get everything() { return onSale.value },
    get state() { return list.state },
    /** What a search finds that shows nothing here. */
    leftOut: (search: string) => search.trim() && list.state === 'end' ? findFirst(list.rows, search, maxHiddenMatches).map(toHiddenMatch) : [],
    /** The same for a scanned code. */
    leftOutWith: (code: string) => findByBarCode(list.rows, code).map(toHiddenMatch),
    refresh: list.refresh,
    look: list.look,
  }
}

/** Milliseconds for which the catalogue answers the keys of a search without being read again. */
const maxCatalogueAge = 10 * 60 * 1000

/** Whose catalogue the phone remembers, since when, and the goods by their initials. */
let catalogue: { owner: string, since: number, goods: readonly Product[] } = { owner: '', since: 0, goods: [] }

/**
 * All goods, to answer the keys of a search before the server does: the first of those that it will find.
 * They may be out of date: whatever a document takes of them is read anew.
 */
export const useCatalogueSearch = () => {
  const { StoreID, Book, UserID } = storage.get('loginInfo') ?? {}
  const currentOwner = `${StoreID} ${Book} ${UserID}`
  const list = useGoodsList({ warehouseID: 0, zero: 0, withStopped: true }, () => '')
  const known = () => catalogue.owner === currentOwner ? catalogue.goods : []
  return {
    /** Reads them, unless that was done a moment ago. */
    read: async () => {
      if (catalogue.owner === currentOwner && Date.now() - catalogue.since < maxCatalogueAge) return
      await list.refresh()
      if (list.state === 'end') catalogue = { owner: currentOwner, since: Date.now(), goods: [...list.rows].sort(compareGoods) }
    },
    /** Takes over what the server has just said of some. */
    learn: (rows: readonly Product[]) => {
      const fresh = new Map(rows.map(goods => [goods.ProductID, goods]))
      if (!known().length || !fresh.size) return
      catalogue.goods = [...known().filter(({ ProductID }) => !fresh.has(ProductID)), ...rows].sort(compareGoods)
    },
    forget: ({ ProductID }: Product) => { catalogue.goods = catalogue.goods.filter(goods => goods.ProductID !== ProductID) },
    first: (count: number, search: string, isIncluded: (goods: Product) => boolean) =>
      findFirst(exactNumberFirst(known(), search), search, count, isIncluded),
  }
}

const sortedLists = new WeakMap<readonly Product[], readonly Product[]>()
/** A list is put in order once, not with each key of a search. */
const sortOnce = (goods: readonly Product[]) => {
  const known = sortedLists.get(goods) ?? [...goods].sort(compareGoods)
  sortedLists.set(goods, known)
  return known
}

/** The goods that a search finds in a category, in their order; without a search the newest come first. */
export const searchGoods = (
  goods: readonly Product[],
  { search, category }: { search: string, category: number },
  types: readonly ProductType[],
  often: readonly number[],
) => {
  const found = goodsIndex.find(search.trim() ? sortOnce(goods) : goods, search)
  if (category === frequentGoods) {
    const byID = new Map(found.map(each => [each.ProductID, each]))
    return often.flatMap(id => byID.get(id) ?? [])
  }
  const ids = new Set(withSubcategories(types, category))
  const inCategory = category === allGoods ? found : found.filter(({ ProductTypeID }) => ids.has(ProductTypeID))
  return search.trim() ? exactNumberFirst(inCategory, search) : inCategory
}

/** The goods of a list that bear a bar code. */
export const findByBarCode = (goods: readonly Product[], code: string) =>
  equivalentBarCodes(code).map(each => goods.filter(({ BarCode }) => BarCode === each)).find(found => found.length) ?? []

/**
 * The goods that bear a scanned code, as soon as the list holds them; otherwise why it gives none.
 * Where several bear it, the person chooses.
 */
export const findScannedGoods = async (
  list: Pick<ReturnType<typeof useGoodsList>, 'rows' | 'state' | 'look' | 'leftOutWith'>,
  code: string,
) => {
  // A large shop's list takes a while to come.
  if (!findByBarCode(list.rows, code).length) void list.look(code)
  await until(() => findByBarCode(list.rows, code).length > 0 || list.state !== 'first' && list.state !== 'more')
  const [hit, another] = findByBarCode(list.rows, code)
  if (!hit) return list.state === 'end' ? `${list.leftOutWith(code)[0]?.text ?? translateTxt('无记录')}\n${unusedCodesText(code)}` : lookupFailedText(code)
  return another ? unusedCodesText(code) : hit
}
