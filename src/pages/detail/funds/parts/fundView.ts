/*
 * Loads, edits and sends back a stored income or expense through one set of functions, with a
 * `FundKind` supplying the texts, requests and item side that differ. `fetchFund` turns the
 * server's record into a `FundView`, which keeps that record beside the editable form.
 * `fundToSend` and `typeIDToSend` then produce the two arguments of the kind's `put`. If the
 * record has changed meanwhile, `mergeFund` carries the edits over to the newly loaded view, whose
 * `Version` must be the one that is sent.
 */
import type { OtherExpenditure, OtherFundOrder, OtherIncome } from '#model/finance.ts'
import type { Reply, IDOrRefusal, Versioned } from '#model/reply.ts'
import { newFundForm, type FundForm } from '#src/app/document/forms.ts'
import { otherFundOrder } from '#src/app/document/funds/fundRecords.ts'
import { itemID, itemLists, type ItemSide } from '#src/app/document/funds/itemTypes.ts'
import { WalkInRetailCustomer, type Party } from '#src/app/parties/party.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { httpOtherExpense, httpOtherIncome } from '#src/datas/finance.ts'
import { toRefusal } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'

type StoredFund = OtherIncome | OtherExpenditure

export interface FundView {
  /**
   * Stays as the server sent it: `OrderID` and `Version` are taken from here when saving, and so
   * is the type if the form has none.
   */
  stored: StoredFund
  form: FundForm
  SettleAccountID: number
}

/** How the pages of other incomes and other expenses differ. */
export interface FundKind {
  /**
   * Also selects the list in `itemLists`, so it must agree with the record type that `read`
   * returns.
   */
  type: ItemSide
  code: 'SRD' | 'ZCD'
  title: string
  editTitle: string
  savedText: string
  minAmount: number
  read: (orderID: number) => Promise<Reply<StoredFund>>
  put: (order: OtherFundOrder & Versioned, typeID: number) => Promise<Reply<IDOrRefusal>>
  remove: (orderID: number) => Promise<Reply>
}

export const incomeKind: FundKind = {
  type: 1,
  code: 'SRD',
  title: txt('查看收入单'),
  editTitle: txt('修改收入单'),
  savedText: txt('收支单修改成功'),
  minAmount: 0.01,
  read: httpOtherIncome.getIncomeTypeByOrderId,
  // `IncomeID` repeats the `OrderID` of the shared order, and the type is added here because
  // `fundToSend` doesn't supply it.
  put: (order, IncomeTypeID) => httpOtherIncome.updateOtherIncome({ ...order, IncomeID: order.OrderID, IncomeTypeID }),
  remove: httpOtherIncome.delOtherIncome,
}

export const expenseKind: FundKind = {
  type: 2,
  code: 'ZCD',
  title: txt('查看支出单'),
  editTitle: txt('修改支出单'),
  savedText: txt('支出单修改成功'),
  minAmount: 1,
  read: httpOtherExpense.getExpenseTypeByOrderId,
  put: (order, ExpenditureTypeID) => httpOtherExpense.updateOtherExpense({ ...order, ExpenditureID: order.OrderID, ExpenditureTypeID }),
  remove: httpOtherExpense.delOtherExpense,
}

/**
 * Tests for the presence of the key, not its value, so an income whose type ID is 0 is still read
 * as an income.
 */
const typeIDOf = (stored: StoredFund) => 'IncomeTypeID' in stored ? stored.IncomeTypeID : stored.ExpenditureTypeID

/**
 * 1 is a customer and 2 a supplier; with any other value the form has no party. The walk-in
 * customer only fills in the fields that the record lacks, as the ID and name are overwritten.
 */
const partyOf = ({ Counterparty, CounterpartyID, CounterpartyName = '' }: StoredFund): Party | undefined => {
  if (Counterparty === 1) return { ...WalkInRetailCustomer, CustomerID: CounterpartyID, Name: CounterpartyName }
  return Counterparty === 2 ? { SupplierID: CounterpartyID, SupplierName: CounterpartyName } : undefined
}

export const fetchFund = async ({ type, read }: FundKind, orderID: number): Promise<Reply<FundView>> => {
  const [order, items] = await Promise.all([read(orderID), itemLists[type].read()])
  const { Data: stored } = order
  // The record is checked before the items, so its refusal is the one returned if both requests
  // fail. A reply without data is treated as a refusal too, even with `ret` 200.
  if (order.ret !== 200 || !stored) return toRefusal(order)
  if (items.ret !== 200) return toRefusal(items)
  // `currentOption` is undefined if the stored type isn't in the item list. Pictures are separated
  // by semicolons, and empty pieces are dropped: "a.jpg;b.jpg;" gives two.
  const form: FundForm = {
    ...newFundForm(),
    date: stored.OrderDate.slice(0, 10),
    totalAmount: stored.Pay,
    Remarks: stored.Desc,
    currentOption: items.Data?.find(item => itemID(item) === typeIDOf(stored)),
    otherCompany: partyOf(stored),
    imgArr: stored.BillPic.split(';').filter(Boolean),
  }
  return { ret: 200, Data: { stored, form, SettleAccountID: stored.SettleAccountID } }
}

/** After another user has changed the record, applies the entered changes to its latest version. */
export const mergeFund = (latest: FundView, { loaded, typed }: LocalEdit<FundView>): FundView => ({
  ...applyEdit(latest, { loaded, typed }),
  stored: latest.stored,
  form: applyEdit(latest.form, { loaded: loaded.form, typed: typed.form }),
})

/** The server keeps the stored operator if `OperatorID` is 0. */
export const fundToSend = ({ stored: { OrderID, Version }, form, SettleAccountID }: FundView): OtherFundOrder & Versioned =>
  ({ ...otherFundOrder(form, { SettleAccountID, OperatorID: 0, WarehouseID: 0 }), OrderID, Version })

/**
 * Falls back to the stored type, so saving a record whose type wasn't found in the item list
 * doesn't change that type.
 */
export const typeIDToSend = ({ stored, form: { currentOption } }: FundView) => currentOption ? itemID(currentOption) : typeIDOf(stored)

/** Takes the results of the pickers out of the storage. An income type is ignored on the page of an expense, and the reverse. */
export const takeFundPickerResults = ({ type }: FundKind): Partial<FundForm> => {
  // All three are taken before any is judged, so an item of the wrong kind is discarded here too.
  const [customer, supplier, item] = [storage.take('guestInfo'), storage.take('supplierInfo'), storage.take('otherItem')]
  const otherCompany = customer ?? supplier
  // `in` binds tighter than `===`. For an income type on the page of an expense this compares true
  // with false, so the item is ignored.
  const isOwnItem = item && 'IncomeTypeID' in item === (type === 1)
  // Keys without a result are left out rather than set to undefined, so spreading this over a form
  // keeps its earlier choices.
  return { ...otherCompany && { otherCompany }, ...isOwnItem && { currentOption: item } }
}
