import type { CustomerOffer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import { isDone, type Reply } from '#model/reply.ts'
import type { OfferTemplateLine, TemplateHeader } from '#model/template.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpModel } from '#src/datas/template.ts'
import { storage } from '#src/runtime/storage.ts'

/** The price that is quoted to a customer for a product. */
export interface Quote {
  /** 0 = no quote yet. */
  quotePrice: number
  Description: string
}

/** A product in a quotation. */
export interface QuoteLine extends Quote, Pick<Product, 'ProductID' | 'ProductName' | 'Spec' | 'ProductPic' | 'BarCode' | 'UnitID'> {}

export interface Quotation extends Pick<TemplateHeader, 'Version'> {
  /** The template that the quotation was made from; 0 = none. */
  ID: number
  ModelName: string
  lines: QuoteLine[]
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The lines of a quotation, passed to the page where their prices are entered, and back. */
    quoteList: QuoteLine[]
    /** The template that was chosen for a customer's quotation. */
    offerTemplateListInfo: { templateID: number, ModelName: string }
    /** The quote whose history is opened. */
    offer: CustomerOffer
    /** The product that was chosen for a single quote. */
    selectedProduct: Product
  }
}

export const toQuoteLine = (
  { ProductID, ProductName, Spec, ProductPic, BarCode, UnitID }: Omit<QuoteLine, keyof Quote>,
  quote: Quote,
): QuoteLine => ({ ProductID, ProductName, Spec, ProductPic, BarCode, UnitID, ...quote })

/** Replaces the line of the same product, or adds a new one. */
export const upsertQuote = (lines: readonly QuoteLine[], quote: QuoteLine) =>
  lines.some(({ ProductID }) => ProductID === quote.ProductID)
    ? lines.map(line => line.ProductID === quote.ProductID ? quote : line)
    : [...lines, quote]

/** Sorts the lines in the order of `goods`. Lines of other products come last. */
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

/** Saves a quotation as a template: as a new one, or in place of the one that it was made from. */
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

/** The quote as a request, for the customer `TargetID`. */
export const quoteToSend = (
  TargetID: number,
  { ProductID, ProductName }: Pick<Product, 'ProductID' | 'ProductName'>,
  { quotePrice, Description }: Quote,
): CustomerOffer => ({
  OfferID: 0, GroupID: 0, StoreID: storeID(), ProductID, ProductName, TargetID,
  RetailPrice: quotePrice, WholesalePrice: quotePrice, KeyAccountPrice: 0, OperatorID: 0, Desc: Description,
})
