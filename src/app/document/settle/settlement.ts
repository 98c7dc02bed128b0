import type { SettlementOrder } from '#model/finance.ts'
import type { Reply, IDOrRefusal } from '#model/reply.ts'
import { linkedDebt, linkedAmountRefusal, type Refusal } from '#src/app/document/refusals.ts'
import { newSettleForm, type SettleForm } from '#src/app/document/forms.ts'
import { isTooMuch, tooMuchText } from '#src/app/document/lines.ts'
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

/** A saved receipt or payment that is looked at, or edited. */
export interface Settlement<P extends Party> {
  /** As the server keeps it. */
  stored: SettlementOrder
  /** It was saved with the documents that it settles: it can only be deleted. */
  back: boolean
  salePayment: SettleForm
  party: P
  SettleAccountID: number
}

/** What tells the views of receipts and of payments apart. */
export interface SettlementKind<P extends Party> {
  party: PartyKind
  code: 'SKD' | 'FKD'
  changes: ChangeRules
  /** What a settled document is called, and the lines that it shows. */
  names: Record<'linked' | 'number' | 'day' | 'sum' | 'debt', string>
  linkedCode: string
  missingPartyText: string
  read: (orderID: number) => Promise<Reply<Settlement<P>>>
  put: (settlement: Settlement<P>) => Promise<Reply<IDOrRefusal>>
  remove: (orderID: number) => Promise<Reply>
  /** Offers the party's unpaid documents; says why not. */
  link: (settlement: Settlement<P>) => string | undefined
  /** Takes what the pickers have handed over since the page was last seen. */
  takePickerResults: (settlement: Settlement<P>) => void
  /** What only this kind writes back to the documents list. */
  listed: (settlement: Settlement<P>) => ListedDocument
  /** Tells the page of a settled document what became of this one. */
  tell?: (isDeleted: boolean) => void
}

/** Puts a stored receipt or payment together with its party and what it settled. */
export const settlementOf = async <P extends Party, Order extends SettlementOrder>(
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

/** A receipt or payment as somebody else has left it, with what was typed into the one before. */
export const mergedSettlement = <P extends Party>(latest: Settlement<P>, { loaded, typed }: LocalEdit<Settlement<P>>): Settlement<P> => ({
  ...applyEdit(latest, { loaded, typed }),
  salePayment: applyEdit(latest.salePayment, { loaded: loaded.salePayment, typed: typed.salePayment }),
})

/** The amount follows what is linked; once nothing is, the one that was typed counts again. */
export const withLinkedDebts = (form: SettleForm, debts: Partial<Pick<SettleForm, 'relevanceOrderList' | 'debtParty' | 'owed'>>): SettleForm => {
  const next = { ...form, ...debts }
  const asked = linkedDebt(form)
  const typedAmount = asked && form.totalAmount === asked ? form.typedAmount : form.totalAmount
  return { ...next, typedAmount, totalAmount: linkedDebt(next) || (typedAmount ?? 0) }
}

/** What was linked belongs to one party, and so does the amount that it came to. */
export const unlinkDebtsOfOthers = (form: SettleForm, party: Party) => {
  if (form.debtParty !== partyID(party)) Object.assign(
    form, withLinkedDebts(form, { relevanceOrderList: [], debtParty: 0, owed: undefined }),
  )
}

/**
 * Takes the answer of the list of unpaid documents. What was linked and isn't offered any more was settled elsewhere.
 * Who has typed an instalment hears that another sum is asked for.
 */
export const linkDebts = (form: SettleForm, debtParty = 0, relevanceOrderList?: DebtRow[], owed = form.owed) => {
  if (!relevanceOrderList) return
  const typed = form.totalAmount === linkedDebt(form) ? 0 : form.totalAmount
  Object.assign(form, withLinkedDebts(form, { relevanceOrderList, debtParty, owed }))
  if (typed && form.totalAmount !== typed) {
    showToast(fillTxt('关联单据须整单结清，金额已由{}改为{}', changeTwoDecimal(typed), changeTwoDecimal(form.totalAmount)))
  }
}

/** What a form has to say once so much is owed of its linked documents, and in all, and which of them have `changed`. */
export const mergeLatestDebts = (form: SettleForm, unpaid: readonly DebtRow[], owed?: number) => {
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

/** What an edited receipt or payment keeps of the stored one. */
export const keysAndDateToSend = ({ stored: { CollectionID, OrderID, OrderDate, Version }, salePayment: { date } }: Settlement<Party>) =>
  ({ CollectionID, OrderID, Version, OrderDate: dateToSend(OrderDate, date) })

/** Why an edited one can't be saved. */
export const settlementRefusal = ({ stored, salePayment, party }: Settlement<Party>, missingPartyText: string): Refusal | undefined => {
  if (!salePayment.totalAmount) return { text: txt('金额不能为零') }
  if (isTooMuch(salePayment.totalAmount, stored.Pay)) return { text: tooMuchText }
  return partyName(party) ? linkedAmountRefusal(salePayment) : { text: missingPartyText }
}
