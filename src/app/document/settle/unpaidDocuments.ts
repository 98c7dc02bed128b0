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
import { mergedFormAndChangedDebts } from './settlement.ts'

/**
 * `Sum` is what the party owes in all, and `paidByEditedForm` what the edited receipt or payment had paid of it. If the
 * party's credit covers all debts, no documents are offered.
 */
const withoutDebtsIfInCredit = ({ Sum, ...reply }: Reply<DebtRow[]>, paidByEditedForm: number): Reply<DebtRow[]> => {
  const owed = sum([Sum, paidByEditedForm])
  return { ...reply, Sum: owed, Data: owed > 0 ? reply.Data : reply.Data && [] }
}

export const fetchUnpaidSales = async (CustomerID: number, StoreID = 0, paidByEditedReceipt = 0) => {
  const { Data, ...reply } = await httpSalesOrder.getDebtSalesOrder({
    StoreID, OrderFieldsName: '', OrderByMethod: 0, CustomerID, StartDate: '', EndDate: '', PageSize: MaxPageSize, Page: 1,
  })
  return withoutDebtsIfInCredit({ ...reply, Data: Data?.map(order => saleDebtRow(order)) }, paidByEditedReceipt)
}

export const fetchUnpaidPurchases = async (SupplierID: number, paidByEditedPayment = 0) => {
  const { Data, ...reply } = await httpPurchaseOrder.getSupplierDebtOrder({
    ID: SupplierID, OrderField: 'OrderDate', OrderBy: '1', Start: '', End: '', PageSize: MaxPageSize, Page: 1,
  })
  return withoutDebtsIfInCredit({ ...reply, Data: Data?.map(order => purchaseDebtRow(order)) }, paidByEditedPayment)
}

/**
 * Other users may have changed or settled the linked documents: updates the form, and tells the user what has changed.
 * Resolves to whether anything has. If the form got no reply, it may have settled the documents itself, so it stays as it
 * is. Just before saving, pass `whileSaving` as `wrapRead`, to block the page while this reads.
 */
export const refreshLinkedDebts = async (form: SettleForm, party: Party, wrapRead = <T>(read: () => Promise<T>) => read()) => {
  if (form.isUnanswered || !form.relevanceOrderList.some(({ selected }) => selected)) return false
  const paid = paidBySavedForm(form, partyID(party))
  const { ret, Data, Sum } = await wrapRead(() => 'SupplierID' in party
    ? fetchUnpaidPurchases(party.SupplierID, paid)
    : fetchUnpaidSales(party.CustomerID, party.StoreID, paid))
  if (ret !== 200 || !Data) return false
  const { changed, form: latestForm } = mergedFormAndChangedDebts(form, Data, Sum)
  if (!changed.length && linkedDebt(latestForm) === linkedDebt(form)) return false
  Object.assign(form, latestForm)
  const code = 'SupplierID' in party ? 'JHD' : 'XSD'
  const messages = changed.map(({ OrderID, before, now }) => now === undefined
    ? fillTxt(txt('{}已结清或已删除，不再关联'), code + OrderID)
    : fillTxt(txt('{}的欠款由{}变为{}'), code + OrderID, changeTwoDecimal(before), changeTwoDecimal(now)))
  await showModal({ content: [...messages, translateTxt('金额已更新，请核对后再保存')].join('\n'), cancel: false })
  return true
}
