import { z } from 'zod'
import { ReceiptField, defaultReceipt, type PrintTemplate, type PrintType } from '#model/print.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/replies.ts'
import { tryParseJson } from '#server/requests/body.ts'
import { longText, unixSeconds, text, requiredText } from '#server/requests/fields.ts'
import { get, post, type Call } from '#server/requests/http.ts'

export const printTables = `
  create table if not exists printtemplate (
    PrintTemplateID integer primary key autoincrement,
    StoreID integer not null,
    GroupID integer not null default 0,
    PrintType text not null,
    PrintTemplateName text not null default '',
    PrintFormat text not null default 'txt',
    Template text not null,
    Created integer not null,
    unique (StoreID, PrintType)
  );`

const types: readonly PrintType[] = ['SaleOrder', 'SaleReturnOrder', 'PurchaseOrder', 'PurchaseReturnOrder', 'ReserveOrder']

/**
 * For stores that have not designed their own receipt. A purchase has no customer, so its receipt ends before the customer's
 * address and phone number.
 */
const createDefaultTemplate = (type: PrintType) => JSON.stringify(type === 'PurchaseOrder'
  ? { ...defaultReceipt, printContent: defaultReceipt.printContent.slice(0, ReceiptField.customerAddress) }
  : defaultReceipt)

const receipt = z.looseObject({
  printContent: z.array(
    z.looseObject({ id: z.number(), name: requiredText, selected: z.union([z.literal(0), z.literal(1), z.boolean()]) }),
  ),
  printFoot: requiredText,
})

const template = longText.refine(json => receipt.safeParse(tryParseJson(json)).success)

const findTemplateOrDefault = ({ db, StoreID }: Call, PrintType: PrintType) =>
  db.get<PrintTemplate>('select * from printtemplate where StoreID = ? and PrintType = ?', StoreID, PrintType)
  ?? {
    PrintTemplateID: 0, StoreID, GroupID: 0, PrintType, PrintTemplateName: '', PrintFormat: 'txt',
    Template: createDefaultTemplate(PrintType), Created: 0,
  }

const parseReceiptTemplate = (json: string) => receipt.parse(tryParseJson(json))

/** Changes only what the caller has changed in the template since reading it. Everything else stays as it is stored now. */
const mergeTemplateChanges = (Template: string, before: string, stored: string) => {
  const [sent, { printContent: fieldsBefore, printFoot }, storedTemplate] = [
    parseReceiptTemplate(Template), parseReceiptTemplate(before), parseReceiptTemplate(stored),
  ]
  const printContent = sent.printContent.map((entry, index) => entry.selected === fieldsBefore[index]?.selected
    ? { ...entry, selected: storedTemplate.printContent[index]?.selected ?? entry.selected }
    : entry)
  return JSON.stringify({ ...sent, printContent, printFoot: sent.printFoot === printFoot ? storedTemplate.printFoot : sent.printFoot })
}

/**
 * Texts on a receipt can name an account to pay to, so only the owner and managers change them. When others save the
 * template, they only choose its entries: no page could bring back one that they remove. The app itself adds the last entries,
 * which old templates lack.
 */
const changeOnlySelection = (Template: string, stored: string) => {
  const [{ printContent: sent }, template] = [parseReceiptTemplate(Template), parseReceiptTemplate(stored)]
  const added = defaultReceipt.printContent.slice(template.printContent.length, sent.length)
  const printContent = [...template.printContent, ...added]
    .map((entry, index) => ({ ...entry, selected: sent[index]?.selected ?? entry.selected }))
  return JSON.stringify({ ...template, printContent })
}

const sentTemplate = z.object({
  PrintType: z.enum(types), PrintTemplateName: text, PrintFormat: text, Template: template,
  Before: z.object({ Template: template }).partial().optional(),
})

export const templateRoutes = [
  get('/print/template/:printType', call => {
    const PrintType = types.find(type => type.toLowerCase() === call.params.printType?.toLowerCase()) ?? refuse('提交的内容有误，请检查后重试')
    return done<PrintTemplate>(findTemplateOrDefault(call, PrintType))
  }, everyone),

  post('/print/template', sentTemplate, (call, { PrintType, Before, ...body }) => {
    const { db, StoreID, now } = call
    const stored = findTemplateOrDefault(call, PrintType).Template
    const sent = Before?.Template ? mergeTemplateChanges(body.Template, Before.Template, stored) : body.Template
    const Template = may(call) ? sent : changeOnlySelection(sent, stored)
    const fields = { ...body, Template, Created: unixSeconds(now) }
    if (!db.update('printtemplate', fields, { StoreID, PrintType })) db.insert('printtemplate', { ...fields, StoreID, PrintType })
    return created()
  }, everyone),

  // 0 = the app doesn't check the printer before it prints. No store has asked for such checks.
  get('/print/warn', () => done(0), everyone),
]
