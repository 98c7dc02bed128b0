import { z } from 'zod'
import type { PrintTemplate, PrintType, ReceiptEntry } from '#model/print.ts'
import { text } from '#server/fields.ts'
import { created, done, get, post, refuse } from '#server/http.ts'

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

/** What a receipt may show, in the order by which the app knows the entries. */
const entries: readonly (readonly [id: number, name: string, selected?: 0])[] = [
  [1, '商品单位'], [2, '折扣率'], [3, '折后应收'], [13, '支付金额'], [4, '结算账户'], [5, '支付二维码', 0], [6, '本单欠款'], [7, '累计应收欠款'], [8, '备注'],
  [9, '快递单号'], [10, '打印时间'], [11, '电话'], [12, '地址'], [14, '会员卡支付'], [15, '积分抵扣'], [16, '其他收入'], [17, '其他支出'], [18, '客户地址', 0], [19, '客户电话', 0],
]

/** The receipt of a store that has not designed its own. */
const usual = JSON.stringify({
  printContent: entries.map(([id, name, selected]): ReceiptEntry => ({ id, name, selected: selected ?? 1, ...id === 9 && { code: 'ExpressID' } })),
  printFoot: '欢迎下次光临！',
})

const template = z.string().refine(written => {
  try {
    return z.object({ printContent: z.array(z.unknown()) }).safeParse(JSON.parse(written)).success
  } catch {
    return false
  }
})

export const templateRoutes = [
  get('/print/template/:printType', ({ db, StoreID, params }) => {
    const PrintType = types.find(type => type.toLowerCase() === params.printType?.toLowerCase()) ?? refuse('没有这种打印模板')
    const stored = db.get<PrintTemplate>('select * from printtemplate where StoreID = ? and PrintType = ?', StoreID, PrintType)
    return done<PrintTemplate>(stored ?? { PrintTemplateID: 0, StoreID, GroupID: 0, PrintType, PrintTemplateName: '', PrintFormat: 'txt', Template: usual, Created: 0 })
  }),

  post('/print/template', z.object({ PrintType: z.enum(types), PrintTemplateName: text, PrintFormat: text, Template: template }), ({ db, StoreID, now }, { PrintType, ...body }) => {
    const fields = { ...body, Created: Math.floor(now.getTime() / 1000) }
    if (!db.update('printtemplate', fields, { StoreID, PrintType })) db.insert('printtemplate', { ...fields, StoreID, PrintType })
    return created()
  }),

  // Printers are never checked before a print: no store has asked for it.
  get('/print/warn', () => done(0)),
]
