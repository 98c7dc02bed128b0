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

/** What every document that is entered has. */
interface AnyForm extends Submission {
  date: string
  /** 0 = whoever enters it. */
  OperatorID: number
  /** Before any discount. */
  totalAmount: number
  Remarks: string
}

/** A sum that was typed, and how much was due then: it counts on while goods, prices and customers change. */
export interface TypedSum {
  sum: number
  of: number
}

/** What is due for goods, and what pays it. */
export interface Amounts {
  /** After the discount. */
  amountReceivable: number
  /** What the customer pays beyond the goods. */
  otherIncome?: IncomeFees
  /** How much of the store's own cost an old sale takes off what is due. */
  ExpendTakenOff?: number
  /** What a reservation's deposit has paid of a delivery. */
  EarnestPay?: number
  /** What its returns took off the debt. */
  returned?: number
  /** The points that pay, and what for. */
  pointDebit: number
  deductibleAmount: number
  /** Paid from the member's card, and in money. */
  memberDebit: number
  realIncome: number
  /** Points that the document earns, or that a return takes back. */
  Point: number
}

/** A document with goods. What only a sale has stays empty in the others. */
export interface GoodsForm extends AnyForm, Amounts {
  /** 0 = the first of the list. */
  WarehouseID: number
  items: BillLine[]
  /** The quantities together. */
  Total: number
  /** In percent of the total, and what the customer's level gives. */
  discountRate: number
  memberDiscountRate: number
  /**
   * What was typed of the amounts, and whether points are to pay.
   * All that is shown follows from it, so that nothing typed gets lost on the way.
   */
  typedIncome?: TypedSum
  /** With what the card held then. */
  typedCard?: TypedSum & { card: number }
  typedPoint?: number
  isMemberPointPrice?: boolean
  /** What a saved document came to, how it was paid, and by whom: that stays while as much is due. */
  saved?: Amounts & Partial<Pick<GoodsForm, 'totalAmount' | 'discountRate'>> & { CustomerID?: number }
  otherExpend?: ExpendFees
  /** The sale, or the purchase, whose goods a return gives back, and what of it can still come back. */
  SalesOrderID?: number
  PurchaseOrderID?: number
  returnable?: Returnable
  /** All that could come back, once somebody has said what does. */
  held?: BillLine[]
  /** Whose sale that was: what comes back of it is taken off his figures. */
  seller?: ChosenUser
  /** The express note to be saved with it. */
  expressItem?: PendingExpress
  /** Ids of the chosen labels. */
  labels: number[]
  /** Typed by hand; otherwise the goods go to the customer's address. */
  orderAddress?: string
  imgArr: string[]
  /** 0 = what was bought is still on its way; nothing said = it has arrived. */
  IsArrival?: Flag
  /** The freight that is paid with a purchase, and its record once the server has it. */
  PurchaseExpressFeePrice?: number
  PurchaseExpressFeeID?: number
  /** The deposit of a reservation, and the day on which its goods are wanted; without one, the day of the order. */
  EarnestMoney?: number
  DeliveryDate?: string
}

/** Money that settles earlier documents. */
export interface SettleForm extends AnyForm {
  /** Unpaid documents that were offered for it, the chosen ones marked, and whose they are. */
  relevanceOrderList: DebtRow[]
  debtParty: number
  /** What that party owes in all, as it was read with them. */
  owed?: number
  /** What was typed before documents that were linked asked for another sum. */
  typedAmount?: number
  /** What a saved one has paid already, and whose debt. */
  had?: { partyID: number, Pay: number }
}

/** Money that came in or went out for something else than goods; `totalAmount` says how much. */
export interface FundForm extends AnyForm {
  /** What it is booked under. */
  currentOption?: ItemType
  /** Who paid it or got it, if anybody is named. */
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

/** What a receipt or payment itself has paid of a party's debt. */
export const paidBySavedForm = ({ had }: Pick<SettleForm, 'had'>, partyID: number) => had?.partyID === partyID ? had.Pay : 0
