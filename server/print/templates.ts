import { z } from 'zod'
import { Place, usualReceipt, type PrintTemplate, type PrintType } from '#model/print.ts'
import { everyone } from '#server/access.ts'
import { created, done, refuse } from '#server/answers.ts'
import { readJson } from '#server/body.ts'
import { longText, seconds, text, written } from '#server/fields.ts'
import { get, post } from '#server/http.ts'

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
const usual = (type: PrintType) =>
  JSON.stringify(type === 'PurchaseOrder' ? { ...usualReceipt, printContent: usualReceipt.printContent.slice(0, Place.customerAddress) } : usualReceipt)

const receipt = z.object({
  printContent: z.array(z.object({ id: z.number(), name: written, selected: z.union([z.literal(0), z.literal(1), z.boolean()]) })),
  printFoot: written,
})

const template = longText.refine(json => receipt.safeParse(readJson(json)).success)

export const templateRoutes = [
  get('/print/template/:printType', ({ db, StoreID, params }) => {
    const PrintType = types.find(type => type.toLowerCase() === params.printType?.toLowerCase()) ?? refuse('提交的内容有误，请检查后重试')
    const stored = db.get<PrintTemplate>('select * from printtemplate where StoreID = ? and PrintType = ?', StoreID, PrintType)
    return done<PrintTemplate>(stored ?? { PrintTemplateID: 0, StoreID, GroupID: 0, PrintType, PrintTemplateName: '', PrintFormat: 'txt', Template: usual(PrintType), Created: 0 })
  }, everyone),

  post('/print/template', z.object({ PrintType: z.enum(types), PrintTemplateName: text, PrintFormat: text, Template: template }), ({ db, StoreID, now }, { PrintType, ...body }) => {
    const fields = { ...body, Created: seconds(now) }
    if (!db.update('printtemplate', fields, { StoreID, PrintType })) db.insert('printtemplate', { ...fields, StoreID, PrintType })
    return created()
  }, everyone),

  // Printers are never checked before a print: no store has asked for it.
  get('/print/warn', () => done(0), everyone),
]
