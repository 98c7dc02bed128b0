import { computed, shallowRef } from 'vue'
import type { Product } from '#model/goods.ts'
import { isInChargeOfWarehouse, joinKeeperNames } from '#model/warehouseKeepers.ts'
import type { Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { Warehouse } from '#model/stock.ts'
import { fetchLatestProducts } from '#src/app/goods/latestGoods.ts'
import { fillTxt, nameTxt, translateTxt } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { createSameSessionCheck } from '#src/datas/cache.ts'
import { httpStock } from '#src/datas/stock.ts'
import { onShow } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

/** In the store's own order. The warehouses in use are also stored for all pages. */
export const fetchAllWarehouses = async (): Promise<Reply<Warehouse[]>> => {
  const isStillHere = createSameSessionCheck()
  const { Data, ...reply } = await httpStock.getWarehousesList()
  if (reply.ret !== 200 || !Data) return reply
  if (!isStillHere()) return { ret: 0 }
  const warehouses = Data.sort((a, b) => a.Rank - b.Rank)
  storage.set('warehouseList', warehouses.filter(({ Status }) => Status !== 0))
  return { ...reply, Data: warehouses }
}

/** Only the warehouses in use; undefined without a reply. */
export const fetchWarehouses = async () => (await fetchAllWarehouses()).Data?.filter(({ Status }) => Status !== 0)

/**
 * Resolves to a function that returns a product's stock in a warehouse, or to nothing without a reply.
 * `onlyAvailable` is for products that are to leave the warehouse: stock that waits to leave doesn't count.
 */
export const fetchStockLookup = async (WarehouseID: number, goods: readonly Pick<Product, 'ProductID'>[], onlyAvailable = false) => {
  const { Data: latest } = await fetchLatestProducts(goods, WarehouseID, onlyAvailable)
  return latest && (({ ProductID }: Pick<Product, 'ProductID'>) => latest.get(ProductID)?.Amount ?? 0)
}

/** Resolves to a function that puts the latest stock into a line, however the line was edited by then; to nothing without a reply. */
export const fetchStockUpdater = async (WarehouseID: number, lines: readonly Pick<Product, 'ProductID'>[], onlyAvailable = false) => {
  const { Data: latest } = await fetchLatestProducts(lines, WarehouseID, onlyAvailable)
  return latest && (<Line extends Pick<Product, 'ProductID'>>(line: Line) => {
    const goods = latest.get(line.ProductID)
    return goods ? { ...line, Amount: goods.Amount, IsZeroStock: goods.IsZeroStock } : line
  })
}

/** The warehouses in use, each with its stock of this product; undefined without a reply. */
export const fetchStockByWarehouse = async (goods: Pick<Product, 'ProductID'>) => {
  const warehouses = await fetchWarehouses()
  const stocks = await Promise.all(warehouses?.map(({ WarehouseID }) => fetchStockLookup(WarehouseID, [goods])) ?? [])
  if (!warehouses || stocks.includes(undefined)) return undefined
  return warehouses.map((warehouse, index) => ({ ...warehouse, Amount: stocks[index]?.(goods) ?? 0 }))
}

/** The warehouse that the signed-in user looks after, if it is exactly one. */
export const soleManagedWarehouseID = (warehouses: readonly Warehouse[]) => {
  const [own, ...others] = warehouses.filter(warehouse => isInChargeOfWarehouse(warehouse, storage.get('loginInfo')?.UserID, false))
  return own && !others.length ? own.WarehouseID : undefined
}

export const warehouseChoices = (warehouses: readonly Pick<Warehouse, 'WarehouseID' | 'WarehouseName'>[]) =>
  warehouses.map(({ WarehouseID, WarehouseName }) => ({ value: WarehouseID, text: nameTxt(WarehouseName) }))

/** All warehouses, even those out of use, since older documents name them. */
export const useWarehouses = () => {
  const all = shallowRef(storage.get('warehouseList') ?? [])
  onShow(async () => {
    all.value = (await fetchAllWarehouses()).Data ?? all.value
  })
  return {
    inUse: computed(() => all.value.filter(({ Status }) => Status !== 0)),
    nameOf: (warehouseID?: number) => nameTxt(all.value.find(({ WarehouseID }) => WarehouseID === warehouseID)?.WarehouseName),
    /**
     * Why the signed-in user may neither confirm nor void what moves in these warehouses. Undefined for the keeper of one
     * of them, the owner and managers.
     */
    keepingRefusal: (...warehouses: (number | undefined)[]) => {
      const affected = all.value.filter(({ WarehouseID }) => warehouses.includes(WarehouseID))
      if (may() || affected.some(warehouse => isInChargeOfWarehouse(warehouse, storage.get('loginInfo')?.UserID, may(Right.checkStock)))) return undefined
      const names = joinKeeperNames(affected)
      return names ? fillTxt(txt('权限不足，需要仓库管理员或老板权限：{}'), names) : translateTxt(txt('siml_whous权限不足'))
    },
  }
}
