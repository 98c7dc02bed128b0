import type { Product } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { uploadPictures } from '#src/app/pictures.ts'
import { may } from '#src/app/rights.ts'
import { lengthRefusal } from '#src/app/textLimits.ts'
import { httpProduct } from '#src/datas/product.ts'
import { initials } from '#src/utils/initials.ts'
import { isEmojiCharacter } from '#src/utils/inputs.ts'
import { groupDigits, twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'

/** A product on its page. `pictures` belong to its introduction; new ones are only on the phone until the product is saved. */
export interface Goods extends Product {
  pictures: string[]
}

export const newGoods = (): Goods => ({
  ProductID: 0, GroupID: 0, StoreID: 0, ProductName: '', Code: '', ProductNumber: '', BarCode: '', Spec: '',
  ProductTypeID: 0, UnitID: 0, BrandID: 0, WarehouseID: 0,
  Amount: 0, InitialStock: 0, InitialCost: 0, PurchaseCost: 0, WholesalePrice: 0, RetailPrice: 0, AgentPrice: 0, MinStock: 0, MaxStock: 0,
  Status: true, IsMaterial: true, Description: '', ProductPic: '', pictures: [],
})

export const toGoods = (product: Product): Goods => ({ ...product, pictures: product.ImageList?.split(';').filter(Boolean) ?? [] })

export const toProduct = ({ pictures: _, ...product }: Goods): Product => product

const priceFields = txt([
  { field: 'UnitCost', label: '库存成本价', right: Right.seeStockCost, isCost: true },
  { field: 'PurchaseCost', label: '采购价', right: Right.seePurchasePrice, isCost: true },
  { field: 'WholesalePrice', label: '批发价', right: Right.seeWholesalePrice, isCost: false },
  { field: 'RetailPrice', label: '零售价', right: undefined, isCost: false },
  { field: 'AgentPrice', label: '代理价', right: Right.seeAgentPrice, isCost: false },
] as const)

/** The prices that this user may see. Products without stock tracking aren't purchased, so they have no purchase price. */
export const visiblePriceFields = ({ IsZeroStock }: Product) =>
  priceFields.filter(({ field, right }) => (right === undefined || may(right)) && !(field === 'PurchaseCost' && IsZeroStock))

/** Sets the prices that this user may not see to 0, so that they can't find them in a copy of the product either. */
export const withoutHiddenPrices = (goods: Goods): Goods =>
  ({ ...goods, ...Object.fromEntries(priceFields.flatMap(({ field, right }) => right === undefined || may(right) ? [] : [[field, 0]])) })

/** All prices, since the user who enters a new product knows them. The purchase price comes last. */
export const newGoodsPriceFields = ({ IsZeroStock }: Product) => [
  ...priceFields.filter(({ field }) => field !== 'PurchaseCost'),
  ...priceFields.filter(({ field }) => field === 'PurchaseCost' && !IsZeroStock),
]

export const safetyStockText = ({ MinStock, MaxStock }: Product) =>
  [MinStock, MaxStock].map(bound => groupDigits(bound ? twoDecimal(bound) : '0.00')).join('-')

export const goodsRefusal = ({ ProductName }: Product, stored?: Product) => {
  const name = ProductName.trim()
  if (!name) return txt('请输入货品名称')
  if (isEmojiCharacter(name)) return txt('不能输入特殊字符')
  return lengthRefusal(name, 'goodsName', { stored: stored?.ProductName, words: txt('货品名称不能超过{}位') })
}

/** Adds a missing short code, and sets the stock to 0 if the product has no stock tracking. */
export const goodsToSend = <T extends Product>(goods: T): T => ({
  ...goods,
  ProductName: goods.ProductName.trim(),
  Code: goods.Code || initials(goods.ProductName.trim()),
  ...goods.IsZeroStock && { MinStock: 0, MaxStock: 0, Amount: 0 },
})

/** The product's unit may have been deleted in the meantime: creates it again. Returns a reply only if that failed. */
const createMissingUnit = async (goods: Goods): Promise<Reply | undefined> => {
  const UnitName = goods.unitName?.trim()
  if (!UnitName) return undefined
  const units = await httpProduct.getUnits()
  if (units.ret !== 200) return units
  const known = units.Data?.findLast(unit => unit.UnitName.trim() === UnitName)
  if (known) goods.UnitID = known.UnitID
  if (known) return undefined
  const reply = await httpProduct.createUnit({ UnitID: 0, GroupID: 0, StoreID: 0, UnitName, Code: '' })
  if (reply.ret !== 201 || !reply.Data) return reply
  goods.UnitID = reply.Data
  return undefined
}

/** Uploads new pictures, and creates the product's unit if the store doesn't have it. Returns a reply only if that failed. */
export const savePicturesAndUnit = async (goods: Goods): Promise<Reply | undefined> => {
  const main = { imgArr: goods.ProductPic ? [goods.ProductPic] : [] }
  const introduction = { imgArr: goods.pictures }
  const unstored = await Promise.all([main, introduction].map(form => uploadPictures(form, 'goods')))
  goods.ProductPic = main.imgArr[0] ?? ''
  goods.pictures = introduction.imgArr
  return unstored.find(Boolean) ?? createMissingUnit(goods)
}
