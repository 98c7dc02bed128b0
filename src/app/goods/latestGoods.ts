import type { Product } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { MaxPageSize } from '#src/runtime/settings.ts'
import { getUnitName } from '#src/utils/names.ts'

export type LatestGoods = Product & { unitName: string }

/**
 * Reads the latest version of products. `Amount` is their stock in the warehouse (0 = in all); with `onlyAvailable`, without
 * what waits to leave. Documents need these prices, stocks and units, since those stored on the phone may be out of date.
 */
export const fetchLatestProducts = async (
  goods: readonly Pick<Product, 'ProductID'>[],
  WarehouseID = 0,
  onlyAvailable = false,
): Promise<Reply<ReadonlyMap<number, LatestGoods>>> => {
  if (!goods.length) return { ret: 200, Data: new Map() }
  const ids = [...new Set(goods.map(({ ProductID }) => ProductID))]
  const pages = Array.from(
    { length: Math.ceil(ids.length / MaxPageSize) },
    (_, page) => ids.slice(page * MaxPageSize, (page + 1) * MaxPageSize),
  )
  const [units, ...replies] = await Promise.all([httpProduct.getUnits(), ...pages.map(page => httpProduct.getWarehouseGoodsList({
    WarehouseID, Free: onlyAvailable ? 1 : 0, ProductIDs: page.join(','), Name: '', OrderBy: 0, Warning: 0, Zero: 0,
    ProductTypeID: -1, ProductStatus: -1, RowsOnly: 1, Page: 1, PageSize: page.length,
  }))])
  const failed = [units, ...replies].find(({ ret, Data }) => ret !== 200 || !Data)
  if (failed) return toRefusal(failed)
  const products = replies.flatMap(({ Data }) => Data?.Products ?? [])
  return { ret: 200, Data: new Map(products.map(each => [each.ProductID, { ...each, unitName: getUnitName(each.UnitID, units.Data) }])) }
}
