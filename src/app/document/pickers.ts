import type { ChosenCustomer, ChosenSupplier } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer, type PartyKind } from '#src/app/parties/party.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import type { Path } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { paidBySavedForm, type GoodsForm, type SettleForm } from './forms.ts'
import { findWarehouseByID } from './storeLists.ts'

type Below<Folder extends string, Page = Path> = Page extends `${Folder}${infer Rest}` ? Rest : never
type Picker = Below<'/pages/index/billing/'>

/** Opens a page on which the user chooses something for a document. Input and result are passed through storage. */
export const openPicker = (page: Picker, query = {}) => navigateTo(pageUrl(`/pages/index/billing/${page}`, query))

export const openPartyPicker = (kind: PartyKind, withoutWalkIns = false) =>
  openPicker(kind === 'customer' ? 'selectGuest/selectGuest' : 'selectSupplier/selectSupplier', withoutWalkIns ? { isDefault: 1 } : {})

/**
 * Opens the product picker with the document's lines as its cart. `query` says for which customer and at which prices it
 * offers products.
 */
export const openGoodsPicker = (
  { items, Total, totalAmount, WarehouseID }: GoodsForm,
  query: { from: string, type: 0 | 1 | 2, customerid?: number, fromPage?: string },
) => {
  storage.set('shoppingArr', items)
  storage.set('shopping', { count: Total, money: totalAmount })
  openPicker('selectGoods/selectGoods', {
    ...query,
    warehouseID: findWarehouseByID(storage.get('warehouseList') ?? [], WarehouseID)?.WarehouseID ?? 0,
  })
}

/** Opens the express note that will be saved together with a sale. A new note is addressed to the sale's customer. */
export const openUnsavedExpressNote = ({ expressItem }: GoodsForm, customer: ChosenCustomer) => {
  const { Name: CustomerName, Mobile: CustomerMobile } = isStoredCustomer(customer) ? customer : { Name: '' }
  if (expressItem) storage.set('billExpressItem', expressItem)
  openPicker('express', { ...expressItem ? { hasitem: 1 } : { CustomerMobile }, CustomerName })
}

/**
 * The list of unpaid documents has to know the debt without this receipt or payment, so it gets the amount that this one has
 * `paid`. If the form got no reply and may be saved, the list gets the debt from before instead.
 */
const debtQueryForUnpaidList = (form: SettleForm, partyID: number, debt = 0) => {
  const paid = paidBySavedForm(form, partyID)
  return form.isUnanswered ? { owed: sum([debt, paid]) } : { paid }
}

/**
 * Opens the customer's unpaid sales, to link them to a receipt. A receipt that `isMaybeSaved` may have settled some of them
 * already: these are listed last.
 */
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
    ...debtQueryForUnpaidList(form, CustomerID, Receivables),
  })
}

/** Opens the unpaid purchases from a supplier, to link them to a payment. */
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
    ...debtQueryForUnpaidList(form, SupplierID, Payables),
  })
}
