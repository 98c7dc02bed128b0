import type { Flag } from '#model/reply.ts'
import type { Returnable } from '#model/returns.ts'
import type { ItemType } from '#src/app/document/funds/itemTypes.ts'
import type { PendingExpress } from '#src/app/document/sale/expressNote.ts'
import type { ExpendFees, IncomeFees } from '#src/app/document/sale/saleFees.ts'
import type { DebtRow } from '#src/app/document/settle/debts.ts'
import type { ChosenUser } from '#src/app/parties/chosenParties.ts'
import type { Party } from '#src/app/parties/party.ts'
import { newSubmission, type Submission } from '#src/runtime/submission.ts'
import { transDate } from '#src/utils/dates.ts'
import type { CartLine } from './cart.ts'

export interface BillLine extends CartLine {
  goodsMoney: number
}

/** Fields of all forms for documents. */
interface AnyForm extends Submission {
  date: string
  /** 0 = the user who enters the document. */
  OperatorID: number
  /** Before any discount. */
  totalAmount: number
  Remarks: string
}

/**
 * An entered amount, and how much was left to pay when it was entered (`of`). The amount stays while products, prices or the
 * customer change.
 */
export interface TypedSum {
  sum: number
  of: number
}

/** What is due for a document with products, and what pays it. */
export interface Amounts {
  /** After the discount. */
  amountReceivable: number
  /** Extra fees that the customer pays in addition to the products. */
  otherIncome?: IncomeFees
  /** Only on old sales: the part of the store's own costs that lowers the amount due. */
  ExpendTakenOff?: number
  /** The part of a delivery that the reservation's deposit pays. */
  EarnestPay?: number
  /** How much returns of this document have lowered its unpaid amount. */
  returned?: number
  /** The number of points that are used to pay, and the money that they replace. */
  pointDebit: number
  deductibleAmount: number
  /** Paid by the member's card; `realIncome` is paid in money. */
  memberDebit: number
  realIncome: number
  /** Points that the document earns, or that a return takes back. */
  Point: number
}

/** The form of a sale, purchase, return or reservation. Fields that only one of them has stay empty in the others. */
export interface GoodsForm extends AnyForm, Amounts {
  /** 0 = the main warehouse. */
  WarehouseID: number
  items: BillLine[]
  /** Sum of all quantities. */
  Total: number
  /** In percent; 100 = no discount. `memberDiscountRate` is the rate of the customer's level. */
  discountRate: number
  memberDiscountRate: number
  /** Entered amounts are stored separately from the displayed ones, which are recalculated from them after every change. */
  typedIncome?: TypedSum
  /** `card` is the card's balance when the amount was entered. */
  typedCard?: TypedSum & { card: number }
  typedPoint?: number
  /** The switch for paying with points; undefined = not tapped yet. */
  isMemberPointPrice?: boolean
  /** Amounts, payment and customer of the saved document. The payment stays while the amount due is the same. */
  saved?: Amounts & Partial<Pick<GoodsForm, 'totalAmount' | 'discountRate'>> & { CustomerID?: number }
  otherExpend?: ExpendFees
  /** Only on returns: the sale or purchase to which the return belongs, and what can still be returned of it. */
  SalesOrderID?: number
  PurchaseOrderID?: number
  returnable?: Returnable
  /** All lines that can be returned. Set once the user has scanned or edited something: then `items` are only those that are returned. */
  held?: BillLine[]
  /** The operator of the sale that is returned: the return lowers their sales figures. */
  seller?: ChosenUser
  /** The express note that is saved together with the sale. */
  expressItem?: PendingExpress
  /** Ids of the chosen labels. */
  labels: number[]
  /** An entered delivery address; undefined = the customer's address. */
  orderAddress?: string
  imgArr: string[]
  /** 0 = the purchased products are still on their way; undefined = they have arrived. */
  IsArrival?: Flag
  /** The freight that is paid with a purchase, and the id of its record once that is saved. */
  PurchaseExpressFeePrice?: number
  PurchaseExpressFeeID?: number
  /** Only on reservations: the deposit, and the wanted delivery date; undefined = the date of the order. */
  EarnestMoney?: number
  DeliveryDate?: string
}

/** A receipt or payment, which settles debts from earlier documents. */
export interface SettleForm extends AnyForm {
  /** Unpaid documents that can be linked (`selected` = linked), and the id of their customer or supplier. */
  relevanceOrderList: DebtRow[]
  debtParty: number
  /** The whole debt of this customer or supplier, read together with the unpaid documents. */
  owed?: number
  /** The amount that was entered before linked documents set another one. It comes back when they are unlinked. */
  typedAmount?: number
  /** Only on a saved receipt or payment: the amount that it has already paid, and for which customer or supplier. */
  had?: { partyID: number, Pay: number }
}

/** Other income or another expense; `totalAmount` is its amount. */
export interface FundForm extends AnyForm {
  /** The item under which it is booked, such as rent. */
  currentOption?: ItemType
  /** The customer or supplier who paid or got the money, if one was chosen. */
  otherCompany?: Party
  imgArr: string[]
}

export const newGoodsForm = ({ WarehouseID = 0, OperatorID = 0 }: Partial<GoodsForm> = {}): GoodsForm => ({
  ...newSubmission(),
  date: transDate(),
  OperatorID,
  WarehouseID,
  items: [],
  Total: 0,
  totalAmount: 0,
  discountRate: 100,
  memberDiscountRate: 100,
  amountReceivable: 0,
  pointDebit: 0,
  deductibleAmount: 0,
  Point: 0,
  memberDebit: 0,
  realIncome: 0,
  labels: [],
  Remarks: '',
  imgArr: [],
})

export const newSettleForm = (): SettleForm => ({
  ...newSubmission(),
  date: transDate(),
  OperatorID: 0,
  totalAmount: 0,
  Remarks: '',
  relevanceOrderList: [],
  debtParty: 0,
})

export const newFundForm = (): FundForm => ({
  ...newSubmission(),
  date: transDate(),
  OperatorID: 0,
  totalAmount: 0,
  Remarks: '',
  imgArr: [],
})

/** How much a saved receipt or payment has already paid of this party's debt. */
export const paidBySavedForm = ({ had }: Pick<SettleForm, 'had'>, partyID: number) => had?.partyID === partyID ? had.Pay : 0
