import type { Product } from '#model/goods.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpStock } from '#src/datas/stock.ts'
import { storage } from '#src/runtime/storage.ts'

const currentStore = () => storage.get('loginInfo')?.StoreID

/** Reads the warehouses in use, in the shop's own order, and keeps them for all pages; nothing without an answer. */
export const readWarehouses = async () => {
  const store = currentStore()
  const { ret, Data } = await httpStock.getWarehousesList()
  // The person may have entered another store meanwhile.
  if (ret !== 200 || !Data || store !== currentStore()) return undefined
  const warehouses = Data.filter(({ Status }) => Status !== 0).sort((a, b) => a.Rank - b.Rank)
  storage.set('warehouseList', warehouses)
  return warehouses
}

/** What lies of some goods in a warehouse; nothing without an answer. */
export const stockIn = async (WarehouseID: number, { ProductID, ProductName }: Pick<Product, 'ProductID' | 'ProductName'>) => {
  const { ret, Data } = await httpProduct.getWarehouseGoodsList({
    WarehouseID, Name: ProductName, OrderBy: 4, Warning: 0, Zero: 0, ProductTypeID: -1, ProductStatus: -1, Page: 1, PageSize: 100,
  })
  return ret === 200 ? Data?.Products.find(goods => goods.ProductID === ProductID)?.Amount : undefined
}
