import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, type PartyKind } from '#src/app/parties/party.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Path } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { paidBySavedForm, type GoodsForm, type SettleForm } from './forms.ts'
import { warehouseOf } from './storeLists.ts'

type Below<Folder extends string, Page = Path> = Page extends `${Folder}${infer Rest}` ? Rest : never
type Picker = Below<'/pages/index/billing/'>

/** Opens one of the pages that fill a document. Each gets what it starts from through storage, and answers there. */
export const openPicker = (page: Picker, query = {}) => navigateTo(pageUrl(`/pages/index/billing/${page}`, query))

export const chooseParty = (kind: PartyKind, withoutWalkIns = false) =>
  openPicker(kind === 'customer' ? 'selectGuest/selectGuest' : 'selectSupplier/selectSupplier', withoutWalkIns ? { isDefault: 1 } : {})

/** The document's lines are the picker's cart; the query says for whom it offers goods, and at which prices. */
export const chooseGoods = (
  { items, Total, totalAmount, WarehouseID }: GoodsForm,
  query: { from: string, type: 0 | 1 | 2, customerid?: number, fromPage?: string },
) => {
  storage.set('shoppingArr', items)
  storage.set('shopping', { count: Total, money: totalAmount })
  openPicker('selectGoods/selectGoods', {
    ...query,
    warehouseID: warehouseOf(storage.get('warehouseList') ?? [], WarehouseID)?.WarehouseID ?? 0,
  })
}

/** The express note that will be saved with a sale. A new one goes to the customer. */
export const editExpressNote = ({ expressItem }: GoodsForm, customer: ChosenCustomer) => {
  const { Name: CustomerName, Mobile: CustomerMobile } = isStoredCustomer(customer) ? customer : { Name: '' }
  if (expressItem) storage.set('billExpressItem', expressItem)
  openPicker('express', { ...expressItem ? { hasitem: 1 } : { CustomerMobile }, CustomerName })
}

/**
 * What has to be known beside today's debt: what the form itself had paid of it or, if that may just have been saved,
 * what was owed when it was first sent.
 */
const debtParameters = (form: SettleForm, partyID: number, debt = 0) => {
  const paid = paidBySavedForm(form, partyID)
  return form.isUnanswered ? { owed: sum([debt, paid]) } : { paid }
}

/** The customer's unpaid sales, for a receipt to settle. One that `isMaybeSaved` may have settled some already. */
export const chooseSalesToSettle = (
  form: SettleForm,
  { StoreID, CustomerID, Receivables }: Pick<ChosenCustomer, 'StoreID' | 'CustomerID' | 'Receivables'>,
  isMaybeSaved = form.isUnanswered,
) => {
  storage.set('relevanceOrderArr', { CustomerID: form.debtParty, relevanceOrderList: form.relevanceOrderList })
  openPicker('relevanceSalesOrder/relevanceSalesOrder', {
    StoreID,
    CustomerID,
    fromType: isMaybeSaved ? 1 : undefined,
    ...debtParameters(form, CustomerID, Receivables),
  })
}

/** The unpaid purchases from a supplier, for a payment to settle. */
export const choosePurchasesToSettle = (
  form: SettleForm,
  { StoreID, SupplierID, Payables }: Pick<ChosenSupplier, 'StoreID' | 'SupplierID' | 'Payables'>,
  isMaybeSaved = form.isUnanswered,
) => {
  const { debtParty, relevanceOrderList } = form
  storage.set('relevancePurchasePayArr', isMaybeSaved
    ? { SupplierID: 0, relevancePurchasePayArr: relevanceOrderList }
    : { SupplierID: debtParty, relevancePurchasePayList: relevanceOrderList })
  openPicker('relevancePurchasePay/relevanceList', {
    StoreID,
    SupplierID,
    fromType: isMaybeSaved ? 1 : undefined,
    ...debtParameters(form, SupplierID, Payables),
  })
}
