import type { Product } from '#model/goods.ts'
import { addProduct } from '#server/goods/products.ts'
import { hasBarCodeSql } from '#server/goods/productSql.ts'
import { findOrAddUnit } from '#server/goods/units.ts'
import { requireOfferWithLines } from '#server/promotions/offeredGoods.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'
import { createPictureCopier } from '#server/uploads/pictures.ts'

type CopiedFields = Pick<Product, 'BarCode' | 'ImageList' | 'Introduce'>

/**
 * Copies the products of an offer into the caller's store, with the offered price as purchase price. Products that were
 * copied before, or whose bar code the store already has, are left out. 203 means that none was left to copy.
 */
export const copyOfferedGoods = (call: Call, ID: number): { ret: 201 | 203 } => {
  const { db, StoreID } = call
  const { StoreID: sender, IsCopy, lines } = requireOfferWithLines(db, ID)
  if (!IsCopy || sender === StoreID) refuse('您没有复制权限')
  const copyPictures = createPictureCopier(call)
  let copied = 0
  for (const { ProductID, ProductName, Spec, Image, OfferPrice, unitName } of lines) {
    const goods = db.get<CopiedFields>('select BarCode, ImageList, Introduce from product where ProductID = ?', ProductID) ?? refuse('该推广已结束', 404)
    if (db.get(
      `select 1 from product where StoreID = ?1 and (CopiedFrom = ?2 or ${hasBarCodeSql('?3')})`,
      StoreID, ProductID, goods.BarCode,
    )) continue
    addProduct(call, {
      CopiedFrom: ProductID, ProductName, Spec, BarCode: goods.BarCode,
      ProductPic: copyPictures(Image), ImageList: copyPictures(goods.ImageList ?? ''), Introduce: goods.Introduce ?? '',
      UnitID: unitName ? findOrAddUnit({ db, StoreID }, unitName) : 0, PurchaseCost: OfferPrice,
      Code: '', ProductNumber: '', Description: '', ProductTypeID: 0, BrandID: 0, SupplierID: 0, WarehouseID: 0, Amount: 0,
      UnitCost: 0, WholesalePrice: 0, RetailPrice: 0, AgentPrice: 0, MinStock: 0, MaxStock: 0, IsZeroStock: 0, Status: 1, IsMaterial: 1,
    })
    copied++
  }
  return { ret: copied ? 201 : 203 }
}
