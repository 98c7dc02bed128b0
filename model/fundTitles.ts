import type { DocumentTypeCode } from './document.ts'

export interface FundTitle {
  name: string
  /** The name if the money was given back. */
  back?: string
  Icon: string
  /** The code in account flows (`flow`) and in lists of funds (`fund`), if it differs from the document's own. */
  flow?: DocumentTypeCode
  fund?: DocumentTypeCode
  IsReturn?: 1
}

/** Names and icons of the documents that move money, for account flows and lists of funds. */
export const fundTitles: Partial<Record<DocumentTypeCode, FundTitle>> = {
  XSD: { name: '销售收入', Icon: '3' },
  XTD: { name: '销售退货', Icon: '3', fund: 'XSD', IsReturn: 1 },
  SKD: { name: '收款', Icon: '32' },
  JHD: { name: '采购支出', Icon: '21' },
  JTD: { name: '采购退货', Icon: '21', fund: 'JHD', IsReturn: 1 },
  FKD: { name: '付款', Icon: '32' },
  CGYF: { name: '采购运费', Icon: '2' },
  KDD: { name: '快递费', Icon: '2', flow: 'XSYF' },
  XSDD: { name: '预订单订金', Icon: '32', flow: 'YDD', fund: 'YDD' },
  CZD: { name: '会员充值', back: '会员退款', Icon: '32' },
  BX: { name: '报销', Icon: '20' },
  DBD: { name: '调拨费用', Icon: '2' },
  ZC: { name: '组合费用', Icon: '13' },
}
