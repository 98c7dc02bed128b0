import type { MemberSetting } from '#model/member.ts'
import type { ChosenCustomer } from '#src/app/chosen.ts'
import type { ExpendFees, IncomeFees } from '#src/app/saleFees.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import type { BillLine, GoodsForm } from './forms.ts'

/** On what terms a document is paid. Without a customer there is neither discount, card nor points. */
export interface Terms {
  customer?: ChosenCustomer
  memberSetting?: MemberSetting
  /** Nothing is received now. */
  defaultReceive: boolean
  /** What was received before stands, and only that: the rest is paid later. */
  keepsPaid?: boolean
  /** The goods come back. */
  isReturn: boolean
}

const levels = { 1: 'DiscountLevel1', 2: 'DiscountLevel2', 3: 'DiscountLevel3' } as const

const member = ({ customer, memberSetting }: Terms) => customer?.MemberLevel && memberSetting ? { ...customer, level: customer.MemberLevel, setting: memberSetting } : undefined

export const hasMemberDiscount = (terms: Terms) => member(terms)?.setting.ISDiscount === true
export const hasPoints = (terms: Terms) => member(terms)?.setting.ISPoint === true

/** The rate of the customer's level, in percent. */
export const memberRate = (terms: Terms) => {
  const found = member(terms)
  return found?.setting.ISDiscount ? twoDecimal(multiplication(found.setting[levels[found.level]], 10)) : 100
}

/** Points for an amount; a return takes back no more than the customer has. */
const pointsFor = (amount: number, terms: Terms) => {
  const found = hasPoints(terms) ? member(terms) : undefined
  if (!found) return 0
  const points = Math.trunc(multiplication(amount, found.setting.Point))
  return terms.isReturn ? Math.max(0, Math.min(points, found.MemberPoints ?? points)) : points
}

/** As many points as pay for the whole money units of an amount, within what the customer has and one sale may use. */
const pointsToUse = (amount: number, terms: Terms) => {
  const found = member(terms)
  if (!found?.setting.PointPay) return 0
  const { PointPay, PointMax } = found.setting
  const wished = Math.trunc(amount) * PointPay
  const most = Math.min(found.MemberPoints ?? 0, PointMax)
  return wished <= most ? wished : Math.trunc(most / PointPay) * PointPay
}

const pointsMoney = (points: number, terms: Terms) => {
  const PointPay = member(terms)?.setting.PointPay
  return PointPay ? Math.trunc(points / PointPay) : 0
}

export const mayUsePoints = (terms: Terms) => pointsMoney(member(terms)?.MemberPoints ?? 0, terms) > 0

/** What is due with the extra fees, less a deposit that was paid before. */
export const due = ({ amountReceivable, otherIncome, EarnestPay = 0 }: GoodsForm) => sum([amountReceivable, otherIncome?.otherIncomeAmount, -EarnestPay])

/** What neither points nor card have paid. */
const rest = (form: GoodsForm) => Math.max(0, sum([due(form), -form.deductibleAmount, -form.memberDebit]))

/** Whether something is left to be paid. */
export const isOpen = (form: GoodsForm) => form.realIncome < rest(form)

/** Whether less than the discounted amount was paid. */
export const isOwing = ({ amountReceivable, deductibleAmount, memberDebit, realIncome, EarnestPay }: GoodsForm) =>
  sum([deductibleAmount, memberDebit, realIncome, EarnestPay]) < amountReceivable

const withoutExcess = (form: GoodsForm): GoodsForm => ({ ...form, realIncome: Math.min(form.realIncome, rest(form)) })

/** Shares what is due out: first the points that the customer wants to use, then the card as far as it reaches, the rest in money. */
export const settled = (form: GoodsForm, terms: Terms): GoodsForm => {
  const usesPoints = form.isMemberPointPrice && hasPoints(terms)
  const pointDebit = usesPoints ? pointsToUse(form.amountReceivable, terms) : 0
  const next: GoodsForm = {
    ...form,
    isMemberPointPrice: usesPoints,
    pointDebit,
    deductibleAmount: pointsMoney(pointDebit, terms),
    Point: usesPoints ? 0 : pointsFor(form.amountReceivable, terms),
    memberDebit: 0,
  }
  if (terms.defaultReceive) return { ...next, realIncome: 0 }
  if (terms.keepsPaid) return withoutExcess({ ...next, memberDebit: Math.min(form.memberDebit, rest(next)) })
  if (!terms.isReturn && hasMemberDiscount(terms)) next.memberDebit = Math.max(0, Math.min(terms.customer?.CardBalance ?? 0, rest(next)))
  return { ...next, realIncome: rest(next) }
}

/** Puts lines on the bill at a discount. */
export const withItemsAt = (discountRate: number, form: GoodsForm, items: BillLine[], terms: Terms) => {
  const totalAmount = sum(items.map(({ goodsMoney }) => goodsMoney))
  return settled({
    ...form,
    items,
    Total: sum(items.map(({ count }) => count)),
    totalAmount,
    discountRate,
    amountReceivable: twoDecimal(totalAmount * discountRate / 100),
  }, terms)
}

/** Takes lines onto the bill. A discount that was typed stays, any other follows the customer's level. */
export const withItems = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const memberDiscountRate = memberRate(terms)
  const discountRate = form.discountRate === form.memberDiscountRate ? memberDiscountRate : form.discountRate
  return withItemsAt(discountRate, { ...form, memberDiscountRate }, items, terms)
}

export const withReceivable = (form: GoodsForm, amountReceivable: number, terms: Terms) =>
  settled({ ...form, amountReceivable, discountRate: form.totalAmount ? amountReceivable / form.totalAmount * 100 : form.discountRate }, terms)

export const withRate = (form: GoodsForm, discountRate: number, terms: Terms) =>
  settled({ ...form, discountRate, amountReceivable: twoDecimal(form.totalAmount * discountRate / 100) }, terms)

export const withPoints = (form: GoodsForm, isMemberPointPrice: boolean, terms: Terms) => settled({ ...form, isMemberPointPrice }, terms)

/** An amount typed for the card. One above its balance stands, to be refused when the document is saved. */
export const withCard = (form: GoodsForm, memberDebit: number, terms: Terms): GoodsForm => {
  const next = { ...form, memberDebit }
  if (memberDebit > (terms.customer?.CardBalance ?? 0)) return next
  if (terms.keepsPaid) return withoutExcess(next)
  return { ...next, realIncome: terms.defaultReceive ? 0 : rest(next) }
}

/** Extra fees as their pages hand them back. What was paid stays as it is typed while they are the same. */
export const withFees = (form: GoodsForm, fees: { otherIncome?: IncomeFees, otherExpend?: ExpendFees }, terms: Terms) => {
  const next = { ...form, ...fees }
  return due(next) === due(form) ? next : settled(next, terms)
}
