import { z } from 'zod'
import { Place, usualReceipt, type PrintTemplate, type PrintType } from '#model/print.ts'
import { everyone, may } from '#server/requests/access.ts'
import { created, done, refuse } from '#server/requests/answers.ts'
import { readJson } from '#server/requests/body.ts'
import { longText, seconds, text, written } from '#server/requests/fields.ts'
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

/** The receipt of a store that has not designed its own. Purchases have no customer whose address and phone could be shown. */
const usual = (type: PrintType) => JSON.stringify(type === 'PurchaseOrder'
  ? { ...usualReceipt, printContent: usualReceipt.printContent.slice(0, Place.customerAddress) }
  : usualReceipt)

const receipt = z.looseObject({
  printContent: z.array(z.looseObject({ id: z.number(), name: written, selected: z.union([z.literal(0), z.literal(1), z.boolean()]) })),
  printFoot: written,
})

const template = longText.refine(json => receipt.safeParse(readJson(json)).success)

const templateOf = ({ db, StoreID }: Call, PrintType: PrintType) =>
  db.get<PrintTemplate>('select * from printtemplate where StoreID = ? and PrintType = ?', StoreID, PrintType)
  ?? {
    PrintTemplateID: 0, StoreID, GroupID: 0, PrintType, PrintTemplateName: '', PrintFormat: 'txt',
    Template: usual(PrintType), Created: 0,
  }

const read = (json: string) => receipt.parse(readJson(json))

/** What somebody has changed in a receipt since he read it, and all else as it stands. */
const withChanges = (Template: string, before: string, stored: string) => {
  const [sent, { printContent: then, printFoot }, now] = [read(Template), read(before), read(stored)]
  const printContent = sent.printContent.map((entry, place) => entry.selected === then[place]?.selected
    ? { ...entry, selected: now.printContent[place]?.selected ?? entry.selected }
    : entry)
  return JSON.stringify({ ...sent, printContent, printFoot: sent.printFoot === printFoot ? now.printFoot : sent.printFoot })
}

/** The words on a receipt can name an account to pay to: labels and foot stay as owner and masters left them, whoever saves the rest. */
const withWordsOf = (Template: string, stored: string) => {
  const [sent, { printContent, printFoot }] = [read(Template), read(stored)]
  const nameAt = (place: number) => (printContent[place] ?? usualReceipt.printContent[place])?.name ?? ''
  return JSON.stringify({ ...sent, printContent: sent.printContent.map((entry, place) => ({ ...entry, name: nameAt(place) })), printFoot })
}

const sentTemplate = z.object({
  PrintType: z.enum(types), PrintTemplateName: text, PrintFormat: text, Template: template,
  Before: z.object({ Template: template }).partial().optional(),
})

export const templateRoutes = [
  get('/print/template/:printType', call => {
    const PrintType = types.find(type => type.toLowerCase() === call.params.printType?.toLowerCase()) ?? refuse('提交的内容有误，请检查后重试')
    return done<PrintTemplate>(templateOf(call, PrintType))
  }, everyone),

  post('/print/template', sentTemplate, (call, { PrintType, Before, ...body }) => {
    const { db, StoreID, now } = call
    const stored = templateOf(call, PrintType).Template
    const sent = Before?.Template ? withChanges(body.Template, Before.Template, stored) : body.Template
    const Template = may(call) ? sent : withWordsOf(sent, stored)
    const fields = { ...body, Template, Created: seconds(now) }
    if (!db.update('printtemplate', fields, { StoreID, PrintType })) db.insert('printtemplate', { ...fields, StoreID, PrintType })
    return created()
  }, everyone),

  // Printers are never checked before a print: no store has asked for it.
  get('/print/warn', () => done(0), everyone),
]
