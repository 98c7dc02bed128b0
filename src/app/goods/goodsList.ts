import type { Product, ProductType } from '#model/goods.ts'
import { allGoods, oftenGoods, withBelow } from '#src/app/goods/categories.ts'
import { textIndex, wholeList } from '#src/app/wholeList.ts'
import { httpProduct } from '#src/datas/product.ts'

const names = textIndex(({ ProductName, Initials, Code, ProductNumber, BarCode, Spec }: Product) =>
  [ProductName, Initials, Code, ProductNumber, BarCode, Spec])

interface Selection {
  warehouseID: number
  /** As in the query. */
  zero: number
  /** Also what is no longer sold. */
  withStopped?: boolean
}

const goodsList = () => {
  const useGoods = wholeList(({ ProductID }: Product) => ProductID, names)
  return ({ warehouseID, zero, withStopped = false }: Selection, search: () => string) => useGoods(`${warehouseID} ${zero} ${withStopped}`, async (page, Name) => {
    const reply = await httpProduct.getWarehouseGoodsList({
      WarehouseID: warehouseID, Name, OrderBy: Name ? 4 : 5, Warning: 0, Zero: zero, ProductTypeID: -1, ProductStatus: withStopped ? -1 : 1, ...page,
    })
    return { ...reply, Data: reply.Data?.Products }
  }, search)
}

/** The goods of one warehouse that are on sale. */
export const useGoodsList = goodsList()

const useAllGoods = goodsList()
/** The same whatever their stock: among them are those that are billed often. */
export const useOftenGoods = ({ warehouseID }: Selection, search: () => string) => useAllGoods({ warehouseID, zero: 0 }, search)

const byInitials = ({ Initials: a = '' }: Product, { Initials: b = '' }: Product) => a < b ? -1 : Number(a > b)

const useCatalogue = goodsList()

/** All goods, to answer the keys of a search before the server does: the first of those that it will find. */
export const useKnownGoods = () => {
  const list = useCatalogue({ warehouseID: 0, zero: 0, withStopped: true }, () => '')
  let ordered: readonly Product[] = []
  return {
    /** Reads them, once. */
    read: async () => {
      if (list.state !== 'end') await list.refresh()
      ordered = [...list.rows].sort(byInitials)
    },
    first: (count: number, search: string, isAsked: (goods: Product) => boolean) => {
      const isFound = names.matching(search)
      const first: Product[] = []
      for (const goods of ordered) {
        if (first.length === count) break
        if (isFound(goods) && isAsked(goods)) first.push(goods)
      }
      return first
    },
  }
}

/** The goods that a search finds in a category, by their initials; without a search the newest come first. */
export const foundGoods = (goods: readonly Product[], { search, category }: { search: string, category: number }, types: readonly ProductType[], often: readonly number[]) => {
  const found = names.find(goods, search)
  if (category === oftenGoods) {
    const byID = new Map(found.map(each => [each.ProductID, each]))
    return often.flatMap(id => byID.get(id) ?? [])
  }
  const ids = new Set(withBelow(types, category))
  const inCategory = category === allGoods ? found : found.filter(({ ProductTypeID }) => ids.has(ProductTypeID))
  return search.trim() ? [...inCategory].sort(byInitials) : inCategory
}
