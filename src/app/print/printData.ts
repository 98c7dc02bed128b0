import type { PrintableDocument } from '#model/document.ts'
import type { Product } from '#model/goods.ts'
import type { ReceiptTemplate } from '#model/print.ts'
import { sum } from '#src/utils/compute.ts'

/** A saved document on its way to the print page. */
export interface PrintOrderInfo {
  orderType: PrintableDocument
  /** Whether goods came back. */
  isReturn: '0' | '1'
  order: PrintedOrder
  products: PrintedLine[]
  /** Whose document it is; else whoever is signed in. */
  UserName?: string
}

interface PrintedOrder {
  OrderID: number
  OrderDate: string
  /** Sales kinds name a customer, purchase kinds a supplier too. */
  CustomerID?: number
  CustomerName: string
  SupplierID?: number
  SupplierName?: string
  CustomerMobile?: string
  /** Where the goods go. */
  CustomerAddress?: string
  Count: number
  TotalPrice: number
  TotalPriceFinal: number
  /** In percent: 100 = none. */
  discountRate?: number
  Pay?: number
  CardPay?: number
  PointTransPrice?: number
  /** What the deposit of a reservation paid. */
  EarnestPay?: number
  SalesOtherIncome?: number
  ExpendTakenOff?: number
  /** What its returns took off the debt. */
  Returned?: number
  /**
   * The number of the receipt or payment that settled it, where credit paid a part: how much money came for this document, nobody can tell.
   */
  SettledBy?: string
  SettleAccountID: number
  ExpressID?: string | 0
  Desc: string
  /** What the party owes, or is owed, with this document. */
  AccumulativeArrears?: number
}

/** What a document leaves open. */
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
  /** For the labels of the goods. */
  RetailPrice?: number
  Desc?: string
}

/** The printer that was chosen last; without an id, the last attempt to connect one failed. */
export interface RememberedPrinter {
  deviceId?: string
  name: string
}

/** How this phone prints the labels of goods. */
export interface LabelSettings {
  /** What stands under the bar code. */
  fieldList: { id: number, name: string, selected: 0 | 1 | boolean }[]
  barcodeType: 'EAN13'
  labelType: '58*30mm' | '58*40mm'
  labelTypeData: '58*30' | '58*40'
  /** As many labels as there are goods; else `printNumber` of each. */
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
  /** The price in the document; it serves goods without a retail price. */
  Price?: number
  /** How many labels. */
  Amount: number
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    printOrderInfo: PrintOrderInfo
    /** The receipt template as the print page shows it, on its way to the print settings. */
    printSetting: ReceiptTemplate
    /** The goods to print labels for. */
    printBarcodeList: LabelGoods[]
    /** The paper of the receipt printer: 58 or 80 mm wide. */
    pageSizeType: '1' | '2'
    buleToothItem: RememberedPrinter
    settingData: LabelSettings
  }
}
