/*
 * Stores document forms as named JSON templates for a store and lists them by type. Both routes
 * first turn the type in the path into a known one and check the caller's right to it. Saving then
 * checks the JSON and sets its costs to 0 before the form reaches the table.
 */
import { z } from 'zod'
import { Right } from '#model/rights.ts'
import { documentTemplateTypes, type DocumentTemplateType, type SavedDocumentTemplate } from '#model/template.ts'
import { forbid, may } from '#server/requests/access.ts'
import { created, refuse } from '#server/requests/replies.ts'
import { checkBodyLimits, tryParseJson } from '#server/requests/body.ts'
import { upsertRecord, earlierRecordID } from '#server/requests/submission.ts'
import { formText, paging, unixSeconds, text } from '#server/requests/fields.ts'
import { costFields, setFieldsToZero } from '#server/requests/hiddenCosts.ts'
import { post, type Call } from '#server/requests/http.ts'
import { maxForms } from '#server/requests/limits.ts'
import { pageReply } from '#server/requests/listQuery.ts'

/** Templates for documents that `goodsTemplates.ts` doesn't cover: the whole form as JSON, which only the app reads. */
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

/** A template needs the same right as its document, since it contains prices, amounts and parties. */
const rightByType: Record<DocumentTemplateType, number> = {
  SalesReturnOrder: Right.takeSalesReturn,
  CollectionOrder: Right.receivePayment,
  PurchaseOrder: Right.purchase,
  PurchaseReturnOrder: Right.returnPurchase,
  PaymentOrder: Right.pay,
  OtherIncome: Right.otherIncome,
  OtherExpenditure: Right.otherExpense,
}

/**
 * Case is ignored, but the spelling from `documentTemplateTypes` is returned: `purchaseorder` in
 * the path gives `PurchaseOrder`. Saving and listing thus use the same value, and the lookup in
 * `rightByType` finds its key.
 */
const requireAllowedTemplateType = (call: Call) => {
  const type = documentTemplateTypes.find(name => name.toLowerCase() === call.params.type?.toLowerCase()) ?? refuse('提交的内容有误，请检查后重试')
  return may(call, rightByType[type]) ? type : forbid()
}

/**
 * The form arrives as a string within the body, so its inner structure can be checked only after
 * parsing. Objects and arrays pass, while `12` and `null` fail; null needs its own test because
 * its typeof is also 'object'.
 */
const formJson = formText.refine(written => {
  const value = tryParseJson(written)
  checkBodyLimits(value)
  return typeof value === 'object' && value !== null
})

/** Sets the costs in a form's lines to 0, since not everybody may see them. The app reads the products again when it uses the template. */
export const removeCostsFromForm = (savedFormJson: string) => {
  const value = tryParseJson(savedFormJson)
  // This changes the parsed value in place, so the text must be built from it afterwards.
  setFieldsToZero(value, costFields)
  return JSON.stringify(value)
}

/**
 * This lists the rights of all types, so it can't tell which type is asked for.
 * `requireAllowedTemplateType` must still check the exact one in each handler.
 */
const anyTemplateRight = { right: Object.values(rightByType) }

export const formTemplateRoutes = [
  post('/template/:type', z.object({ TemplateName: text, TemplateValue: formJson }), (call, { TemplateName, TemplateValue }) => {
    const TemplateType = requireAllowedTemplateType(call)
    // A retry passes the ID of its earlier record, so it updates that template instead of adding
    // another.
    return created(upsertRecord(call, 'documenttemplate', { ID: earlierRecordID(call, 'documenttemplate') }, {
      TemplateType,
      TemplateName: TemplateName.trim() || refuse('请输入模板名称'),
      TemplateValue: removeCostsFromForm(TemplateValue),
      CreatedDate: unixSeconds(call.now),
    }))
  }, anyTemplateRight),

  post('/template/:type/list', z.object(paging), (call, asked) => pageReply<SavedDocumentTemplate>(call, {
    from: 'documenttemplate', where: [['StoreID = ?', call.StoreID], ['TemplateType = ?', requireAllowedTemplateType(call)]], order: 'ID desc',
  }, { ...asked, PageSize: Math.min(asked.PageSize, maxForms) }), { ...anyTemplateRight, isSlowRead: true }),
]
