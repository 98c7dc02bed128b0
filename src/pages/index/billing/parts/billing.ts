import type { MemberSetting } from '#model/member.ts'
import { Right } from '#model/rights.ts'
import type { ButtonTag, Hover } from '#src/app/billing.ts'
import type { Terms } from '#src/app/document/amounts.ts'
import { newGoodsForm, newSettleForm, type GoodsForm, type SettleForm } from '#src/app/document/forms.ts'
import { may } from '#src/app/rights.ts'
import { WalkInRetailCustomer } from '#src/app/walkIns.ts'
import type { ChosenCustomer } from '#src/runtime/handovers.ts'
import { storage } from '#src/runtime/storage.ts'
import { transDate } from '#src/utils/dates.ts'
import { firstKind, kindOf, type GoodsKind } from './kinds.ts'

/** Everything that the page holds: what is entered outlives a reload. */
export interface Billing {
  /** The tab; none without any right to bill. */
  hover?: Hover
  saleButtonTag: ButtonTag
  purchaseButtonTag: ButtonTag
  /** The day on which the forms got their dates. */
  date: string
  /** Whose sale, return or receipt it is. */
  customer: ChosenCustomer
  /** The settle account; 0 = the default one. */
  buttonAccount: number
  defaultReceive: boolean
  memberSetting?: MemberSetting
  /** The return takes back goods of one document. */
  relation: boolean
  saleShipment: GoodsForm
  saleReturn: GoodsForm
  salePayment: SettleForm
}

const digit = <T extends number>(text: string | undefined, choices: readonly T[]) => choices.find(choice => String(choice) === text)

const entered = ({ hover, saleButtonTag, purchaseButtonTag }: Partial<Record<string, string>>) => {
  const first = hover === undefined ? firstKind(may) : { hover: digit(hover, [0, 1, 2, 3, 4]), tag: 1 as const }
  return {
    hover: first.hover,
    saleButtonTag: digit(saleButtonTag, [1, 2, 3]) ?? first.tag,
    purchaseButtonTag: digit(purchaseButtonTag, [1, 2, 3]) ?? first.tag,
  }
}

/** Whoever may not receive money sells without it; the others choose, and this phone remembers. */
const startsUnpaid = () => may() ? storage.get('defaultReceive') === true : !may(Right.receivePayment)

export const newBilling = (options: Partial<Record<string, string>>): Billing => {
  const WarehouseID = storage.get('warehouseList')?.[0]?.WarehouseID
  return {
    ...entered(options),
    date: transDate(),
    customer: WalkInRetailCustomer,
    buttonAccount: 0,
    defaultReceive: startsUnpaid(),
    relation: options.relation === '1',
    saleShipment: newGoodsForm({ WarehouseID, OperatorID: storage.get('loginInfo')?.UserID }),
    saleReturn: newGoodsForm({ WarehouseID }),
    salePayment: newSettleForm(),
  }
}

export const currentKind = (bill: Billing) => kindOf(bill.hover, bill.hover === 1 ? bill.purchaseButtonTag : bill.saleButtonTag)

export const termsOf = ({ customer, memberSetting, defaultReceive }: Billing, isReturn = false): Terms =>
  ({ customer, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn })

/** A page that stood open past midnight goes on with the new day. */
export const rollDay = (bill: Billing) => {
  const today = transDate()
  if (bill.date === today) return
  for (const record of [bill, bill.saleShipment, bill.saleReturn, bill.salePayment]) record.date = today
}

/** Begins the next entry of a kind; customer and warehouse stay. */
export const clearForm = (bill: Billing, form: GoodsKind['form'] | 'salePayment') => {
  if (form === 'salePayment') bill.salePayment = newSettleForm()
  else bill[form] = newGoodsForm({ WarehouseID: bill[form].WarehouseID })
}
