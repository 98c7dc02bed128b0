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

/** A kind of document: its tab, its form, and how it is saved. Each kind has its own file in this folder. */
export type BillingKind = GoodsKind | SettleKind | FundKind

type FormNames<Form> = { [Name in keyof BillingForms]: BillingForms[Name] extends Form ? Name : never }[keyof BillingForms]

interface BaseKind {
  hover: Hover
  tag?: ButtonTag
  title: string
  /** The letters before the document's number. */
  code: DocumentTypeCode
  readNumber: () => Promise<Reply<number>>
  isReturn?: boolean
  /** The component that draws the form. Its model is the `BillingState`; its props are `kind` and `lists`. */
  screen: Component
  /** Why the document can't be saved. */
  refusal: (bill: BillingState) => Refusal | undefined | Promise<Refusal | undefined>
  /** A question to confirm before saving, already translated. */
  question?: (bill: BillingState) => Promise<string | undefined>
  /**
   * Why the document can't be saved with the paid amount, such as a walk-in customer who would owe the rest. Checked once
   * `question` is confirmed.
   */
  balanceRefusal?: (bill: BillingState) => Refusal | undefined
  prepare: (bill: BillingState, choices: Choices) => PreparedDocument
  /** Texts for a saved document and for a failure, if this kind has its own. */
  savedText?: string
  failureText?: (reply: Reply) => string
}

export interface GoodsKind extends BaseKind {
  party: PartyKind
  form: FormNames<GoodsForm>
  /** The name of this kind in the address of the product picker. */
  from: 'sales_sale' | 'sales_return' | 'purchaseShipment' | 'purchaseReturn' | 'orderItem'
  /** The label of the amount after the discount. */
  due: string
  /** The label of the paid amount. A sale shows the name of the account instead. */
  paid?: string
}

export interface SettleKind extends BaseKind {
  party: PartyKind
  form: FormNames<SettleForm>
  /** Opens the list of the party's unpaid documents. */
  link: (bill: BillingState) => void
}

export interface FundKind extends BaseKind {
  /** The party is in the form's `otherCompany`. */
  party?: undefined
  form: 'otherIncome' | 'otherExpense'
  /** The list that has the items: 1 = income, 2 = expenses. */
  type: ItemSide
}

export const isFundKind = (kind: BillingKind | undefined): kind is FundKind => kind !== undefined && 'type' in kind
/** Whether the products leave the warehouse. */
export const takesStock = ({ from }: GoodsKind) => from === 'sales_sale' || from === 'purchaseReturn'
export const isSettleKind = (kind: BillingKind): kind is SettleKind => 'link' in kind
export const hasGoods = (kind: BillingKind | undefined): kind is GoodsKind => kind !== undefined && 'from' in kind

interface PreparedDocument {
  send: () => Promise<Reply<IDOrRefusal>>
  /** The data for the print page, which needs the saved document's number. */
  toPrintInfo?: (OrderID: number) => PrintOrderInfo
}
