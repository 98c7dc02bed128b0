import type { PageQuery, Reply } from '#model/reply.ts'
import type { TemplateHeader } from '#model/template.ts'
import { goodsTemplateKinds } from '#src/app/document/templates.ts'
import { httpModel } from '#src/datas/template.ts'
import type { Path } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

interface TemplateKind {
  id: number
  name: string
  list: (query: PageQuery) => Promise<Reply<TemplateHeader[]>>
  /** The page of a single template. */
  page: Path
  add: { text: string, page: Path | `${Path}?${string}` }
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The kind of templates that the list shows. */
    currentTemplateType: { currentType: Pick<TemplateKind, 'id' | 'name'>, currentIndex: number }
  }
}

const folder = '/pages/personal/pages/personal/templateManage'

export const templateKinds: [TemplateKind, ...TemplateKind[]] = [
  {
    id: 1,
    name: txt('客户报价'),
    list: httpModel.getQuoteTemplateList,
    page: `${folder}/CustomerOffer/CustomerOfferTemplate`,
    add: { text: txt('添加报价模板'), page: `${folder}/CustomerOffer/selectGoods?isAddTemplate=1` },
  },
  {
    id: 2,
    name: txt('销售出货'),
    list: goodsTemplateKinds.sale.list,
    page: `${folder}/SalesTemplate/editSalesTemplate`,
    add: { text: txt('添加销售模板'), page: `${folder}/SalesTemplate/addSalesTemplate` },
  },
  {
    id: 3,
    name: txt('预订单'),
    list: goodsTemplateKinds.reservation.list,
    page: `${folder}/ReserveTemplate/editReserveTemplate`,
    add: { text: txt('添加预订单模板'), page: `${folder}/ReserveTemplate/addReserveTemplate` },
  },
]

export const readCurrentTemplateKind = () =>
  templateKinds.find(({ id }) => id === storage.get('currentTemplateType')?.currentType.id) ?? templateKinds[0]

export const saveCurrentTemplateKind = (kind: TemplateKind) =>
  storage.set('currentTemplateType', { currentType: { id: kind.id, name: kind.name }, currentIndex: templateKinds.indexOf(kind) })
