import type { Product } from '#model/goods.ts'
import { searchColumns } from '#model/searchColumns.ts'
import { anyContainsSql } from '#server/data/search.ts'

export type ProductRow = Omit<Product, 'Status' | 'IsMaterial'> & { Status: number, IsMaterial: number }

/** Goods travel with truth values where the table has numbers. */
export const asProduct = (row: ProductRow): Product => ({ ...row, Status: Boolean(row.Status), IsMaterial: Boolean(row.IsMaterial) })

const amountSql = (units: string) => `iif(product.IsZeroStock = 1, 0, (${units}) / 10000.0)`

const stockUnitsSql = (warehouseSql: string) => `coalesce((
  select sum(Units) from balance where balance.StoreID = product.StoreID and Account = 'stock' and ItemID = product.ProductID and ${warehouseSql}
), 0)`

/** The stock of the goods in a row of `product`, in all warehouses together or in those that a condition names. */
export const stockSql = (place = 'true') => amountSql(stockUnitsSql(place))

/** The same without what waits to leave, since that is promised: as much is there for new documents. */
export const availableStockSql = (place = 'true') => amountSql(`${stockUnitsSql(place)} + coalesce((
  select sum(Rest) from (select StoreID, ProductID, WarehouseID as PlaceID, Rest from waitinggoods where Rest < 0) as leaving
  where leaving.StoreID = product.StoreID and leaving.ProductID = product.ProductID and ${place}
), 0)`)

/** What goods are worth that have left one warehouse for another and not arrived yet: they lie in neither, but are the store's (?1). */
export const valueInTransitSql = (conditionSql: string) => `(
  select total(Rest * UnitCost) / 10000 from waitinggoods cross join product using (StoreID, ProductID)
  where StoreID = ?1 and Source = 'DBD' and Rest <> 0 and Rest > 0 and IsZeroStock = 0 and ${conditionSql}
)`

/** What lists show of goods; introductions are read with the single record only. */
export const listColumns = `
  ProductID, StoreID, GroupID, ProductName, Initials, Code, ProductNumber, BarCode, Spec,
  ProductTypeID, UnitID, BrandID, SupplierID, WarehouseID, InitialStock, InitialCost,
  UnitCost, PurchaseCost, WholesalePrice, RetailPrice, AgentPrice, MinStock, MaxStock,
  IsZeroStock, Status, IsMaterial, ProductPic, Description`

/** Whether the goods have a bar code, whichever way it is written. */
export const hasBarCodeSql = (code: string) => `(BarCode <> '' and BarCode in (select value from json_each(readAs(${code}))))`

/** Whether the goods hold the text of a search anywhere a user would look for it. */
export const matchesSearchSql = (wanted: string) =>
  `(${wanted} = '' or ${anyContainsSql(searchColumns.goods, wanted)} or ${hasBarCodeSql(wanted)})`

/** The categories under one, itself included; 0 stands for goods without a category. */
export const categoryTreeSql = (category: string) => `(
  with recursive below (ID) as (
    select ${category} union select ProductTypeID from producttype, below where producttype.StoreID = ?1 and ParentID = ID and ID > 0
  ) select ID from below
)`
