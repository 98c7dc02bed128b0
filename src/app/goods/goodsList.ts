import { computed } from 'vue'
import { readAs } from '#model/barCodes.ts'
import { folded } from '#model/folding.ts'
import type { Product, ProductType } from '#model/goods.ts'
import { searched } from '#model/searched.ts'
import { allGoods, byInitials, oftenGoods, withBelow } from '#src/app/goods/categories.ts'
import { translateTxt } from '#src/app/language.ts'
import { goodsLeftOut, mostNamed, reasons, soldOutIn } from '#src/app/leftOut.ts'
import { notFound } from '#src/app/readCode.ts'
import { textIndex, wholeList } from '#src/app/wholeList.ts'
import { httpProduct } from '#src/datas/product.ts'
import { notTaken } from '#src/device/codes.ts'
import { storage } from '#src/runtime/storage.ts'
import { until } from '#src/utils/until.ts'

const names = textIndex((goods: Product) => searched.goods.map(column => goods[column]), readAs)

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
const inOrder = (one: Product, other: Product) =>
  byInitials(one, other)
  || (one.ProductName < other.ProductName ? -1 : Number(one.ProductName > other.ProductName))
  || other.ProductID - one.ProductID

/** The goods first whose whole number was typed: these are meant. */
const meantFirst = (goods: readonly Product[], search: string) => {
  const wanted = folded(search)
  const isMeant = ({ ProductNumber }: Product) => ProductNumber.toLowerCase() === wanted
  const meant = wanted ? goods.filter(isMeant) : []
  return meant.length ? [...meant, ...goods.filter(each => !isMeant(each))] : goods
}

/** The first goods that a search finds among those that are asked for. */
const firstFound = (goods: readonly Product[], search: string, count: number, isAsked: (goods: Product) => boolean = () => true) => {
  const isFound = names.matching(search)
  const first: Product[] = []
  for (const each of goods) {
    if (first.length === count) break
    if (isFound(each) && isAsked(each)) first.push(each)
  }
  return first
}

/** Why a selection leaves goods out. */
const whyOut = ({ Status, IsZeroStock, Amount }: Product, { warehouseID, zero, withStopped }: Selection) => {
  if (!Status && !withStopped) return reasons.stopped
  if (IsZeroStock) return zero === 1 ? reasons.stockless : undefined
  return zero === 2 && Amount <= 0 ? soldOutIn(warehouseID) : undefined
}

const useGoods = wholeList(({ ProductID }: Product) => ProductID, names)

/** The goods of one warehouse that are on sale. One reading serves all that show them, whatever these leave out. */
export const useGoodsList = (selection: Selection, search: () => string) => {
  const { warehouseID, zero, takesStock = false, withStopped = false } = selection
  const list = useGoods(`${warehouseID} ${takesStock}`, async (page, Name) => {
    const ask = page.After ? httpProduct.getWarehouseGoodsRest : httpProduct.getWarehouseGoodsList
    const { Data, ...reply } = await ask({
      WarehouseID: warehouseID, Name: Name ?? '', OrderBy: Name ? 4 : 5, Warning: 0, Zero: Name === undefined ? 0 : zero, ProductTypeID: -1,
      ProductStatus: withStopped || Name === undefined ? -1 : 1, Free: takesStock ? 1 : 0, RowsOnly: 1, ...page,
    })
    return { ...reply, ...Data, Data: Data?.Products }
  }, search)
  const onSale = computed(() => withStopped ? list.rows : list.rows.filter(({ Status }) => Status))
  const rows = computed(() => zero ? onSale.value.filter(goods => !whyOut(goods, selection)) : onSale.value)
  const told = (goods: Product) => goodsLeftOut(goods, whyOut(goods, selection) ?? reasons.chosen)
  return {
    get rows() { return rows.value },
    /** Also what the selection leaves out for its stock. */
    get everything() { return onSale.value },
    get state() { return list.state },
    /** What a search finds that shows nothing here. */
    leftOut: (search: string) => search.trim() && list.state === 'end' ? firstFound(list.rows, search, mostNamed).map(told) : [],
    /** The same for a scanned code. */
    leftOutWith: (code: string) => withCode(list.rows, code).map(told),
    refresh: list.refresh,
    look: list.look,
  }
}

/** Milliseconds for which the catalogue answers the keys of a search without being read again. */
const trusted = 10 * 60 * 1000

/** Whose catalogue the phone remembers, since when, and the goods by their initials. */
let catalogue: { of: string, since: number, goods: readonly Product[] } = { of: '', since: 0, goods: [] }

/**
 * All goods, to answer the keys of a search before the server does: the first of those that it will find.
 * They may be out of date: whatever a document takes of them is read anew.
 */
export const useKnownGoods = () => {
  const { StoreID, Book, UserID } = storage.get('loginInfo') ?? {}
  const own = `${StoreID} ${Book} ${UserID}`
  const list = useGoodsList({ warehouseID: 0, zero: 0, withStopped: true }, () => '')
  const known = () => catalogue.of === own ? catalogue.goods : []
  return {
    /** Reads them, unless that was done a moment ago. */
    read: async () => {
      if (catalogue.of === own && Date.now() - catalogue.since < trusted) return
      await list.refresh()
      if (list.state === 'end') catalogue = { of: own, since: Date.now(), goods: [...list.rows].sort(inOrder) }
    },
    /** Takes over what the server has just said of some. */
    learn: (rows: readonly Product[]) => {
      const fresh = new Map(rows.map(goods => [goods.ProductID, goods]))
      if (!known().length || !fresh.size) return
      catalogue.goods = [...known().filter(({ ProductID }) => !fresh.has(ProductID)), ...rows].sort(inOrder)
    },
    forget: ({ ProductID }: Product) => { catalogue.goods = catalogue.goods.filter(goods => goods.ProductID !== ProductID) },
    first: (count: number, search: string, isAsked: (goods: Product) => boolean) =>
      firstFound(meantFirst(known(), search), search, count, isAsked),
  }
}

const inOrderOnce = new WeakMap<readonly Product[], readonly Product[]>()
/** A list is put in order once, not with each key of a search. */
const ordered = (goods: readonly Product[]) => {
  const known = inOrderOnce.get(goods) ?? [...goods].sort(inOrder)
  inOrderOnce.set(goods, known)
  return known
}

/** The goods that a search finds in a category, in their order; without a search the newest come first. */
export const foundGoods = (
  goods: readonly Product[],
  { search, category }: { search: string, category: number },
  types: readonly ProductType[],
  often: readonly number[],
) => {
  const found = names.find(search.trim() ? ordered(goods) : goods, search)
  if (category === oftenGoods) {
    const byID = new Map(found.map(each => [each.ProductID, each]))
    return often.flatMap(id => byID.get(id) ?? [])
  }
  const ids = new Set(withBelow(types, category))
  const inCategory = category === allGoods ? found : found.filter(({ ProductTypeID }) => ids.has(ProductTypeID))
  return search.trim() ? meantFirst(inCategory, search) : inCategory
}

/** The goods of a list that bear a bar code. */
export const withCode = (goods: readonly Product[], code: string) =>
  readAs(code).map(each => goods.filter(({ BarCode }) => BarCode === each)).find(found => found.length) ?? []

/**
 * The goods that bear a scanned code, as soon as the list holds them; otherwise why it gives none.
 * Where several bear it, the person chooses.
 */
export const scannedGoods = async (
  list: Pick<ReturnType<typeof useGoodsList>, 'rows' | 'state' | 'look' | 'leftOutWith'>,
  code: string,
) => {
  // A large shop's list takes a while to come.
  if (!withCode(list.rows, code).length) void list.look(code)
  await until(() => withCode(list.rows, code).length > 0 || list.state !== 'first' && list.state !== 'more')
  const [hit, another] = withCode(list.rows, code)
  if (!hit) return list.state === 'end' ? `${list.leftOutWith(code)[0]?.text ?? translateTxt('无记录')}\n${notTaken(code)}` : notFound(code)
  return another ? notTaken(code) : hit
}
