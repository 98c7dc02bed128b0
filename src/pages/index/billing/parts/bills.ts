import { Right } from '#model/rights.ts'
import { withinBalances } from '#src/app/document/amounts.ts'
import type { Hover } from '#src/app/document/billingWays.ts'
import { meetDebts } from '#src/app/document/settle/unpaid.ts'
import { isStoredParty, WalkInRetailCustomer, WalkInSupplier, type PartyKind } from '#src/app/parties/walkIns.ts'
import { may } from '#src/app/rights.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpSupplier } from '#src/datas/supplier.ts'
import { storage } from '#src/runtime/storage.ts'
import { onNewDay } from '#src/runtime/today.ts'
import { newForms, type Billing, type Forms } from './kinds/forms.ts'
import { isFund, settles, type Kind } from './kinds/kind.ts'
import { kindOf } from './kinds/kinds.ts'
import { billTerms } from './kinds/terms.ts'
import { firstButton, firstTab, openButtons, openTabs } from './tabs.ts'

const buttonOf = (asked: string | undefined, hover: Hover) => openButtons(hover, may).find(({ tag }) => String(tag) === asked)?.tag ?? firstButton(hover, may)

/** What the page was opened for, else what the person may bill first. */
const entered = ({ hover, saleButtonTag, purchaseButtonTag }: Partial<Record<string, string>>) => ({
  hover: hover === undefined ? firstTab(may) : openTabs(may).find(tab => String(tab.hover) === hover)?.hover,
  saleButtonTag: buttonOf(saleButtonTag, 0),
  purchaseButtonTag: buttonOf(purchaseButtonTag, 1),
})

/** Whoever may not receive money sells without it; the others choose, and this phone remembers. */
const startsUnpaid = () => may() ? storage.get('defaultReceive') === true : !may(Right.receivePayment)

export const newBilling = (options: Partial<Record<string, string>>): Billing => {
  const forms = newForms(storage.get('warehouseList')?.[0]?.WarehouseID)
  forms.saleShipment.OperatorID = storage.get('loginInfo')?.UserID ?? 0
  const start = storage.take('returnStart')
  if (options.relation === '1') Object.assign(options.hover === '1' ? forms.purchaseReturn : forms.saleReturn, start)
  return {
    ...entered(options),
    customer: WalkInRetailCustomer,
    supplier: WalkInSupplier,
    buttonAccount: 0,
    purchaseExpress: { Pay: 0, SettleAccountID: 0 },
    defaultReceive: startsUnpaid(),
    forms,
  }
}

/** Balances, debts and points of whom the bill is for, as they are now. */
export const readParty = async (bill: Billing, kind: PartyKind) => {
  const before = bill[kind]
  if (!isStoredParty(before)) return
  const { ret, Data } = await ('SupplierID' in before ? httpSupplier.getSupplierById(before.SupplierID) : httpCustomer.getCustomerById(before.CustomerID))
  if (ret === 200 && Data && bill[kind] === before) Object.assign(bill, { [kind]: Data })
}

/** After a refusal: the customer's card and points, or the debts that are settled, as they are now. */
export const meetBalances = async (bill: Billing, kind: Kind) => {
  if (isFund(kind)) return
  await readParty(bill, kind.party)
  if (settles(kind)) await meetDebts(bill.forms[kind.form], bill[kind.party])
  else if (kind.form === 'saleShipment') bill.forms[kind.form] = withinBalances(bill.forms[kind.form], billTerms(bill, kind))
}

export const currentKind = (bill: Billing) => kindOf(bill.hover, bill.hover === 1 ? bill.purchaseButtonTag : bill.saleButtonTag)

/** Forms that stand open past midnight go on with the new day, but for dates that were chosen. */
export const keepFormsToday = (bill: Billing) => onNewDay((now, before) => {
  for (const form of Object.values(bill.forms)) if (form.date === before) form.date = now
  if (bill.forms.pageItem.DeliveryDate === before) bill.forms.pageItem.DeliveryDate = now
})

/** Whether something was entered that would be lost with its form. */
export const isBegun = ({ forms }: Billing, kind: Kind | undefined) => {
  const form = kind && forms[kind.form]
  if (!form) return false
  return Boolean(form.Remarks || 'imgArr' in form && form.imgArr.length || ('items' in form ? form.items.length : form.totalAmount))
}

/** The same for the whole page, where each tab holds one form. */
export const hasEntries = (bill: Billing) =>
  [kindOf(0, bill.saleButtonTag), kindOf(1, bill.purchaseButtonTag), kindOf(2, 1), kindOf(3, 1), kindOf(4, 1)].some(kind => isBegun(bill, kind))

/** Begins the next document of a kind; party and warehouse stay. */
export const clearForm = (bill: Billing, name: keyof Forms) => {
  const { [name]: form, pageItem } = bill.forms
  bill.forms = { ...bill.forms, [name]: newForms('WarehouseID' in form ? form.WarehouseID : undefined)[name] }
  if (name === 'otherIncome' || name === 'otherExpense' || name === 'pageItem') bill.forms[name].OperatorID = form.OperatorID
  if (name === 'pageItem') Object.assign(bill.forms.pageItem, { date: pageItem.date, DeliveryDate: pageItem.DeliveryDate })
}
