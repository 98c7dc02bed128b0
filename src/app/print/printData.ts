import type { PrintableDocument } from '#model/document.ts'
import type { Product } from '#model/goods.ts'
import type { ReceiptTemplate } from '#model/print.ts'
import { sum } from '#src/utils/compute.ts'

/** A saved document that is passed to the print page. */
export interface PrintOrderInfo {
  orderType: PrintableDocument
  /** 1 = the document is a return. */
  isReturn: '0' | '1'
  order: PrintedOrder
  products: PrintedLine[]
  /** The operator's name. Without it, the signed-in user's is printed. */
  UserName?: string
}

interface PrintedOrder {
  OrderID: number
  OrderDate: string
  CustomerID?: number
  /** For a purchase, the supplier's name. */
  CustomerName: string
  SupplierID?: number
  SupplierName?: string
  CustomerMobile?: string
  /** The delivery address. */
  CustomerAddress?: string
  Count: number
  TotalPrice: number
  TotalPriceFinal: number
  /** In percent: 100 = no discount. */
  discountRate?: number
  Pay?: number
  CardPay?: number
  PointTransPrice?: number
  /** Paid with the deposit of a reservation. */
  EarnestPay?: number
  SalesOtherIncome?: number
  ExpendTakenOff?: number
  /** What returns have taken off the unpaid amount. */
  Returned?: number
  /**
   * The number of the receipt or payment that settled the document, if a credit paid a part of it. Then it isn't known how
   * much money was paid for this document alone.
   */
  SettledBy?: string
  SettleAccountID: number
  ExpressID?: string | 0
  Desc: string
  /** The customer's debt, or the store's debt to the supplier, including this document. */
  AccumulativeArrears?: number
}

export const printedUnpaidAmount = ({
  TotalPriceFinal, SalesOtherIncome, ExpendTakenOff = 0,
  Pay = 0, CardPay = 0, PointTransPrice = 0, EarnestPay = 0, Returned = 0, SettledBy,
}: PrintedOrder) =>
  SettledBy ? 0 : sum([TotalPriceFinal, SalesOtherIncome, -ExpendTakenOff, -Pay, -CardPay, -PointTransPrice, -EarnestPay, -Returned])

export interface PrintedLine extends Pick<Product, 'ProductID' | 'ProductName' | 'ProductPic'> {
  Spec?: string
  BarCode?: string
  UnitID?: number
  UnitName?: string
  /** The quantity. */
  Amount: number
  Price: number
  TotalPrice: number
  /** For product labels. */
  RetailPrice?: number
  Desc?: string
}

/** The printer that was chosen last. Without a `deviceId`, the last attempt to connect failed. */
export interface RememberedPrinter {
  deviceId?: string
  name: string
}

/** How this phone prints product labels. */
export interface LabelSettings {
  /** The fields under the bar code. */
  fieldList: { id: number, name: string, selected: 0 | 1 | boolean }[]
  barcodeType: 'EAN13'
  labelType: '58*30mm' | '58*40mm'
  labelTypeData: '58*30' | '58*40'
  /** Whether each product gets as many labels as its quantity; otherwise it gets `printNumber`. */
  printAll: boolean
  printNumber: number
  printTopRowHeight: number
  printBottomRowHeight: number
}

export interface LabelGoods extends Pick<Product, 'ProductID' | 'ProductName'> {
  BarCode?: string
  BrandName?: string
  Spec?: string
  UnitName?: string
  RetailPrice?: number
  /** The price in the document. Labels show it only if the product has no retail price. */
  Price?: number
  /** The quantity, which is also the number of labels if the settings have none. */
  Amount: number
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    printOrderInfo: PrintOrderInfo
    /** The receipt template that the print page passes to the print settings. */
    printSetting: ReceiptTemplate
    /** The products to print labels for. */
    printBarcodeList: LabelGoods[]
    /** The width of the receipt printer's paper: 1 = 58 mm, 2 = 80 mm. */
    pageSizeType: '1' | '2'
    buleToothItem: RememberedPrinter
    settingData: LabelSettings
  }
}
