import { z } from 'zod'
import type { Product } from '#model/goods.ts'
import { Right } from '#model/rights.ts'
import { initials } from '#server/data/initials.ts'
import { findDeletionObstacleCode } from '#server/goods/usage.ts'
import { toProduct, hasBarCodeSql, stockSql, type ProductRow } from '#server/goods/productSql.ts'
import { requireWarehouseID } from '#server/ledger/documentReferences.ts'
import { setCurrentBalance, setAverageCost, bookOpeningStock, undoEarlierTryBalancesAndFindID } from '#server/ledger/typedBalances.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { typedBalanceChange, mergeEdit, oldValues } from '#server/requests/edits.ts'
import { upsertRecord } from '#server/requests/submission.ts'
import { flag, int, longText, num, quantity, pictures, stamp, text, type FieldsOf } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { checkPicturesExist } from '#server/uploads/unusedPictures.ts'

const record = {
  ProductName: text, Code: text, ProductNumber: text, BarCode: text, Spec: text,
  ProductTypeID: int, UnitID: int, BrandID: int, SupplierID: int,
  UnitCost: num, PurchaseCost: num, WholesalePrice: num, RetailPrice: num, AgentPrice: num, MinStock: num, MaxStock: num,
  IsZeroStock: flag, Status: flag, IsMaterial: flag, Description: text, ProductPic: pictures, ImageList: pictures, Introduce: longText,
} satisfies FieldsOf<Product, 'ProductID' | 'GroupID' | 'StoreID' | 'WarehouseID' | 'Amount' | 'InitialStock' | 'InitialCost'>

type Fields = z.infer<z.ZodObject<typeof record>>

/** Category, brand and supplier, or 0 for those that were deleted while the form was open. */
const withoutDeletedReferences = ({ db, StoreID }: Pick<Call, 'db' | 'StoreID'>, fields: Pick<Fields, 'ProductTypeID' | 'BrandID' | 'SupplierID'>) => {
  const idIfExists = (table: 'producttype' | 'brand' | 'supplier', column: keyof typeof fields) =>
    db.get(`select 1 from ${table} where StoreID = ? and ${column} = ?`, StoreID, fields[column]) ? fields[column] : 0
  return {
    ProductTypeID: idIfExists('producttype', 'ProductTypeID'),
    BrandID: idIfExists('brand', 'BrandID'),
    SupplierID: idIfExists('supplier', 'SupplierID'),
  }
}

/**
 * Checks a product and completes the fields to store. Its bar code and number must not belong to another product, unless
 * they are the same as `before`.
 */
const prepareProduct = (call: Call, ProductID: number, { UnitCost: _, ...sent }: Fields, before?: ProductRow) => {
  const { db, StoreID } = call
  // Pasted codes may have spaces around them, but scanners read none.
  const fields = { ...sent, BarCode: sent.BarCode.trim(), ProductNumber: sent.ProductNumber.trim() }
  const ProductName = fields.ProductName.trim() || refuse('请输入货品名称', 202)
  const { PurchaseCost, WholesalePrice, RetailPrice, AgentPrice, MinStock, MaxStock } = fields
  if (Math.min(PurchaseCost, WholesalePrice, RetailPrice, AgentPrice, MinStock, MaxStock) < 0) refuse('数量和金额不能小于零', 202)
  const findOtherProductName = (column: 'BarCode' | 'ProductNumber', isSame: string) => fields[column] === before?.[column]
    ? undefined
    : db.get<{ ProductName: string }>(
      `select ProductName from product where StoreID = ?1 and ${isSame} and ProductID <> ?3`,
      StoreID, fields[column], ProductID,
    )?.ProductName
  const [sameCode, sameNumber] = [findOtherProductName('BarCode', hasBarCodeSql('?2')), findOtherProductName('ProductNumber', "ProductNumber <> '' and ProductNumber = ?2")]
  if (sameCode) refuse('条形码已被货品“{}”使用', 202, sameCode)
  if (sameNumber) refuse('货品编号已被货品“{}”使用', 202, sameNumber)
  checkPicturesExist(call, 'product', fields)
  const Initials = initials(ProductName)
  return { ...fields, ...withoutDeletedReferences({ db, StoreID }, fields), ProductName, Initials, Code: fields.Code || Initials }
}

/**
 * Adds a product with its stock in a warehouse. Stock without a unit cost counts at the purchase price.
 * `earlierID` is the product that an earlier try of the same submission made, 0 if there is none.
 */
export const addProduct = (
  call: Call,
  { Amount, ...fields }: Fields & { Amount: number, WarehouseID: number, CopiedFrom?: number },
  earlierID = 0,
) => {
  const { UnitCost, PurchaseCost } = fields
  if (Math.min(Amount, UnitCost) < 0) refuse('数量和金额不能小于零', 202)
  const WarehouseID = requireWarehouseID(call, fields.WarehouseID)
  const ProductID = upsertRecord(call, 'product', { ProductID: earlierID }, {
    ...prepareProduct(call, earlierID, fields), WarehouseID, InitialStock: Amount, Created: stamp(call.now),
  })
  bookOpeningStock(call, ProductID, WarehouseID, Amount, UnitCost || PurchaseCost)
  return ProductID
}

const clearStock = (call: Call, ProductID: number) => {
  const stockedWarehouses = call.db.all<{ PlaceID: number }>(
    `select PlaceID from balance where StoreID = ? and Account = 'stock' and ItemID = ?`,
    call.StoreID, ProductID,
  )
  for (const { PlaceID } of stockedWarehouses) setCurrentBalance(call, 'stock', ProductID, PlaceID, 0)
}

const requireProduct = ({ db, StoreID }: Call, ProductID: number) => db.get<ProductRow>(`
  select product.*, ${stockSql()} as Amount, coalesce(BrandName, '') as BrandName, coalesce(SupplierName, '') as SupplierName,
    coalesce(UnitName, '') as unitName, coalesce(ProductTypeName, '') as productTypeName,
    (select count(*) from productcomponent where ParentProductID = product.ProductID) as ComponentCount
  from product
  left join brand on brand.BrandID = product.BrandID and brand.StoreID = product.StoreID
  left join supplier on supplier.SupplierID = product.SupplierID and supplier.StoreID = product.StoreID
  left join unit on unit.UnitID = product.UnitID and unit.StoreID = product.StoreID
  left join producttype on producttype.ProductTypeID = product.ProductTypeID and producttype.StoreID = product.StoreID
  where product.StoreID = ? and product.ProductID = ?`, StoreID, ProductID) ?? refuse('该货品不存在或已被删除', 404)

/** The introduction of another store's product, if that store has offered it to the caller's store. Nothing else of it may be read. */
const findIntroductionOfOfferedProduct = ({ db, StoreID }: Call, ProductID: number) =>
  db.get<Pick<Product, 'ProductID' | 'ProductName' | 'Spec' | 'ProductPic' | 'ImageList' | 'Introduce'>>(`
    select ProductID, ProductName, Spec, ProductPic, ImageList, Introduce from product join store using (StoreID)
    where ProductID = ?2 and store.Status = 1 and exists (
      select 1 from generalizereceive as received where received.StoreID = ?1 and (
        exists (select 1 from generalize where ID = GeneralizeOfferID and ProductID = ?2)
        or exists (select 1 from offerproduct
          where offerproduct.GeneralizeOfferID = received.GeneralizeOfferID and ProductID = ?2)))`, StoreID, ProductID)

export const productRoutes = [
  get('/product/:product', call => {
    const ProductID = Number(call.params.product)
    return done(findIntroductionOfOfferedProduct(call, ProductID) ?? toProduct(requireProduct(call, ProductID)))
  }, everyone),

  post('/product', z.object({ ...record, Amount: quantity, WarehouseID: int }), (call, body) =>
    created(addProduct(call, body, undoEarlierTryBalancesAndFindID(call, 'product'))), { right: Right.editGoods }),

  put('/product', z.object({ ...record, ProductID: int, Before: oldValues }), (call, { ProductID, Before, ...sent }) => {
    const before = requireProduct(call, ProductID)
    const goods = mergeEdit(sent, before, Before)
    // Callers who may not see the purchase price can't change it.
    if (!may(call, Right.seePurchasePrice)) goods.PurchaseCost = before.PurchaseCost ?? 0
    // Must come before the product loses its stock tracking: afterwards nothing changes its stock.
    if (goods.IsZeroStock) clearStock(call, ProductID)
    call.db.update('product', prepareProduct(call, ProductID, goods, before), { ProductID, StoreID: call.StoreID })
    const change = may(call, Right.seeStockCost) ? typedBalanceChange(sent.UnitCost, Before?.UnitCost) : 0
    if (change) setAverageCost(call, ProductID, Math.max((before.UnitCost ?? 0) + change, 0))
    return saved()
  }, { right: Right.editGoods }),

  put(
    '/product/detail',
    z.object({ ProductID: int, Introduce: longText, ImageList: pictures, Before: oldValues }),
    (call, { ProductID, Before, ...sent }) => {
      const shown = mergeEdit(sent, requireProduct(call, ProductID), Before)
      checkPicturesExist(call, 'product', shown)
      call.db.update('product', shown, { ProductID, StoreID: call.StoreID })
      return saved()
    },
    { right: Right.editGoods },
  ),

  del('/product/:product', call => {
    const { ProductID } = requireProduct(call, Number(call.params.product))
    const Amount = findDeletionObstacleCode(call, ProductID)
    if (Amount) return { ret: 205, Amount, Msg: '已发生业务数据，无法直接删除' }
    clearStock(call, ProductID)
    call.db.run('delete from productcomponent where ParentProductID = ?', ProductID)
    for (const table of ['customeroffer', 'generalize', 'stocktransferitem', 'product']) {
      call.db.run(`delete from ${table} where StoreID = ? and ProductID = ?`, call.StoreID, ProductID)
    }
    return done()
  }, { right: Right.editGoods }),
]
