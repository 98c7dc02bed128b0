/** The kinds of receipts, each with a template of its own. */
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
  /** Entries are known by their place in the list. */
  printContent: ReceiptEntry[]
  /** The footer line. */
  printFoot: string
}

export interface ReceiptEntry {
  id: number
  name: string
  selected: 0 | 1 | boolean
  code?: string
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
