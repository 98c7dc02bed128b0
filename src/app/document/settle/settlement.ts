import type { SettlementOrder } from '#model/finance.ts'
import type { Reply, IDOrRefusal } from '#model/reply.ts'
import { linkedDebt, linkedAmountRefusal, type Refusal } from '#src/app/document/refusals.ts'
import { newSettleForm, type SettleForm } from '#src/app/document/forms.ts'
import { isAmountTooHigh, tooMuchText } from '#src/app/document/lines.ts'
import { dateToSend } from '#src/app/document/records.ts'
import type { ListedDocument, ChangeRules } from '#src/app/document/savedDocument.ts'
import { fillTxt } from '#src/app/language.ts'
import { partyID, partyName, type Party, type PartyKind } from '#src/app/parties/party.ts'
import { applyEdit, type LocalEdit } from '#src/app/record.ts'
import { toRefusal } from '#src/datas/http.ts'
import { showToast } from '#src/runtime/dialogs.ts'
import { changeTwoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import type { DebtRow } from './debts.ts'

/** A saved receipt or payment, as its page shows and edits it. */
export interface Settlement<P extends Party> {
  /** The record as the server sent it. */
  stored: SettlementOrder
  /** This receipt or payment has settled documents, so it can be deleted but not edited. */
  back: boolean
  salePayment: SettleForm
  party: P
  SettleAccountID: number
}

/** How the pages of receipts and payments differ. */
export interface SettlementKind<P extends Party> {
  party: PartyKind
  code: 'SKD' | 'FKD'
  changes: ChangeRules
  /** Labels for a settled document and its details. */
  names: Record<'linked' | 'number' | 'day' | 'sum' | 'debt', string>
  linkedCode: string
  missingPartyText: string
  read: (orderID: number) => Promise<Reply<Settlement<P>>>
  put: (settlement: Settlement<P>) => Promise<Reply<IDOrRefusal>>
  remove: (orderID: number) => Promise<Reply>
  /** Opens the list of the party's unpaid documents, or returns why it can't. */
  link: (settlement: Settlement<P>) => string | undefined
  /** Takes over what was chosen on other pages since this page was last shown. */
  takePickerResults: (settlement: Settlement<P>) => void
  /** The fields that only this kind updates in the documents list. */
  toListFields: (settlement: Settlement<P>) => ListedDocument
  /** Tells the page of a settled document that this receipt or payment was saved or deleted. */
  notifyLinkedPage?: (isDeleted: boolean) => void
}

/** Combines a stored receipt or payment with its customer or supplier and the documents that it settled. */
export const toSettlement = async <P extends Party, Order extends SettlementOrder>(
  order: Reply<Order>,
  linked: Reply<DebtRow[]>,
  partyOf: (order: Order) => Promise<P | undefined>,
): Promise<Reply<Settlement<P>>> => {
  const { Data: stored } = order
  if (order.ret !== 200 || !stored) return toRefusal(order)
  if (linked.ret !== 200) return toRefusal(linked)
  const party = await partyOf(stored)
  if (!party) return { ret: 0 }
  const relevanceOrderList = linked.Data ?? []
  const { Pay, Desc, OperatorID, OrderDate, SettleAccountID } = stored
  const debtParty = partyID(party)
  const settlement: Settlement<P> = {
    stored,
    back: relevanceOrderList.length > 0,
    salePayment: {
      ...newSettleForm(),
      date: OrderDate.slice(0, 10),
      OperatorID,
      totalAmount: Pay,
      Remarks: Desc,
      relevanceOrderList,
      debtParty,
      had: { partyID: debtParty, Pay },
    },
    party,
    SettleAccountID,
  }
  return { ret: 200, Data: settlement }
}

/** Adds this user's edits to the receipt or payment that another user has saved meanwhile. */
export const mergeSettlement = <P extends Party>(latest: Settlement<P>, { loaded, typed }: LocalEdit<Settlement<P>>): Settlement<P> => ({
  ...applyEdit(latest, { loaded, typed }),
  salePayment: applyEdit(latest.salePayment, { loaded: loaded.salePayment, typed: typed.salePayment }),
})

/** Linked documents set the amount. Once none is linked, the entered amount comes back. */
export const withLinkedDebts = (form: SettleForm, debts: Partial<Pick<SettleForm, 'relevanceOrderList' | 'debtParty' | 'owed'>>): SettleForm => {
  const next = { ...form, ...debts }
  const linkedAmount = linkedDebt(form)
  const typedAmount = linkedAmount && form.totalAmount === linkedAmount ? form.typedAmount : form.totalAmount
  return { ...next, typedAmount, totalAmount: linkedDebt(next) || (typedAmount ?? 0) }
}

/** Linked documents belong to one customer or supplier: choosing another one removes them, and the amount that they set. */
export const unlinkDebtsOfOthers = (form: SettleForm, party: Party) => {
  if (form.debtParty !== partyID(party)) Object.assign(
    form, withLinkedDebts(form, { relevanceOrderList: [], debtParty: 0, owed: undefined }),
  )
}

/**
 * Takes over the choice from the list of unpaid documents. Linked documents that the list no longer has were settled
 * elsewhere, so they are unlinked. If the full sum replaces an entered part payment, a notice says so.
 */
export const linkDebts = (form: SettleForm, debtParty = 0, relevanceOrderList?: DebtRow[], owed = form.owed) => {
  if (!relevanceOrderList) return
  const typed = form.totalAmount === linkedDebt(form) ? 0 : form.totalAmount
  Object.assign(form, withLinkedDebts(form, { relevanceOrderList, debtParty, owed }))
  if (typed && form.totalAmount !== typed) {
    showToast(fillTxt('关联单据须整单结清，金额已由{}改为{}', changeTwoDecimal(typed), changeTwoDecimal(form.totalAmount)))
  }
}

/**
 * Updates the linked documents with their latest unpaid amounts. `changed` are those whose amount is another one now, or
 * that are settled or deleted.
 */
export const mergedFormAndChangedDebts = (form: SettleForm, unpaid: readonly DebtRow[], owed?: number) => {
  const { relevanceOrderList: before } = form
  const latest = new Map(unpaid.map(row => [row.OrderID, row]))
  const relevanceOrderList = before.flatMap(({ OrderID, selected }) => {
    const row = latest.get(OrderID)
    return row ? [{ ...row, selected }] : []
  })
  const changed = before.filter(({ selected }) => selected)
    .map(({ OrderID, OrderDebtSum }) => ({ OrderID, before: OrderDebtSum, now: latest.get(OrderID)?.OrderDebtSum }))
    .filter(({ before, now }) => before !== now)
  return { changed, form: withLinkedDebts(form, { relevanceOrderList, owed }) }
}

/** The keys of the stored receipt or payment, and its date, which may have been edited. */
export const keysAndDateToSend = ({ stored: { CollectionID, OrderID, OrderDate, Version }, salePayment: { date } }: Settlement<Party>) =>
  ({ CollectionID, OrderID, Version, OrderDate: dateToSend(OrderDate, date) })

export const settlementRefusal = ({ stored, salePayment, party }: Settlement<Party>, missingPartyText: string): Refusal | undefined => {
  if (!salePayment.totalAmount) return { text: txt('金额不能为零') }
  if (isAmountTooHigh(salePayment.totalAmount, stored.Pay)) return { text: tooMuchText }
  return partyName(party) ? linkedAmountRefusal(salePayment) : { text: missingPartyText }
}
