import type { Reply } from '#model/reply.ts'
import type { DocumentTemplateType } from '#model/template.ts'
import { settled } from '#src/app/document/amounts.ts'
import { goodsTemplates, newTemplate } from '#src/app/document/templates.ts'
import { isStoredParty, type Party } from '#src/app/parties/walkIns.ts'
import { storePictures } from '#src/app/pictures.ts'
import { httpModel } from '#src/datas/template.ts'
import { notEntered } from '#src/runtime/sent.ts'
import { txt } from '#src/utils/written.ts'
import type { Billing, Forms } from './kinds/forms.ts'
import { hasGoods, isFund, type Kind } from './kinds/kind.ts'

/** Of a sale and a reservation the goods are kept, and priced anew; of all others the whole form. */
const formTypes: Partial<Record<keyof Forms, DocumentTemplateType>> = {
  saleReturn: 'SalesReturnOrder',
  salePayment: 'CollectionOrder',
  purchaseShipment: 'PurchaseOrder',
  purchaseReturn: 'PurchaseReturnOrder',
  purchasePayment: 'PaymentOrder',
  otherIncome: 'OtherIncome',
  otherExpense: 'OtherExpenditure',
}

export const formType = ({ form }: Kind) => formTypes[form]

/** Why there is nothing to keep yet. */
export const keepingRefusal = (bill: Billing, kind: Kind) => {
  if (hasGoods(kind)) return bill.forms[kind.form].items.length ? undefined : txt('请先选择货品')
  const hasAmount = bill.forms[kind.form].totalAmount > 0
  if (isFund(kind)) return hasAmount ? undefined : kind.form === 'otherIncome' ? txt('请输入收入金额') : txt('请输入支出金额')
  if (hasAmount && isStoredParty(bill.forms[kind.form].party)) return undefined
  return kind.party === 'customer' ? txt('请选择客户并输入金额') : txt('请选择供应商并输入金额')
}

/** Balances change, and not everybody may see them: the name is enough to find the rest again. */
const named = (party: Party): Party => 'SupplierID' in party
  ? { SupplierID: party.SupplierID, SupplierName: party.SupplierName }
  : { CustomerID: party.CustomerID, Name: party.Name, CustomerType: party.CustomerType }

/** What a template holds of a form, with the freight of a purchase. */
export type KeptForm = Partial<Forms[keyof Forms] & Pick<Billing, 'purchaseExpress'>>

/** A return without the document from which it started gives all back in money. */
const withoutSource = (form: Forms[keyof Forms]) => 'returnable' in form && form.returnable
  ? settled(
      { ...form, returnable: undefined, seller: undefined, memberDebit: 0, pointDebit: 0, deductibleAmount: 0 },
      { isReturn: true, defaultReceive: false },
    )
  : form

/** All that was entered, but not the names and numbers of the one document that it was entered for. */
export const keptForm = (form: Forms[keyof Forms], purchaseExpress: Billing['purchaseExpress']) => JSON.stringify({
  ...withoutSource(form), ...notEntered,
  purchaseExpress: 'PurchaseExpressFeePrice' in form ? purchaseExpress : undefined,
  party: form.party && named(form.party),
  otherCompany: 'otherCompany' in form && form.otherCompany ? named(form.otherCompany) : undefined,
  sent: undefined, reached: undefined, scanned: undefined, relevanceOrderList: undefined, debtParty: undefined,
  SalesOrderID: undefined, PurchaseOrderID: undefined, PurchaseExpressFeeID: undefined,
})

export const keepTemplate = async (bill: Billing, kind: Kind, name: string): Promise<Reply> => {
  const TemplateType = formType(kind)
  const form = bill.forms[kind.form]
  if (!TemplateType && 'items' in form) {
    const { items, otherIncome, otherExpend } = form
    return goodsTemplates[kind.form === 'pageItem' ? 'reservation' : 'sale']
      .save(newTemplate({ ModelName: name, items, otherIncome, otherExpend }))
  }
  if (!TemplateType) return { ret: 0 }
  // Another phone can't reach pictures that are only on this one.
  const unstored = 'imgArr' in form ? await storePictures(form, 'document') : undefined
  return unstored ?? httpModel.addTemplate({ TemplateName: name, TemplateType, TemplateValue: keptForm(form, bill.purchaseExpress) })
}
