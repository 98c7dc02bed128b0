import type { CustomerOffer } from '#model/customer.ts'
import type { Product } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import type { OfferTemplate, OfferTemplateLine } from '#model/template.ts'
import { isDone } from '#src/app/entry.ts'
import { refused } from '#src/datas/http.ts'
import { httpModel } from '#src/datas/template.ts'
import { storage } from '#src/runtime/storage.ts'

/** What goods are quoted at. */
export interface Quote {
  /** 0 = no quote yet. */
  quotePrice: number
  Description: string
}

/** Goods in a quotation that is put together. */
export interface QuoteLine extends Quote, Pick<Product, 'ProductID' | 'ProductName' | 'Spec' | 'ProductPic' | 'BarCode' | 'UnitID'> {
  /** The number of the template's line that it comes from. */
  ID?: number
}

export interface Quotation {
  ModelName: string
  lines: QuoteLine[]
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The lines of a quotation, on their way to goods' prices and back. */
    quoteList: QuoteLine[]
    /** The template that was chosen for a customer's quotation. */
    offerTemplateListInfo: { templateID: number, hasTemplate: true, ModelName: string }
    /** The quote whose history is looked at. */
    offer: CustomerOffer
    /** The goods that are quoted by themselves. */
    selectedProduct: Product
  }
}

export const quoted = ({ ProductID, ProductName, Spec, ProductPic, BarCode, UnitID }: Omit<QuoteLine, keyof Quote>, quote: Quote): QuoteLine =>
  ({ ProductID, ProductName, Spec, ProductPic, BarCode, UnitID, ...quote })

/** Changes the line of the same goods, or adds one. */
export const withQuote = (lines: readonly QuoteLine[], quote: QuoteLine) =>
  lines.some(({ ProductID }) => ProductID === quote.ProductID)
    ? lines.map(line => line.ProductID === quote.ProductID ? { ...line, ...quote } : line)
    : [...lines, quote]

/** In the order of a list of goods; what it doesn't show follows. */
export const inOrderOf = (goods: readonly Pick<Product, 'ProductID'>[], lines: readonly QuoteLine[]) => {
  const places = new Map(goods.map(({ ProductID }, place) => [ProductID, place]))
  const placeOf = ({ ProductID }: QuoteLine) => places.get(ProductID) ?? goods.length
  return lines.toSorted((a, b) => placeOf(a) - placeOf(b))
}

/** The numbers of the stored lines that were taken out since. */
export const takenOut = (stored: readonly QuoteLine[], lines: readonly QuoteLine[]) => {
  const left = new Set(lines.map(({ ID }) => ID))
  return stored.flatMap(({ ID }) => ID && !left.has(ID) ? ID : [])
}

const lineOf = ({ ID, Offer, Desc = '', Spec = '', UnitID = 0, ...goods }: OfferTemplateLine): QuoteLine =>
  ({ ID, ...quoted({ ...goods, Spec, UnitID }, { quotePrice: Offer, Description: Desc }) })

export const readQuotation = async (templateID: number): Promise<Reply<Quotation>> => {
  const reply = await httpModel.getQuoteTemplateInfo(templateID)
  if (!isDone(reply) || !reply.Data) return refused(reply)
  const { OfferModel, OfferModelProductList } = reply.Data
  return { ret: reply.ret, Data: { ModelName: OfferModel.ModelName, lines: OfferModelProductList.map(lineOf) } }
}

const store = () => storage.get('loginInfo')?.StoreID ?? 0

/** A quotation as a template: a new one, or the one with this number. */
const templateOf = ({ ModelName, lines }: Quotation, ID: number): OfferTemplate => {
  const common = { ID, StoreID: store(), OfferModelID: ID, CreatedDate: 0, UpdateDate: 0 }
  return {
    OfferModel: { ...common, GroupID: 0, ModelName, Creater: 0, Status: 0 },
    OfferModelProductList: lines.map(({ ProductID, ProductName, ProductPic, BarCode, UnitID, quotePrice, Description }) =>
      ({ ...common, ProductID, ProductName, ProductPic, BarCode, Unit: UnitID, Offer: quotePrice, RetailPrice: quotePrice, Desc: Description })),
  }
}

/** Saves a quotation as a template, under its number if it has one already. Lines that were taken out since it was read go first. */
export const saveTemplate = async (quotation: Quotation, ID = 0, stored: readonly QuoteLine[] = []) => {
  const template = templateOf(quotation, ID)
  const gone = takenOut(stored, quotation.lines)
  if (!gone.length) return httpModel.addQuoteTemplate(template)
  const reply = await httpModel.delOfferTemplateProduct(ID, gone)
  return isDone(reply) ? httpModel.putQuoteTemplate(template) : reply
}

/** What a customer is promised for goods from now on. */
export const offerTo = (TargetID: number, { ProductID, ProductName }: Pick<Product, 'ProductID' | 'ProductName'>, { quotePrice, Description }: Quote): CustomerOffer => ({
  OfferID: 0, GroupID: 0, StoreID: store(), ProductID, ProductName, TargetID, RetailPrice: quotePrice, WholesalePrice: quotePrice, KeyAccountPrice: 0, OperatorID: 0, Desc: Description,
})
