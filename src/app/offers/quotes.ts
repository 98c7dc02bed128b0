import type { CustomerOffer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import { isDone, type Reply } from '#model/reply.ts'
import type { OfferTemplateLine, TemplateHeader } from '#model/template.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpModel } from '#src/datas/template.ts'
import { storage } from '#src/runtime/storage.ts'

/** What goods are quoted at. */
export interface Quote {
  /** 0 = no quote yet. */
  quotePrice: number
  Description: string
}

/** Goods in a quotation that is put together. */
export interface QuoteLine extends Quote, Pick<Product, 'ProductID' | 'ProductName' | 'Spec' | 'ProductPic' | 'BarCode' | 'UnitID'> {}

export interface Quotation extends Pick<TemplateHeader, 'Version'> {
  /** The template that it comes from; 0 = none. */
  ID: number
  ModelName: string
  lines: QuoteLine[]
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The lines of a quotation, on their way to goods' prices and back. */
    quoteList: QuoteLine[]
    /** The template that was chosen for a customer's quotation. */
    offerTemplateListInfo: { templateID: number, ModelName: string }
    /** The quote whose history is looked at. */
    offer: CustomerOffer
    /** The goods that are quoted by themselves. */
    selectedProduct: Product
  }
}

export const toQuoteLine = (
  { ProductID, ProductName, Spec, ProductPic, BarCode, UnitID }: Omit<QuoteLine, keyof Quote>,
  quote: Quote,
): QuoteLine => ({ ProductID, ProductName, Spec, ProductPic, BarCode, UnitID, ...quote })

/** Changes the line of the same goods, or adds one. */
export const upsertQuote = (lines: readonly QuoteLine[], quote: QuoteLine) =>
  lines.some(({ ProductID }) => ProductID === quote.ProductID)
    ? lines.map(line => line.ProductID === quote.ProductID ? quote : line)
    : [...lines, quote]

/** In the order of a list of goods; what it doesn't show follows. */
export const sortLikeGoods = (goods: readonly Pick<Product, 'ProductID'>[], lines: readonly QuoteLine[]) => {
  const places = new Map(goods.map(({ ProductID }, index) => [ProductID, index]))
  const placeOf = ({ ProductID }: QuoteLine) => places.get(ProductID) ?? goods.length
  return lines.toSorted((a, b) => placeOf(a) - placeOf(b))
}

const fromTemplateLine = ({ Offer, Desc = '', Spec = '', UnitID = 0, ...goods }: OfferTemplateLine) =>
  toQuoteLine({ ...goods, Spec, UnitID }, { quotePrice: Offer, Description: Desc })

export const fetchQuotation = async (templateID: number): Promise<Reply<Quotation>> => {
  const reply = await httpModel.getQuoteTemplateInfo(templateID)
  if (!isDone(reply) || !reply.Data) return toRefusal(reply)
  const { OfferModel: { ID, Version, ModelName }, OfferModelProductList } = reply.Data
  return { ret: reply.ret, Data: { ID, Version, ModelName, lines: OfferModelProductList.map(fromTemplateLine) } }
}

const storeID = () => storage.get('loginInfo')?.StoreID ?? 0

/** Keeps a quotation as a template, with these lines only: a new one, or in the place of the one that it comes from. */
export const saveTemplate = ({ ID, Version, ModelName, lines }: Quotation) => {
  const common = { ID, StoreID: storeID(), OfferModelID: ID, CreatedDate: 0, UpdateDate: 0 }
  return httpModel.addQuoteTemplate({
    OfferModel: { ...common, Version, GroupID: 0, ModelName, Creater: 0, Status: 0 },
    OfferModelProductList: lines.map(({ ProductID, ProductName, ProductPic, BarCode, UnitID, quotePrice, Description }) => ({
      ...common, ProductID, ProductName, ProductPic, BarCode, Unit: UnitID,
      Offer: quotePrice, RetailPrice: quotePrice, Desc: Description,
    })),
  })
}

/** What a customer is promised for goods from now on. */
export const toCustomerOffer = (
  TargetID: number,
  { ProductID, ProductName }: Pick<Product, 'ProductID' | 'ProductName'>,
  { quotePrice, Description }: Quote,
): CustomerOffer => ({
  OfferID: 0, GroupID: 0, StoreID: storeID(), ProductID, ProductName, TargetID,
  RetailPrice: quotePrice, WholesalePrice: quotePrice, KeyAccountPrice: 0, OperatorID: 0, Desc: Description,
})
