import type { Reply } from '#model/reply.ts'
import { linkedDebt } from '#src/app/document/refusals.ts'
import { paidBySavedForm, type SettleForm } from '#src/app/document/forms.ts'
import { fillTxt, translateTxt } from '#src/app/language.ts'
import { partyID, type Party } from '#src/app/parties/party.ts'
import { httpPurchaseOrder } from '#src/datas/purchase.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { MaxPageSize } from '#src/runtime/settings.ts'
import { sum } from '#src/utils/compute.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import { saleDebtRow, purchaseDebtRow, type DebtRow } from './debts.ts'
import { mergeLatestDebts } from './settlement.ts'

/**
 * Documents that may be settled, and in `Sum` what their party owes in all, with what the receipt or payment itself had `paid`.
 * Where credit covers everything, none is offered.
 */
const withoutCoveredDebts = ({ Sum, ...reply }: Reply<DebtRow[]>, paid: number): Reply<DebtRow[]> => {
  const owed = sum([Sum, paid])
  return { ...reply, Sum: owed, Data: owed > 0 ? reply.Data : reply.Data && [] }
}

/** A customer's unpaid sales. */
export const fetchUnpaidSales = async (CustomerID: number, StoreID = 0, paid = 0) => {
  const { Data, ...reply } = await httpSalesOrder.getDebtSalesOrder({
    StoreID, OrderFieldsName: '', OrderByMethod: 0, CustomerID, StartDate: '', EndDate: '', PageSize: MaxPageSize, Page: 1,
  })
  return withoutCoveredDebts({ ...reply, Data: Data?.map(order => saleDebtRow(order)) }, paid)
}

/** The unpaid purchases from a supplier. */
export const fetchUnpaidPurchases = async (SupplierID: number, paid = 0) => {
  const { Data, ...reply } = await httpPurchaseOrder.getSupplierDebtOrder({
    ID: SupplierID, OrderField: 'OrderDate', OrderBy: '1', Start: '', End: '', PageSize: MaxPageSize, Page: 1,
  })
  return withoutCoveredDebts({ ...reply, Data: Data?.map(order => purchaseDebtRow(order)) }, paid)
}

/**
 * Somebody else may have changed, or settled, what is linked. The form goes on with what is owed now, and the person reads what
 * has become of each. Answers whether anything has. A form that got no answer may have settled them itself: it stays as it is.
 * Right before it is sent, the page is held `whileSaving`.
 */
export const refreshLinkedDebts = async (form: SettleForm, party: Party, hold = <T>(read: () => Promise<T>) => read()) => {
  if (form.isUnanswered || !form.relevanceOrderList.some(({ selected }) => selected)) return false
  const paid = paidBySavedForm(form, partyID(party))
  const { ret, Data, Sum } = await hold(() => 'SupplierID' in party
    ? fetchUnpaidPurchases(party.SupplierID, paid)
    : fetchUnpaidSales(party.CustomerID, party.StoreID, paid))
  if (ret !== 200 || !Data) return false
  const { changed, form: latestForm } = mergeLatestDebts(form, Data, Sum)
  if (!changed.length && linkedDebt(latestForm) === linkedDebt(form)) return false
  Object.assign(form, latestForm)
  const code = 'SupplierID' in party ? 'JHD' : 'XSD'
  const news = changed.map(({ OrderID, before, now }) => now === undefined
    ? fillTxt(txt('{}已结清或已删除，不再关联'), code + OrderID)
    : fillTxt(txt('{}的欠款由{}变为{}'), code + OrderID, changeTwoDecimal(before), changeTwoDecimal(now)))
  await showModal({ content: [...news, translateTxt('金额已更新，请核对后再保存')].join('\n'), cancel: false })
  return true
}
