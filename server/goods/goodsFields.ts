import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

/** What a line says of its goods; some pages leave parts of it out. */
interface GoodsFields {
  ProductName: string
  ProductPic: string
  BarCode: string
  UnitID: number
  Spec: string
}

/**
 * What a line says of its goods, completed from what was stored of it before or from the goods
 * themselves, and what one piece costs: without a purchase so far, what the user expects to pay.
 */
export const completeGoodsFields = (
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

/** The size of the goods in a row, for a select: without it, nobody tells two sizes of one name apart. */
export const specSql = (row: string) => `(select Spec from product where product.ProductID = ${row}.ProductID) as Spec`

/** The goods of a document as lists name them. */
export const joinProductNames = (lines: readonly Pick<GoodsFields, 'ProductName'>[]) => lines.map(({ ProductName }) => ProductName).join(',')
