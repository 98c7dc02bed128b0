import type { Product } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import { refused } from '#src/datas/http.ts'
import { httpProduct } from '#src/datas/product.ts'
import { getUnitName } from '#src/utils/names.ts'

export type GoodsToday = Product & { unitName: string }

/**
 * Goods by their number as the server has them now, with what lies of them in a warehouse (0 = in all) or, if they are to leave it, with what is `free`.
 * What the phone remembers of goods is for looking: no document takes its price, its stock or its unit from there.
 */
export const readGoodsToday = async (goods: readonly Pick<Product, 'ProductID'>[], WarehouseID = 0, free = false): Promise<Reply<ReadonlyMap<number, GoodsToday>>> => {
  if (!goods.length) return { ret: 200, Data: new Map() }
  const ids = [...new Set(goods.map(({ ProductID }) => ProductID))]
  const [reply, units] = await Promise.all([httpProduct.getWarehouseGoodsList({
    WarehouseID, Free: free ? 1 : 0, ProductIDs: ids.join(','), Name: '', OrderBy: 0, Warning: 0, Zero: 0, ProductTypeID: -1, ProductStatus: -1, Page: 1, PageSize: ids.length,
  }), httpProduct.getUnits()])
  const failed = [reply, units].find(({ ret, Data }) => ret !== 200 || !Data)
  if (failed) return refused(failed)
  return { ret: 200, Data: new Map(reply.Data?.Products.map(each => [each.ProductID, { ...each, unitName: getUnitName(each.UnitID, units.Data) }])) }
}
