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
import { firstButton, firstTab, kindOf, openTabs, type GoodsKind, type Kind } from './kinds.ts'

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

const buttonOf = (tag: string | undefined, hover: Hover) => ([1, 2, 3] as const).find(known => String(known) === tag) ?? firstButton(hover, may)

/** What the page was opened for, else what the person may bill first. */
const entered = ({ hover, saleButtonTag, purchaseButtonTag }: Partial<Record<string, string>>) => ({
  hover: hover === undefined ? firstTab(may) : openTabs(may).find(tab => String(tab.hover) === hover)?.hover,
  saleButtonTag: buttonOf(saleButtonTag, 0),
  purchaseButtonTag: buttonOf(purchaseButtonTag, 1),
})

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

export const formOf = (bill: Billing, kind: Kind | undefined) =>
  kind?.goods ? bill[kind.goods.form] : kind?.settle ? bill[kind.settle.form] : undefined

export const termsOf = ({ customer, memberSetting, defaultReceive }: Billing, isReturn = false): Terms =>
  ({ customer, memberSetting, isReturn, defaultReceive: defaultReceive && !isReturn })

/** A page that stood open past midnight goes on with the new day. */
export const rollDay = (bill: Billing) => {
  const today = transDate()
  if (bill.date === today) return
  for (const record of [bill, bill.saleShipment, bill.saleReturn, bill.salePayment]) record.date = today
}

/** Whether something was entered for a kind that would be lost with its form. */
export const isBegun = (bill: Billing, kind: Kind | undefined) => {
  const form = formOf(bill, kind)
  return form !== undefined && Boolean(form.Remarks || ('items' in form ? form.items.length || form.imgArr.length : form.totalAmount))
}

/** The same for the whole page, where each tab holds one entry. */
export const hasEntries = (bill: Billing) => [kindOf(0, bill.saleButtonTag), kindOf(1, bill.purchaseButtonTag)].some(kind => isBegun(bill, kind))

/** Begins the next entry of a kind; customer and warehouse stay. */
export const clearForm = (bill: Billing, form: GoodsKind['form'] | 'salePayment') => {
  // What follows a linked return takes back any goods.
  if (form === 'saleReturn') bill.relation = false
  if (form === 'salePayment') bill.salePayment = newSettleForm()
  else bill[form] = newGoodsForm({ WarehouseID: bill[form].WarehouseID })
}
