import { httpCustomer } from '#src/datas/customer.ts'
import { storage } from '#src/runtime/storage.ts'
import { applyPageResults, type PageResults } from './applyPageResults.ts'
import { parseTemplateValue } from './formTemplates.ts'
import type { BillingState } from './kinds/billingForms.ts'
import { hasGoods } from './kinds/kind.ts'
import { billingKinds } from './kinds/kinds.ts'
import { changeItems } from './kinds/pricing.ts'

/**
 * Reads the store's discounts and points for members. If they have changed, forms for members are recalculated, except for
 * those that may already be saved.
 */
export const readMemberSetting = async (bill: BillingState) => {
  const { ret, Data } = await httpCustomer.memberSettingList()
  if (ret !== 200 || JSON.stringify(Data) === JSON.stringify(bill.memberSetting)) return
  bill.memberSetting = Data
  for (const kind of billingKinds.filter(hasGoods)) {
    const { party, isUnanswered } = bill.forms[kind.form]
    if ('MemberLevel' in party && party.MemberLevel && !isUnanswered) changeItems(bill, kind, items => items)
  }
}

const collectPageResults = (): PageResults => {
  const sales = storage.take('relevanceOrderArr')
  const purchases = storage.take('relevancePurchasePayArr')
  const kept = storage.take('templatevalue')
  storage.remove('shopping')
  return {
    scanned: storage.take('barCodeProduct'),
    customer: storage.take('guestInfo'),
    supplier: storage.take('supplierInfo'),
    wasChosen: storage.take('billingSource') === 'customer',
    item: storage.take('otherItem'),
    cart: storage.take('shoppingArr'),
    isTemplate: [storage.take('salesTemplateID'), storage.take('reserveTemplateID')].some(id => id !== undefined),
    otherIncome: storage.take('otherIncome'),
    otherExpend: storage.take('otherExpend'),
    expressItem: storage.take('billExpressItem'),
    sales: sales && { customerID: sales.CustomerID, rows: sales.relevanceOrderList, owed: sales.owed },
    purchases: purchases && { supplierID: purchases.SupplierID, rows: purchases.relevancePurchasePayList, owed: purchases.owed },
    templateForm: kept ? parseTemplateValue(kept) : undefined,
  }
}

/** Applies to the forms what other pages have left in the storage. */
export const takePageResults = (bill: BillingState) => applyPageResults(bill, collectPageResults())
