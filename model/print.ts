/** The documents with a print slip; each has its own template. */
export type PrintType = 'SaleOrder' | 'SaleReturnOrder' | 'PurchaseOrder' | 'PurchaseReturnOrder' | 'ReserveOrder'

export interface PrintTemplate {
  PrintTemplateID: number
  PrintTemplateName: string
  PrintFormat: string
  /** A `ReceiptTemplate` as JSON text. */
  Template: string
  PrintType: PrintType
  StoreID: number
  GroupID: number
  Created: number
}

export interface ReceiptTemplate {
  /** `ReceiptField` refers to these rows by their index. */
  printContent: ReceiptRow[]
  printFoot: string
}

export interface ReceiptRow {
  id: number
  name: string
  selected: 0 | 1 | boolean
  code?: string
}

/** The index of each row in `printContent`. */
export const ReceiptField = {
  unit: 0,
  discountRate: 1,
  discounted: 2,
  paid: 3,
  account: 4,
  paymentCode: 5,
  debt: 6,
  totalDebt: 7,
  remark: 8,
  express: 9,
  printTime: 10,
  storePhone: 11,
  storeAddress: 12,
  cardPay: 13,
  pointPay: 14,
  otherIncome: 15,
  otherExpend: 16,
  customerAddress: 17,
  customerPhone: 18,
} as const

export type ReceiptField = (typeof ReceiptField)[keyof typeof ReceiptField]

/** The template of stores that haven't designed their own. */
export const defaultReceipt: ReceiptTemplate = {
  printContent: [
    { id: 1, name: '商品单位', selected: 1 },
    { id: 2, name: '折扣率', selected: 1 },
    { id: 3, name: '折后应收', selected: 1 },
    { id: 13, name: '支付金额', selected: 1 },
    { id: 4, name: '结算账户', selected: 1 },
    { id: 5, name: '支付二维码', selected: 0 },
    { id: 6, name: '本单欠款', selected: 1 },
    { id: 7, name: '累计应收欠款', selected: 1 },
    { id: 8, name: '备注', selected: 1 },
    { id: 9, name: '快递单号', selected: 1, code: 'ExpressID' },
    { id: 10, name: '打印时间', selected: 1 },
    { id: 11, name: '电话', selected: 1 },
    { id: 12, name: '地址', selected: 1 },
    { id: 14, name: '会员卡支付', selected: 1 },
    { id: 15, name: '积分抵扣', selected: 1 },
    { id: 16, name: '其他收入', selected: 1 },
    { id: 17, name: '其他支出', selected: 1 },
    { id: 18, name: '客户地址', selected: 0 },
    { id: 19, name: '客户电话', selected: 0 },
  ],
  printFoot: '欢迎下次光临！',
}

export interface PrintBarcode {
  str: string
  /** 67 = EAN-13. */
  nType: number
  nWidthX: number
  nHeight: number
  nLeft: number
  nHriFontType: number
  nHriFontPosition: number
}
