import type { Reply } from '#model/reply.ts'
import type { DocumentTemplateType } from '#model/template.ts'
import { allocatePayments } from '#src/app/document/amounts.ts'
import { goodsTemplateKinds, newTemplate } from '#src/app/document/templates.ts'
import { isStoredParty, type Party } from '#src/app/parties/party.ts'
import { uploadPictures } from '#src/app/pictures.ts'
import { httpModel } from '#src/datas/template.ts'
import { submissionKeys } from '#src/runtime/submission.ts'
import { txt } from '#src/utils/txt.ts'
import type { BillingState, BillingForms } from './kinds/billingForms.ts'
import { hasGoods, isFundKind, type BillingKind } from './kinds/kind.ts'

/**
 * Templates of these documents hold the whole form. Templates of sales and reservations hold only the products, which get
 * the latest prices.
 */
const templateTypes: Partial<Record<keyof BillingForms, DocumentTemplateType>> = {
  saleReturn: 'SalesReturnOrder',
  salePayment: 'CollectionOrder',
  purchaseShipment: 'PurchaseOrder',
  purchaseReturn: 'PurchaseReturnOrder',
  purchasePayment: 'PaymentOrder',
  otherIncome: 'OtherIncome',
  otherExpense: 'OtherExpenditure',
}

export const findTemplateType = ({ form }: BillingKind) => templateTypes[form]

/** Why the form can't be saved as a template yet. */
export const templateRefusal = (bill: BillingState, kind: BillingKind) => {
  if (hasGoods(kind)) return bill.forms[kind.form].items.length ? undefined : txt('请先选择货品')
  const hasAmount = bill.forms[kind.form].totalAmount > 0
  if (isFundKind(kind)) return hasAmount ? undefined : kind.form === 'otherIncome' ? txt('请输入收入金额') : txt('请输入支出金额')
  if (hasAmount && isStoredParty(bill.forms[kind.form].party)) return undefined
  return kind.party === 'customer' ? txt('请选择客户并输入金额') : txt('请选择供应商并输入金额')
}

/** Leaves out balances: they change, and not everyone may see them. The form reads them again. */
const pickIDAndName = (party: Party): Party => 'SupplierID' in party
  ? { SupplierID: party.SupplierID, SupplierName: party.SupplierName }
  : { CustomerID: party.CustomerID, Name: party.Name, CustomerType: party.CustomerType }

/** The fields that a template holds. `purchaseExpress` is the freight of a purchase. */
export type TemplateForm = Partial<BillingForms[keyof BillingForms] & Pick<BillingState, 'purchaseExpress'>>

/**
 * Separates a return from its sale or purchase. Without that document, everything is paid back in money, nothing to a card
 * or as points.
 */
const withoutReturnLink = (form: BillingForms[keyof BillingForms]) => 'returnable' in form && form.returnable
  ? allocatePayments(
      { ...form, returnable: undefined, seller: undefined, memberDebit: 0, pointDebit: 0, deductibleAmount: 0 },
      { isReturn: true, defaultReceive: false },
    )
  : form

/** Ids and links that belong to one document. A template with a `RequestID` would replace the document that it made last. */
const ownKeys = {
  ...submissionKeys,
  sent: undefined, reached: undefined, scanned: undefined, relevanceOrderList: undefined, debtParty: undefined,
  SalesOrderID: undefined, PurchaseOrderID: undefined, PurchaseExpressFeeID: undefined, expressItem: undefined,
}

/** The form as text for a template. */
export const toTemplateValue = (form: BillingForms[keyof BillingForms], purchaseExpress: BillingState['purchaseExpress']) => JSON.stringify({
  ...withoutReturnLink(form), ...ownKeys,
  purchaseExpress: 'PurchaseExpressFeePrice' in form ? purchaseExpress : undefined,
  party: form.party && pickIDAndName(form.party),
  otherCompany: 'otherCompany' in form && form.otherCompany ? pickIDAndName(form.otherCompany) : undefined,
})

/** Any employee may have written the template, and not with this app. */
export const parseTemplateValue = (value: string): TemplateForm =>
  Object.fromEntries(Object.entries(JSON.parse(value)).filter(([name]) => !(name in ownKeys)))

export const saveTemplate = async (bill: BillingState, kind: BillingKind, name: string): Promise<Reply> => {
  const TemplateType = findTemplateType(kind)
  const form = bill.forms[kind.form]
  if (!TemplateType && 'items' in form) {
    const { items, otherIncome, otherExpend } = form
    return goodsTemplateKinds[kind.form === 'pageItem' ? 'reservation' : 'sale']
      .save(newTemplate({ ModelName: name, items, otherIncome, otherExpend }))
  }
  if (!TemplateType) return { ret: 0 }
  // Upload the pictures first: other phones can't read them from this one.
  const uploadError = 'imgArr' in form ? await uploadPictures(form, 'document') : undefined
  return uploadError ?? httpModel.addTemplate(
    { TemplateName: name, TemplateType, TemplateValue: toTemplateValue(form, bill.purchaseExpress) },
  )
}
