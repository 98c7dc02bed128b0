import type { Product } from '#model/goods.ts'

export type ProductRow = Omit<Product, 'Status' | 'IsMaterial'> & { Status: number, IsMaterial: number }

/** Goods travel with truth values where the table has numbers. */
export const asProduct = (row: ProductRow): Product => ({ ...row, Status: Boolean(row.Status), IsMaterial: Boolean(row.IsMaterial) })

/** The stock of the goods in a row of `product`, in all warehouses together. */
export const stock = `coalesce((
  select sum(Units) from balance where balance.StoreID = product.StoreID and Account = 'stock' and ItemID = ProductID
), 0) / 10000.0`

/** What lists show of goods; introductions are read with the single record only. */
export const listColumns = `
  ProductID, product.StoreID, product.GroupID, ProductName, product.Initials, product.Code, ProductNumber, BarCode, Spec, ProductTypeID, UnitID, BrandID,
  SupplierID, WarehouseID, InitialStock, InitialCost, UnitCost, PurchaseCost, WholesalePrice, RetailPrice, AgentPrice, MinStock, MaxStock,
  IsZeroStock, product.Status, IsMaterial, ProductPic, Description`
