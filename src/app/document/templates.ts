import { isDone, type PageQuery, type Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import type { ReserveTemplate, SalesTemplate, TemplateHeader, TemplateLine } from '#model/template.ts'
import { toFeeRecord } from '#src/app/document/sale/saleRecords.ts'
import { splitFeesByPayer } from '#src/app/document/sale/savedSale.ts'
import { toRefusal } from '#src/datas/http.ts'
import { httpModel } from '#src/datas/template.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { toBillLines } from './lines.ts'
import { showNoLongerSoldNotice } from './scanning.ts'

/** A saved list of products that are sold or reserved again and again. Templates for sales also have extra fees. */
export interface GoodsTemplate extends Pick<GoodsForm, 'otherIncome' | 'otherExpend'> {
  ModelName: string
  /** `ID` is the id of the template's line; a new line has none. */
  items: (BillLine & Pick<TemplateLine, 'ID' | 'Status'>)[]
  header: Omit<TemplateHeader, 'ModelName'>
}

/** The server fills in all fields of the header that are 0. */
export const newTemplate = (
  form: Pick<GoodsTemplate, 'ModelName' | 'items' | 'otherIncome' | 'otherExpend'> = { ModelName: '', items: [] },
): GoodsTemplate =>
  ({ ...form, header: { ID: 0, StoreID: 0, GroupID: 0, Creater: 0, CreatedDate: 0, UpdateDate: 0, Status: 0 } })

const headerToSave = ({ header, ModelName }: GoodsTemplate): TemplateHeader => ({ ...header, ModelName, Status: header.ID ? 1 : 0 })

const lineToSave = (
  { ID = 0, ProductID, ProductName, ProductPic, BarCode, Spec, UnitID = 0, count, Description: Desc = '' }: GoodsTemplate['items'][number],
): TemplateLine => ({
  ID, StoreID: 0, ProductID, ProductName, ProductPic, BarCode, Spec, UnitID,
  Count: count, SalesModelID: 0, Price: 0, CreatedDate: 0, UpdateDate: 0, Desc,
})

/** Templates store no prices: each product gets its current retail price. */
const itemsFromLines = (lines: readonly TemplateLine[]) =>
  toBillLines(lines.map(line => ({ ...line, count: line.Count, price: line.RetailPrice ?? 0 })))

const fromSalesTemplate = (
  { SalesModel: { ModelName, ...header }, SalesIncomeExpendModel: fees, SalesModelProductList }: SalesTemplate,
): GoodsTemplate => ({
  ModelName,
  header,
  items: itemsFromLines(SalesModelProductList),
  ...splitFeesByPayer(fees, {
    SalesOtherIncome: sum([
      fees.IncomeFreightCost, fees.IncomeMaterialsCost, fees.IncomePackCost,
      fees.IncomeInstallCost, fees.IncomeRecycleCost, fees.IncomeOtherCost,
    ]),
    SalesOtherExpend: sum([
      fees.ExpendFreightCost, fees.ExpendMaterialsCost, fees.ExpendPackCost,
      fees.ExpendInstallCost, fees.ExpendOtherCost,
    ]),
  }),
})

const fromReserveTemplate = ({ OrderModel: { ModelName, ...header }, OrderModelProductList }: ReserveTemplate): GoodsTemplate =>
  ({ ModelName, header, items: itemsFromLines(OrderModelProductList) })

const saveSalesTemplate = (template: GoodsTemplate) => {
  const { SalesOtherIncomeExpendID: ID, SalesOrderID: SalesModelID, ...fees } = toFeeRecord(template)
  return httpModel.addSalesTemplate({
    SalesModel: headerToSave(template),
    SalesIncomeExpendModel: { ...fees, ID, SalesModelID, IsArrival: true },
    SalesModelProductList: template.items.map(lineToSave),
  })
}

const createTemplateReader = <T>(
  fetchTemplate: (ID: number) => Promise<Reply<T>>,
  convert: (template: T) => GoodsTemplate,
) => async (ID: number): Promise<Reply<GoodsTemplate>> => {
  const reply = await fetchTemplate(ID)
  return isDone(reply) && reply.Data ? { ret: reply.ret, Data: convert(reply.Data) } : toRefusal(reply)
}

interface TemplateKind {
  list: (query: PageQuery) => Promise<Reply<TemplateHeader[]>>
  read: (ID: number) => Promise<Reply<GoodsTemplate>>
  save: (template: GoodsTemplate) => Promise<Reply>
  remove: (ID: number) => Promise<Reply>
  /** The storage key that tells the billing page that its products come from a template. */
  key: 'salesTemplateID' | 'reserveTemplateID'
  /** The page that uses the template, and the rights that it needs. */
  bill: `/pages/index/billing/billing?${string}`
  rights: number[]
  hasFees: boolean
  /** Whether the page stays open after a changed template was saved. */
  staysOpen: boolean
}

export const goodsTemplateKinds: Record<'sale' | 'reservation', TemplateKind> = {
  sale: {
    list: httpModel.getSalesTemplateList,
    read: createTemplateReader(httpModel.getSalesTemplateInfo, fromSalesTemplate),
    save: saveSalesTemplate,
    remove: httpModel.delSalesTemplate,
    key: 'salesTemplateID',
    bill: '/pages/index/billing/billing?hover=0&saleButtonTag=1&fromTemplate=true',
    rights: [Right.billSales, Right.sell],
    hasFees: true,
    staysOpen: true,
  },
  reservation: {
    list: httpModel.getReserveTemplateList,
    read: createTemplateReader(httpModel.getReserveTemplateInfo, fromReserveTemplate),
    save: template =>
      httpModel.addReserveTemplate({ OrderModel: headerToSave(template), OrderModelProductList: template.items.map(lineToSave) }),
    remove: httpModel.delReserveTemplate,
    key: 'reserveTemplateID',
    bill: '/pages/index/billing/billing?hover=4&fromTemplate=true',
    rights: [Right.seeReservations, Right.reserve],
    hasFees: false,
    staysOpen: false,
  },
}

/**
 * Passes a template to the billing page, which is shown next. Products that are no longer sold are left out. Fees that the
 * template doesn't have stay on the form.
 */
export const passTemplateToForm = ({ key }: TemplateKind, { items: kept, otherIncome, otherExpend, header }: GoodsTemplate) => {
  const items = kept.filter(({ Status }) => Status !== 0)
  showNoLongerSoldNotice(kept.filter(line => !items.includes(line)))
  if (!items.length) return
  storage.set('shoppingArr', items)
  storage.set('shopping', {
    count: sum(items.map(({ count }) => count)),
    money: twoDecimal(sum(items.map(({ goodsMoney }) => goodsMoney))),
  })
  if (otherIncome?.otherIncomeAmount) storage.set('otherIncome', otherIncome)
  if (otherExpend?.otherExpendAmount) storage.set('otherExpend', otherExpend)
  storage.set(key, header.ID)
}
