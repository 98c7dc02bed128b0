import type { Customer } from '#model/customer.ts'
import type { ExpenditureType, IncomeType, SettleAccount } from '#model/finance.ts'
import type { Product, ProductType, Unit } from '#model/goods.ts'
import type { ReceiptTemplate } from '#model/print.ts'
import type { ExpressCompany, SalesOtherIncomeExpend } from '#model/sales.ts'
import type { Area, Industry, Store, StoreConfig, StoreListRow, StoreSetting } from '#model/store.ts'
import type { Supplier } from '#model/supplier.ts'
import type { Warehouse } from '#model/stock.ts'
import type { User } from '#model/user.ts'
import type {
  CartLine, CartSummary, ChosenCustomer, ChosenSupplier, ChosenUser, ExpendFees, IncomeFees, LabelGoods, LabelSettings, ListedDocument, PendingExpress, PrintOrderInfo,
  ReceiptChange, RelevanceOrders, RememberedPrinter, SourceLine,
} from '#src/runtime/handovers.ts'

/** Every key of the phone's storage with what it holds. Records that one page hands to the next stand at the end. */
export interface StorageKeys {
  // Who is signed in
  token: string
  loginInfo: User
  userId: number
  /** The number of the last sign-in; stays after a sign-out. */
  Mobile: string
  /** Sign in again at the next start. */
  autoLogin: boolean
  storeRoleID: number
  isMaster: boolean
  /** Permission numbers joined by ",". */
  roleStr: string
  lastLoginTime: string
  loginCheckAgree: boolean

  // How the person came here, as the link that was followed gave it
  /** Position in the registration's list of sources. */
  source: string
  referrerId: number | string
  referrerStoreId: number | string
  /** The code of the advertisement or shop sign that was scanned. */
  platform: string

  // Preferences of this phone
  /** The user agreement and the privacy policy were accepted at the first start. */
  consented: boolean
  Language: string
  /** Permission kind to the last answer of the phone; 1 = granted. */
  permission: Partial<Record<string, number>>
  /** Sub pages draw a floating return button. */
  isShowReturn: boolean
  openEye: boolean
  hiddenPicture: boolean
  hideStock: boolean
  /** The paper of the receipt printer: 58 or 80 mm wide. */
  pageSizeType: '1' | '2'
  buleToothItem: RememberedPrinter
  settingData: LabelSettings

  // The store's records that pages read again and again
  storeList: StoreListRow[]
  storeInfo: Store
  storeSetting: StoreSetting
  storeConfig: StoreConfig
  warehouseList: Warehouse[]
  settleAccountList: SettleAccount[]
  industrys: Industry[]
  areabaseList: Area[]
  incomeTypes: IncomeType[]
  expenseTypes: ExpenditureType[]
  expressCompanys: ExpressCompany[]
  productList: Product[]
  productTypes: ProductType[]
  customersList: Customer[]
  supplierList: Supplier[]
  unitList: Unit[]
  /** When the lists were read, as YYYY-MM-DD hh:mm:ss. */
  getProductListTime: string
  getCustomerListTime: string
  getSupplierListTime: string

  /** When the last SMS code was sent, in milliseconds: its countdown goes on across pages. */
  startTime: number
  /** The report that was chosen last. */
  currentReportType: { currentType: { page: string } }
  tagDistance: { x: number, y: number }
  /** The customer lists leave out customers without debts. */
  guestSetting: boolean

  /** A new sale starts unpaid. */
  defaultReceive: boolean
  /** The goods that were billed before, by `oftenGoodsName`: the picker offers them apart. Saved documents add to them. */
  oftenGoods: Partial<Record<string, number[]>>
  /** The customers of saved sales, the last one first. */
  oftenGuestInfo: ChosenCustomer[]
  /** Which customers the picker showed last: 0 all, 1 the recent ones. */
  guestHover: 0 | 1

  // Hand-overs between pages
  /** A cart on its way to the goods picker, and back. */
  shoppingArr: CartLine[]
  shopping: CartSummary
  /** A second cart of the same page, such as the goods that an assembly yields. */
  newShoppingArr: CartLine[]
  /** What may come back at most, when goods of one document do. */
  relationShopping: SourceLine[]
  guestInfo: ChosenCustomer
  /** Which picker answered last: only a choice of customer prices the goods anew. */
  billingSource: 'customer' | 'goods'
  supplierInfo: ChosenSupplier
  selectedUserInfo: ChosenUser
  otherIncome: IncomeFees
  otherExpend: ExpendFees
  /** The extra fees of a saved sale, while they are edited. */
  SalesOtherIncomeExpend: SalesOtherIncomeExpend
  relevanceOrderArr: RelevanceOrders
  fromPayment: ReceiptChange
  billExpressItem: PendingExpress
  /** The tracking number of an express note that was changed. */
  expressID: string
  otherItem: IncomeType | ExpenditureType
  /** The template that the cart came from. */
  salesTemplateID: number
  reserveTemplateID: number
  /** The row of the documents list whose document is looked at, and whether that left it as it was. */
  detailOrder: ListedDocument
  isSeeDetail: boolean
  printOrderInfo: PrintOrderInfo
  /** The receipt template as the print page shows it, on its way to the print settings. */
  printSetting: ReceiptTemplate
  /** The goods to print labels for. */
  printBarcodeList: LabelGoods[]
  /** The goods whose bar code was scanned: billing starts with them. */
  barCodeProduct: Product
}
