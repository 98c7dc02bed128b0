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
import { sentOrLatestParty } from './nextDocument.ts'
import { firstButton, firstTab, allowedButtons, allowedBillingTabs } from './tabs.ts'

const initialButtonTag = (requestedTag: string | undefined, hover: Hover) =>
  allowedButtons(hover, may).find(({ tag }) => String(tag) === requestedTag)?.tag ?? firstButton(hover, may)

/** The tab and buttons that the page's address asks for, otherwise the first ones that the user may use. */
const findInitialTabs = ({ hover, saleButtonTag, purchaseButtonTag }: Partial<Record<string, string>>) => ({
  hover: hover === undefined ? firstTab(may) : allowedBillingTabs(may).find(tab => String(tab.hover) === hover)?.hover,
  saleButtonTag: initialButtonTag(saleButtonTag, 0),
  purchaseButtonTag: initialButtonTag(purchaseButtonTag, 1),
})

/** Whether new sales begin as unpaid. They do for employees who may not receive money; the owner and managers choose it on this phone. */
const isUnpaidByDefault = () => may() ? storage.get('defaultReceive') === true : !may(Right.receivePayment)

export const newBillingState = (options: Partial<Record<string, string>>): BillingState => {
  const forms = newForms(storage.get('warehouseList')?.[0]?.WarehouseID)
  const start = storage.take('returnStart')
  if (options.relation === '1') Object.assign(options.hover === '1' ? forms.purchaseReturn : forms.saleReturn, start)
  return {
    ...findInitialTabs(options),
    purchaseExpress: { Pay: 0, SettleAccountID: 0 },
    defaultReceive: isUnpaidByDefault(),
    forms,
  }
}

/** Reads the latest balance, debt and points of the form's customer or supplier, for all forms with the same one. */
export const refreshPartyBalances = async (bill: BillingState, { form }: BillingKind) => {
  const { party } = bill.forms[form]
  const latest = party && isStoredParty(party) ? await fetchLatestParty(party) : undefined
  if (!latest) return
  for (const each of Object.values(bill.forms)) {
    if (each.party && isSameParty(each.party, latest)) Object.assign(each, { party: sentOrLatestParty(each, latest) })
  }
}

export const currentKind = (bill: BillingState) => findKind(bill.hover, bill.hover === 1 ? bill.purchaseButtonTag : bill.saleButtonTag)

export const selectBillingKind = (bill: BillingState, { hover, tag }: Pick<BillingKind, 'hover' | 'tag'>) =>
  Object.assign(bill, { hover }, tag && { [hover === 1 ? 'purchaseButtonTag' : 'saleButtonTag']: tag })

/** When a new day begins, forms dated today get the new date. Dates that the user chose stay, and so do forms that may already be saved. */
export const useAutoUpdatedFormDates = (bill: BillingState) => onNewDay((today, previousDay) => {
  for (const form of Object.values(bill.forms)) {
    if (form.isUnanswered) continue
    const dates: Partial<Record<'date' | 'DeliveryDate', string>> = form
    for (const field of ['date', 'DeliveryDate'] as const) {
      const { [field]: date } = dates
      if (!date) continue
      const turned = updateDateForNewDay({ date, reached: form.reached?.[field] }, today, previousDay)
      dates[field] = turned.date
      form.reached = { ...form.reached, [field]: turned.reached }
    }
  }
})

export const listGoodsForms = (bill: BillingState) =>
  billingKinds.filter(hasGoods).map(kind => ({ form: bill.forms[kind.form], takesStock: takesStock(kind) }))

/** Whether the form has only the product that was scanned on the home screen, so that nothing was entered yet. */
export const hasOnlyHomeScreenScan = (form: BillingForms[keyof BillingForms]) => {
  const [line, ...others] = 'items' in form ? form.items : []
  return line !== undefined
    && !form.isUnanswered
    && !others.length
    && line.ProductID === form.scanned
    && line.count === 1
    && line.PriceType !== 1
}

export const hasUnsavedInput = ({ forms }: BillingState, kind: BillingKind) => {
  const form = forms[kind.form]
  return Boolean(
    form.Remarks
    || 'imgArr' in form && form.imgArr.length
    || ('items' in form ? form.items.length && !hasOnlyHomeScreenScan(form) : form.totalAmount),
  )
}

export const kindsWithInput = (bill: BillingState) => billingKinds.filter(kind => hasUnsavedInput(bill, kind))

/**
 * Empties a form for the next document. The customer or supplier and the account stay, unless `clearsParty`: then the next
 * document is for another party. If the last document got no reply, its `RequestID` stays too, and saving asks which of the
 * two documents is meant.
 */
export const clearForm = (bill: BillingState, name: keyof BillingForms, { clearsParty = false } = {}) => {
  const { [name]: form, pageItem } = bill.forms
  const { RequestID, isUnanswered, at, isRefused } = form
  const { party, buttonAccount } = clearsParty ? newForms()[name] : form
  bill.forms = { ...bill.forms, [name]: newForms('WarehouseID' in form ? form.WarehouseID : undefined)[name] }
  Object.assign(bill.forms[name], { buttonAccount }, party && { party }, isUnanswered && { RequestID, isUnanswered, at, isRefused })
  if (name === 'pageItem') Object.assign(bill.forms.pageItem, { date: pageItem.date, DeliveryDate: pageItem.DeliveryDate })
}
