import type { PageQuery } from '#model/reply.ts'
import type {
  DocumentTemplate, DocumentTemplateType, OfferTemplate, ReserveTemplate, SalesTemplate, SavedDocumentTemplate, TemplateHeader,
} from '#model/template.ts'
import { del, get, post, put } from '#src/datas/http.ts'

/** Requests all templates: without a search text or a period. */
const unfiltered = { ModelName: '', Start: 0, End: 0 }

/** Adding a template with an existing id replaces this template and all its lines. */
export const httpModel = {
  addQuoteTemplate: (template: OfferTemplate) => post('/model/offer', template),
  putQuoteTemplate: (template: OfferTemplate) => put('/model/offer', template),
  getQuoteTemplateInfo: (templateID: number) => get<OfferTemplate>(`/model/offer/info/${templateID}`),
  getQuoteTemplateList: (query: PageQuery) => post<TemplateHeader[]>('/model/offer/list', { ...unfiltered, ...query }),
  delOfferTemplate: (templateID: number) => del(`/model/offer/${templateID}`),
  delOfferTemplateProduct: (templateID: number, lineIDs: readonly number[]) =>
    del(`/model/offer/product/${templateID}/${lineIDs.join(',')}`),

  addSalesTemplate: (template: SalesTemplate) => post('/model/sales', template),
  getSalesTemplateInfo: (templateID: number) => get<SalesTemplate>(`/model/sales/info/${templateID}`),
  getSalesTemplateList: (query: PageQuery) => post<TemplateHeader[]>('/model/sales/list', { ...unfiltered, ...query }),
  delSalesTemplate: (templateID: number) => del(`/model/sales/${templateID}`),
  delSalesTemplateProduct: (templateID: number, lineIDs: readonly number[]) =>
    del(`/model/sales/product/${templateID}/${lineIDs.join(',')}`),

  addReserveTemplate: (template: ReserveTemplate) => post('/model/order', template),
  getReserveTemplateInfo: (templateID: number) => get<ReserveTemplate>(`/model/order/info/${templateID}`),
  getReserveTemplateList: (query: PageQuery) => post<TemplateHeader[]>('/model/order/list', { ...unfiltered, ...query }),
  delReserveTemplate: (templateID: number) => del(`/model/order/${templateID}`),
  delReserveTemplateProduct: (templateID: number, lineIDs: readonly number[]) =>
    del(`/model/order/product/${templateID}/${lineIDs.join(',')}`),

  addTemplate: (template: DocumentTemplate) => post(`/template/${template.TemplateType}`, template),
  getTemplateList: (query: PageQuery, type: DocumentTemplateType) => post<SavedDocumentTemplate[]>(`/template/${type}/list`, query),
}
