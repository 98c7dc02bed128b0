import { Right } from '#model/rights.ts'
import type { Hover } from '#src/app/document/billingLinks.ts'
import { fetchLatestParty } from '#src/app/document/latestParties.ts'
import { isSameParty, isStoredParty } from '#src/app/parties/party.ts'
import { may } from '#src/app/rights.ts'
import { storage } from '#src/runtime/storage.ts'
import { onNewDay, updateDateForNewDay } from '#src/runtime/today.ts'
import { newForms, type BillingState, type BillingForms } from './kinds/billingForms.ts'
import { hasGoods, takesStock, type BillingKind } from './kinds/kind.ts'
import { findKind, billingKinds } from './kinds/kinds.ts'
import { partyForForm } from './nextDocument.ts'
import { firstButton, firstTab, allowedButtons, allowedTabs } from './tabs.ts'

const chooseInitialButton = (asked: string | undefined, hover: Hover) =>
  allowedButtons(hover, may).find(({ tag }) => String(tag) === asked)?.tag ?? firstButton(hover, may)

/** What the page was opened for, else what the person may bill first. */
const chooseInitialTabs = ({ hover, saleButtonTag, purchaseButtonTag }: Partial<Record<string, string>>) => ({
  hover: hover === undefined ? firstTab(may) : allowedTabs(may).find(tab => String(tab.hover) === hover)?.hover,
  saleButtonTag: chooseInitialButton(saleButtonTag, 0),
  purchaseButtonTag: chooseInitialButton(purchaseButtonTag, 1),
})

/** Whoever may not receive money sells without it; the others choose, and this phone remembers. */
const isUnpaidByDefault = () => may() ? storage.get('defaultReceive') === true : !may(Right.receivePayment)

export const newBilling = (options: Partial<Record<string, string>>): BillingState => {
  const forms = newForms(storage.get('warehouseList')?.[0]?.WarehouseID)
  const start = storage.take('returnStart')
  if (options.relation === '1') Object.assign(options.hover === '1' ? forms.purchaseReturn : forms.saleReturn, start)
  return {
    ...chooseInitialTabs(options),
    purchaseExpress: { Pay: 0, SettleAccountID: 0 },
    defaultReceive: isUnpaidByDefault(),
    forms,
  }
}

/** Balances, debts and points of whom a document is for, as they are now, on whatever is entered for him. */
export const refreshParty = async (bill: BillingState, { form }: BillingKind) => {
  const { party } = bill.forms[form]
  const latest = party && isStoredParty(party) ? await fetchLatestParty(party) : undefined
  if (!latest) return
  for (const each of Object.values(bill.forms)) {
    if (each.party && isSameParty(each.party, latest)) Object.assign(each, { party: partyForForm(each, latest) })
  }
}

export const currentKind = (bill: BillingState) => findKind(bill.hover, bill.hover === 1 ? bill.purchaseButtonTag : bill.saleButtonTag)

export const openKind = (bill: BillingState, { hover, tag }: Pick<BillingKind, 'hover' | 'tag'>) =>
  Object.assign(bill, { hover }, tag && { [hover === 1 ? 'purchaseButtonTag' : 'saleButtonTag']: tag })

/** Forms that stand open past midnight go on with the new day, but for dates that were chosen, and for what may be saved already. */
export const useCurrentDayInForms = (bill: BillingState) => onNewDay((now, before) => {
  for (const form of Object.values(bill.forms)) {
    if (form.isUnanswered) continue
    const dates: Partial<Record<'date' | 'DeliveryDate', string>> = form
    for (const field of ['date', 'DeliveryDate'] as const) {
      const { [field]: date } = dates
      if (!date) continue
      const turned = updateDateForNewDay({ date, reached: form.reached?.[field] }, now, before)
      dates[field] = turned.date
      form.reached = { ...form.reached, [field]: turned.reached }
    }
  }
})

/** All that may hold goods. */
export const goodsForms = (bill: BillingState) =>
  billingKinds.filter(hasGoods).map(kind => ({ form: bill.forms[kind.form], takesStock: takesStock(kind) }))

/** Whether goods stand there as the home screen has scanned them: nothing was entered yet. */
export const hasOnlyScannedGoods = (form: BillingForms[keyof BillingForms]) => {
  const [line, ...others] = 'items' in form ? form.items : []
  return line !== undefined
    && !form.isUnanswered
    && !others.length
    && line.ProductID === form.scanned
    && line.count === 1
    && line.PriceType !== 1
}

/** Whether something was entered that would be lost with its form. */
export const hasUnsavedInput = ({ forms }: BillingState, kind: BillingKind) => {
  const form = forms[kind.form]
  return Boolean(
    form.Remarks
    || 'imgArr' in form && form.imgArr.length
    || ('items' in form ? form.items.length && !hasOnlyScannedGoods(form) : form.totalAmount),
  )
}

/** What is entered on all tabs. */
export const kindsWithInput = (bill: BillingState) => billingKinds.filter(kind => hasUnsavedInput(bill, kind))

/**
 * Begins the next document of a kind, for the same party and account unless it is somebody else's.
 * Until an answer came to the last one, its name stays: saving asks which of the two is meant.
 */
export const clearForm = (bill: BillingState, name: keyof BillingForms, { isOthers = false } = {}) => {
  const { [name]: form, pageItem } = bill.forms
  const { RequestID, isUnanswered, at, isRefused } = form
  const { party, buttonAccount } = isOthers ? newForms()[name] : form
  bill.forms = { ...bill.forms, [name]: newForms('WarehouseID' in form ? form.WarehouseID : undefined)[name] }
  Object.assign(bill.forms[name], { buttonAccount }, party && { party }, isUnanswered && { RequestID, isUnanswered, at, isRefused })
  if (name === 'pageItem') Object.assign(bill.forms.pageItem, { date: pageItem.date, DeliveryDate: pageItem.DeliveryDate })
}
