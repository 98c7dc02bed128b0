import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

/** What a document's line says about its product. Some pages leave parts of it out. */
interface GoodsFields {
  ProductName: string
  ProductPic: string
  BarCode: string
  UnitID: number
  Spec: string
}

/**
 * Fills in what a line doesn't say about its product: from the stored line (`before`), or from the product itself. Adds the
 * unit cost. For a product that was never bought, this is the purchase price entered in its record.
 */
export const requireProductFieldsOfLine = (
  { db, StoreID }: Call, line: Partial<GoodsFields> & { ProductID: number }, before?: Partial<GoodsFields>,
) => {
  const goods = db.get<GoodsFields & { UnitCost: number }>(`
    select ProductName, ProductPic, BarCode, UnitID, Spec,
      iif(exists (select 1 from goodscost where goodscost.StoreID = product.StoreID and ItemID = ProductID) or IsZeroStock = 1,
        UnitCost, PurchaseCost) as UnitCost
    from product where ProductID = ? and StoreID = ?`, line.ProductID, StoreID)
  ?? refuse('货品“{}”不存在或已被删除', -1, line.ProductName ?? '')
  return {
    ProductName: line.ProductName || before?.ProductName || goods.ProductName,
    ProductPic: line.ProductPic || before?.ProductPic || goods.ProductPic,
    BarCode: line.BarCode || before?.BarCode || goods.BarCode,
    UnitID: line.UnitID || before?.UnitID || goods.UnitID,
    Spec: line.Spec || before?.Spec || goods.Spec,
    UnitCost: goods.UnitCost,
  }
}

/** A column with the product's size: without it, two sizes of a product with the same name can't be told apart. */
export const specSql = (row: string) => `(select Spec from product where product.ProductID = ${row}.ProductID) as Spec`

/** For lists of documents, and the search in them. More letters would make each change of a document slow. */
const maxProductNamesLength = 20_000

export const joinProductNames = (lines: readonly Pick<GoodsFields, 'ProductName'>[]) =>
  lines.map(({ ProductName }) => ProductName).join(',').slice(0, maxProductNamesLength)
