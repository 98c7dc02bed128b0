import type { Product } from '#model/goods.ts'
import { searchColumns } from '#model/searchColumns.ts'
import { anyContainsSql } from '#server/data/search.ts'

export type ProductRow = Omit<Product, 'Status' | 'IsMaterial'> & { Status: number, IsMaterial: number }

/** The app expects booleans where the table has 0 and 1. */
export const toProduct = (row: ProductRow): Product => ({ ...row, Status: Boolean(row.Status), IsMaterial: Boolean(row.IsMaterial) })

const amountSql = (units: string) => `iif(product.IsZeroStock = 1, 0, (${units}) / 10000.0)`

const stockUnitsSql = (warehouseConditionSql: string) => `coalesce((
  select sum(Units) from balance where balance.StoreID = product.StoreID and Account = 'stock' and ItemID = product.ProductID and ${warehouseConditionSql}
), 0)`

/** The stock of the product in a row of `product`, in all warehouses or in those that `warehouseConditionSql` selects. */
export const stockSql = (warehouseConditionSql = 'true') => amountSql(stockUnitsSql(warehouseConditionSql))

/** The stock for new documents: without what waits to leave a warehouse, since that is promised. */
export const availableStockSql = (warehouseConditionSql = 'true') => amountSql(`${stockUnitsSql(warehouseConditionSql)} + coalesce((
  select sum(Rest) from (select StoreID, ProductID, WarehouseID as PlaceID, Rest from waitinggoods where Rest < 0) as leaving
  where leaving.StoreID = product.StoreID and leaving.ProductID = product.ProductID and ${warehouseConditionSql}
), 0)`)

/**
 * The value of products that have left one warehouse and not yet arrived in another. They are in neither's stock, but still
 * belong to the store (?1).
 */
export const valueInTransitSql = (conditionSql: string) => `(
  select total(Rest * UnitCost) / 10000 from waitinggoods cross join product using (StoreID, ProductID)
  where StoreID = ?1 and Source = 'DBD' and Rest <> 0 and Rest > 0 and IsZeroStock = 0 and ${conditionSql}
)`

/** The columns that lists show. Long introductions are only read with a single product. */
export const listColumns = `
  ProductID, StoreID, GroupID, ProductName, Initials, Code, ProductNumber, BarCode, Spec,
  ProductTypeID, UnitID, BrandID, SupplierID, WarehouseID, InitialStock, InitialCost,
  UnitCost, PurchaseCost, WholesalePrice, RetailPrice, AgentPrice, MinStock, MaxStock,
  IsZeroStock, Status, IsMaterial, ProductPic, Description`

/** Whether the product has this bar code, even in another form, such as with a 0 before it. */
export const hasBarCodeSql = (code: string) => `(BarCode <> '' and BarCode in (select value from json_each(readAs(${code}))))`

/** Whether the name, another searchable column or the bar code of a product matches the text. An empty text matches all. */
export const matchesSearchSql = (wanted: string) =>
  `(${wanted} = '' or ${anyContainsSql(searchColumns.goods, wanted)} or ${hasBarCodeSql(wanted)})`

/** Ids of the category and of all below it. 0 stands for products without a category. */
export const categoryTreeIDsSql = (category: string) => `(
  with recursive below (ID) as (
    select ${category} union select ProductTypeID from producttype, below where producttype.StoreID = ?1 and ParentID = ID and ID > 0
  ) select ID from below
)`
