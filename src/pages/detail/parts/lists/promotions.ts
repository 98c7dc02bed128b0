import type { GeneralizeOffer, GeneralizeOfferOrder, GeneralizeQuery } from '#model/promotion.ts'
import type { Reply } from '#model/reply.ts'
import { detailTxt } from '#src/app/language.ts'
import { httpGeneralize } from '#src/datas/promotion.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'
import { formatSpecial, formatTime } from '#src/utils/dates.ts'
import { txt } from '#src/utils/txt.ts'
import { createRowMapper, mapReplyRows, type DocumentList } from '../documentList.ts'
import { parseDocumentNumber } from './queries.ts'

type Promotion = Pick<GeneralizeOffer, 'ID' | 'Created'>
  & Partial<
    & Pick<GeneralizeOffer, 'OfferName' | 'CodeID' | 'ShopName'>
    & Pick<GeneralizeOfferOrder, 'OrderID' | 'GeneralizeOfferID' | 'SalesStoreName' | 'StoreName'>
  >

interface PromotionKind extends Pick<DocumentList, 'text' | 'add'> {
  key: string
  read: (query: GeneralizeQuery) => Promise<Reply<Promotion[]>>
  title: (row: Promotion) => string | undefined
  view: (row: Promotion) => Url
}

/** Lists of sent and received offers, and of the orders that were placed from them. */
const createPromotionList = ({ key, read, title, view, ...list }: PromotionKind): DocumentList => {
  const toRow = createRowMapper<Promotion>(promotion => ({
    id: promotion.ID,
    group: '',
    title: title(promotion) ?? '',
    notes: [
      ...promotion.ShopName ? [promotion.ShopName] : [],
      String(promotion.CodeID ?? promotion.OrderID ?? ''),
      formatTime(new Date(promotion.Created * 1000)).slice(0, 16),
    ],
  }), view)
  return {
    ...list,
    search: { key, fields: [{ text: '', hint: txt('单据号'), isDocument: text => parseDocumentNumber(text) > 0 }] },
    read: async ({ Page, PageSize, text, startDate, endDate }) =>
      mapReplyRows(await read({ Page, PageSize, OrderID: text, Start: formatSpecial(startDate), End: formatSpecial(endDate) }), toRow),
  }
}

export const receivedOffers = createPromotionList({
  text: txt('收到推广'), key: 'receiveOffer', read: httpGeneralize.getGeneralizReceiveList,
  title: ({ OfferName }) => OfferName,
  view: ({ ID, ShopName, GeneralizeOfferID }) =>
    pageUrl('/pages/detail/offer/receiveOffer/receiveOffer', { ID, ShopName, GeneralizeOfferID }),
})

export const sentOffers = createPromotionList({
  text: txt('发出推广'), key: 'handOffer', read: httpGeneralize.getGeneralizeList,
  title: ({ OfferName }) => OfferName,
  view: ({ ID }) => pageUrl('/pages/detail/offer/handOffer/handOffer', { ID }),
  add: { text: txt('报价'), open: () => navigateTo('/pages/index/billing/selectGoods/selectGoods?formDetail=true&type=0') },
})

export const ownOrders = createPromotionList({
  text: txt('自己下单'), key: 'selfOfferOrder', read: httpGeneralize.postMyorderList,
  title: ({ SalesStoreName }) => SalesStoreName,
  view: ({ ID }) => pageUrl('/pages/detail/offerOrder/selfOfferOrder/selfOfferOrder', { ID }),
})

export const customerOrders = createPromotionList({
  text: txt('客户下单'), key: 'otherOfferOrder', read: httpGeneralize.postOthersOrderList,
  title: ({ StoreName = '' }) => detailTxt('下单人', StoreName),
  view: ({ ID, GeneralizeOfferID }) => pageUrl('/pages/detail/offerOrder/otherOfferOrder/otherOfferOrder', { ID, GeneralizeOfferID }),
})
