import { z } from 'zod'
import { Right } from '#model/rights.ts'
import { documentTemplateTypes, type DocumentTemplateType, type SavedDocumentTemplate } from '#model/template.ts'
import { forbid, may } from '#server/requests/access.ts'
import { created, refuse } from '#server/requests/answers.ts'
import { checkLists, readJson } from '#server/requests/body.ts'
import { keepRecord, madeBefore } from '#server/requests/entries.ts'
import { formText, paging, seconds, text } from '#server/requests/fields.ts'
import { costs, hide } from '#server/requests/hiddenCosts.ts'
import { post, type Call } from '#server/requests/http.ts'
import { mostForms } from '#server/requests/limits.ts'
import { pageOf } from '#server/requests/paged.ts'

/** All other bills are kept as the whole form that a phone held, which only phones read. */
export const formTables = `
  create table if not exists documenttemplate (
    ID integer primary key autoincrement,
    StoreID integer not null,
    TemplateType text not null,
    TemplateName text not null,
    TemplateValue text not null,
    CreatedDate integer not null
  );
  create index if not exists documenttemplateType on documenttemplate (StoreID, TemplateType, ID);`

/** Whoever may bill a document may use its templates: they hold its prices, amounts and parties. */
const rights: Record<DocumentTemplateType, number> = {
  SalesReturnOrder: Right.takeSalesReturn,
  CollectionOrder: Right.receivePayment,
  PurchaseOrder: Right.purchase,
  PurchaseReturnOrder: Right.returnPurchase,
  PaymentOrder: Right.pay,
  OtherIncome: Right.otherIncome,
  OtherExpenditure: Right.otherExpense,
}

const typeOf = (call: Call) => {
  const type = documentTemplateTypes.find(name => name.toLowerCase() === call.params.type?.toLowerCase()) ?? refuse('提交的内容有误，请检查后重试')
  return may(call, rights[type]) ? type : forbid()
}

const form = formText.refine(written => {
  const value = readJson(written)
  checkLists(value)
  return typeof value === 'object' && value !== null
})

/** What goods cost stands in the lines of a form too, and not everybody is shown it. Whoever bills with the form reads the goods anew. */
export const withoutCosts = (written: string) => {
  const value = readJson(written)
  hide(value, costs)
  return JSON.stringify(value)
}

const guard = { right: Object.values(rights) }

export const formTemplateRoutes = [
  post('/template/:type', z.object({ TemplateName: text, TemplateValue: form }), (call, { TemplateName, TemplateValue }) => {
    const TemplateType = typeOf(call)
    return created(keepRecord(call, 'documenttemplate', { ID: madeBefore(call, 'documenttemplate') }, {
      TemplateType,
      TemplateName: TemplateName.trim() || refuse('请输入模板名称'),
      TemplateValue: withoutCosts(TemplateValue),
      CreatedDate: seconds(call.now),
    }))
  }, guard),

  post('/template/:type/list', z.object(paging), (call, asked) => pageOf<SavedDocumentTemplate>(call, {
    from: 'documenttemplate', where: [['StoreID = ?', call.StoreID], ['TemplateType = ?', typeOf(call)]], order: 'ID desc',
  }, { ...asked, PageSize: Math.min(asked.PageSize, mostForms) }), { ...guard, reads: true }),
]
