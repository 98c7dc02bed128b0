import type { Product } from '#model/goods.ts'
import type { GeneralizeOfferInfo, PriceType } from '#model/promotion.ts'
import { isDone, type Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { mergedLines, withGoodsMoney } from '#src/app/document/lines.ts'
import { updateListedDocument } from '#src/app/document/savedDocument.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { may } from '#src/app/rights.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpGeneralize } from '#src/datas/promotion.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { navigateBack } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { ignoreWhileRunning } from '#src/utils/accidentalTaps.ts'
import { txt } from '#src/utils/txt.ts'

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The products of the offer that was saved last. */
    quotationList: BillLine[]
  }
}

interface PriceKind {
  value: PriceType
  text: string
  field?: 'RetailPrice' | 'WholesalePrice' | 'AgentPrice'
  right?: number
}

const allPriceKinds: PriceKind[] = txt([
  { value: 1, text: '自定义' },
  { value: 2, text: '零售价', field: 'RetailPrice' },
  { value: 3, text: '批发价', field: 'WholesalePrice', right: Right.seeWholesalePrice },
  { value: 4, text: '代理价', field: 'AgentPrice', right: Right.seeAgentPrice },
])

/** The kinds of prices for an offer: one that is entered, and those of the product that the user may see. */
export const priceKinds = () => allPriceKinds.filter(({ right }) => right === undefined || may(right))

/** 0 if the price has yet to be entered. */
export const priceOfKind = (goods: Partial<Pick<Product, 'RetailPrice' | 'WholesalePrice' | 'AgentPrice'>>, kind: PriceType) => {
  const field = allPriceKinds.find(({ value }) => value === kind)?.field
  return field && goods[field] || 0
}

/** Several products that a store offers to others under one link. */
export interface Offer {
  /** 0 = not saved yet. */
  ID: number
  Version?: number
  /** In Unix seconds. */
  Created?: number
  OfferName: string
  IsCopy: boolean
  lines: BillLine[]
}

export const newOffer = (): Offer => ({ ID: 0, OfferName: '', IsCopy: true, lines: [] })

/** The offer's own name; without one, the shop's. */
export const offerName = ({ OfferName }: Offer) => OfferName.trim() || (storage.get('loginInfo')?.ShopName ?? '')

export const fetchOffer = async (ID: number): Promise<Reply<Offer>> => {
  const reply = await httpGeneralize.getGeneralizeOrderInfo(ID)
  if (!isDone(reply) || !reply.Data) return toRefusal(reply)
  const { GeneralizeOffer: { OfferName, IsCopy, Version, Created }, OfferProducts } = reply.Data
  const lines = OfferProducts.map(({ ID: OrderProductID, ProductID, ProductName, Image, Spec, unitName, OfferPrice, Count, PriceType }) =>
    withGoodsMoney({
      OrderProductID, ProductID, ProductName, ProductPic: Image, BarCode: '', Spec, UnitID: 0, unitName,
      price: OfferPrice, count: Count, PriceType,
    }))
  return { ret: reply.ret, Data: { ID, Version, Created, OfferName, IsCopy, lines } }
}

/** Puts the user's changes into the latest version of an offer. */
export const mergeOffer = (latest: Offer, { loaded, typed }: LocalEdit<Offer>): Offer =>
  ({ ...applyEdit(latest, { loaded, typed }), lines: mergedLines(latest.lines, { loaded: loaded.lines, typed: typed.lines }) })

/** The offer as a request. The server sets the fields that are 0 here. */
export const toOfferRequest = (offer: Offer): GeneralizeOfferInfo => {
  const { ID, Version, IsCopy, lines } = offer
  const StoreID = storage.get('loginInfo')?.StoreID ?? 0
  return {
    GeneralizeOffer: {
      ID, Version, StoreID, GroupID: 0, OfferName: offerName(offer), Creater: 0, Created: 0, Updated: 0, Status: true, IsCopy,
    },
    OfferProducts: lines.map(({ OrderProductID = 0, ProductID, ProductName, ProductPic, Spec, price, count, PriceType = 2 }) => ({
      ID: OrderProductID, GeneralizeOfferID: 0, StoreID, ProductID, ProductName, OfferPrice: price,
      Updated: 0, Image: ProductPic, Count: count, Spec, PriceType,
    })),
  }
}

/** Asks, deletes an offer or an order, and returns to the list of documents that has opened it. */
export const useOfferDeletion = (call: () => Promise<Reply>, question: string = txt('删除后不能恢复单据，是否删除')) => {
  const { send, finish } = useFormSubmit({ isPageForm: false })
  return ignoreWhileRunning(async () => {
    if (!await showModal({ content: translateTxt(question), danger: true })) return
    if (!await send(call, txt('删除失败'))) return
    updateListedDocument({ IsDelStatus: true })
    await finish(txt('删除成功'), navigateBack, 1000)
  })
}
