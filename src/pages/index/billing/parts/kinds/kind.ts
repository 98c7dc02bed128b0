import type { Component } from 'vue'
import type { DocumentTypeCode } from '#model/document.ts'
import type { Reply, IDOrRefusal } from '#model/reply.ts'
import type { ButtonTag, Hover } from '#src/app/document/billingLinks.ts'
import type { Refusal } from '#src/app/document/refusals.ts'
import type { GoodsForm, SettleForm } from '#src/app/document/forms.ts'
import type { ItemSide } from '#src/app/document/funds/itemTypes.ts'
import type { Choices } from '#src/app/document/records.ts'
import type { PartyKind } from '#src/app/parties/party.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import type { BillingState, BillingForms } from './billingForms.ts'

/** One kind of document: where it is entered, how, and how it is saved. Each stands in a file of its own. */
export type BillingKind = GoodsKind | SettleKind | FundKind

type FormNames<Form> = { [Name in keyof BillingForms]: BillingForms[Name] extends Form ? Name : never }[keyof BillingForms]

interface BaseKind {
  hover: Hover
  tag?: ButtonTag
  title: string
  /** Stands before its number. */
  code: DocumentTypeCode
  readNumber: () => Promise<Reply<number>>
  isReturn?: boolean
  /** The form as it is drawn. It gets the bill as its model, this as `kind`, and the store's lists. */
  screen: Component
  /** What speaks against saving. */
  refusal: (bill: BillingState) => Refusal | undefined | Promise<Refusal | undefined>
  /** What the person is asked first, in his language. */
  question?: (bill: BillingState) => Promise<string | undefined>
  /** What else speaks against saving, also once that was confirmed. */
  balanceRefusal?: (bill: BillingState) => Refusal | undefined
  prepare: (bill: BillingState, choices: Choices) => PreparedDocument
  /** What is said once it is saved, and why it isn't, where a kind has words of its own. */
  savedText?: string
  failureText?: (reply: Reply) => string
}

export interface GoodsKind extends BaseKind {
  party: PartyKind
  form: FormNames<GoodsForm>
  /** How the goods picker knows the document. */
  from: 'sales_sale' | 'sales_return' | 'purchaseShipment' | 'purchaseReturn' | 'orderItem'
  /** What the amount after the discount is called. */
  due: string
  /** What the amount in money is called; a sale names the account. */
  paid?: string
}

export interface SettleKind extends BaseKind {
  party: PartyKind
  form: FormNames<SettleForm>
  /** Offers the party's unpaid documents. */
  link: (bill: BillingState) => void
}

export interface FundKind extends BaseKind {
  /** Each document names whom it concerns. */
  party?: undefined
  form: 'otherIncome' | 'otherExpense'
  /** Which list of items it is booked under. */
  type: ItemSide
}

export const isFund = (kind: BillingKind | undefined): kind is FundKind => kind !== undefined && 'type' in kind
/** What it holds leaves the warehouse. */
export const takesStock = ({ from }: GoodsKind) => from === 'sales_sale' || from === 'purchaseReturn'
export const isSettleKind = (kind: BillingKind): kind is SettleKind => 'link' in kind
export const hasGoods = (kind: BillingKind | undefined): kind is GoodsKind => kind !== undefined && 'from' in kind

/** A document that is ready to be sent. */
interface PreparedDocument {
  send: () => Promise<Reply<IDOrRefusal>>
  /** How the print page gets it once it has its number. */
  toPrintInfo?: (OrderID: number) => PrintOrderInfo
}
