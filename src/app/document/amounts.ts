import { pointsEarned, type MemberSetting } from '#model/member.ts'
import { goesBack } from '#model/returns.ts'
import type { ExpendFees, IncomeFees } from '#src/app/document/sale/saleFees.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { newRequestID } from '#src/utils/requestID.ts'
import { txt } from '#src/utils/written.ts'
import type { BillLine, GoodsForm } from './forms.ts'
import { countsOf } from './lines.ts'

/** On what terms a document is paid. Without a customer there is neither discount, card nor points. */
export interface Terms {
  customer?: ChosenCustomer
  memberSetting?: MemberSetting
  /** Nothing is received now. */
  defaultReceive: boolean
  /** What was received before stands, and only that: the rest is paid later. */
  received?: number
  /** The goods come back. */
  isReturn: boolean
  /** Points pay to the cent, not only whole money units. */
  exactPoints?: boolean
  /** The goods were reserved, and this much is left of the deposit: it pays first, and money only as it is typed. */
  deposit?: number
}

const levels = { 1: 'DiscountLevel1', 2: 'DiscountLevel2', 3: 'DiscountLevel3' } as const

const member = ({ customer, memberSetting }: Terms) => customer?.MemberLevel && memberSetting ? { ...customer, level: customer.MemberLevel, setting: memberSetting } : undefined

export const hasMemberDiscount = (terms: Terms) => member(terms)?.setting.ISDiscount === true
export const hasPoints = (terms: Terms) => member(terms)?.setting.ISPoint === true

/** What the store typed beside 折 in percent: 9.5, 95 and 0.95 all mean 95 %, and 0 is no discount. */
const percentOf = (typed: number) => {
  if (typed <= 0) return 100
  return typed > 10 ? Math.min(typed, 100) : multiplication(typed, typed < 1 ? 100 : 10)
}

/** The rate of the customer's level, in percent. */
export const memberRate = (terms: Terms) => {
  const found = member(terms)
  return found && hasMemberDiscount(terms) ? twoDecimal(percentOf(found.setting[levels[found.level]])) : 100
}

/** Points for an amount; a return takes back no more than the customer has. */
const pointsFor = (amount: number, terms: Terms) => {
  const found = hasPoints(terms) ? member(terms) : undefined
  if (!found) return 0
  const points = pointsEarned(amount, found.setting)
  return terms.isReturn ? Math.max(0, Math.min(points, found.MemberPoints ?? points)) : points
}

/** As many points as pay for an amount, within what the customer has and one sale may use. */
const pointsToUse = (amount: number, terms: Terms) => {
  const found = member(terms)
  if (!found?.setting.PointPay) return 0
  const { PointPay, PointMax } = found.setting
  const wished = terms.exactPoints ? Math.trunc(multiplication(amount, PointPay)) : Math.trunc(amount) * PointPay
  const most = Math.max(0, Math.min(found.MemberPoints ?? 0, PointMax))
  return wished <= most ? wished : Math.trunc(most / PointPay) * PointPay
}

const pointsMoney = (points: number, terms: Terms) => {
  const PointPay = member(terms)?.setting.PointPay
  if (!PointPay) return 0
  return terms.exactPoints ? twoDecimal(points / PointPay) : Math.trunc(points / PointPay)
}

export const mayUsePoints = (terms: Terms) => pointsMoney(member(terms)?.MemberPoints ?? 0, terms) > 0

/** What is due with the extra fees, less a deposit that was paid before, and what came back. Of goods that are struck out the deposit pays nothing. */
export const due = ({ amountReceivable, otherIncome, EarnestPay = 0, returned = 0 }: GoodsForm) =>
  Math.max(0, sum([amountReceivable, otherIncome?.otherIncomeAmount, -EarnestPay, -returned]))

/** What neither points nor card have paid. */
const rest = (form: GoodsForm) => Math.max(0, sum([due(form), -form.deductibleAmount, -form.memberDebit]))

/** What is left to be paid. */
export const openOf = (form: GoodsForm) => Math.max(0, sum([rest(form), -form.realIncome]))

/** What stands above the buttons: with extra fees, more is due than the discounted amount that `name` means. */
export const dueLine = (form: GoodsForm, name: string) => ({ name: form.otherIncome?.otherIncomeAmount ? txt('应收') : name, amount: due({ ...form, returned: 0 }), owed: openOf(form) })

/** All that was paid, however. */
export const paidOf = ({ EarnestPay, deductibleAmount, memberDebit, realIncome }: GoodsForm) => sum([EarnestPay, deductibleAmount, memberDebit, realIncome])

/** What is missing of the discounted amount: extra fees aside. */
export const owedOf = (form: GoodsForm) => Math.max(0, sum([form.amountReceivable, -paidOf(form)]))

const withReceived = (form: GoodsForm, received: number): GoodsForm => ({ ...form, realIncome: Math.min(received, rest(form)) })

/** What goes back, and how: for goods without a sale or a purchase all that they are worth, in money. */
const givenBack = (form: GoodsForm, { received = Infinity }: Terms): GoodsForm => {
  if (!form.returnable) return withReceived(form, received)
  const { CardPay: memberDebit, PointPay: pointDebit, PointTransPrice: deductibleAmount, Pay: realIncome, Point } = goesBack(form.returnable, form.amountReceivable)
  return { ...form, memberDebit, pointDebit, deductibleAmount, realIncome, Point: Math.min(form.Point, Point) }
}

/** What the deposit pays of reserved goods follows what is due for them. */
const withDeposit = (form: GoodsForm, { deposit }: Terms): GoodsForm => deposit === undefined ? form : { ...form, EarnestPay: Math.min(deposit, form.amountReceivable) }

/** Reserved goods earn points for what the card pays of them. */
const withCardPay = (form: GoodsForm, memberDebit: number, terms: Terms): GoodsForm =>
  ({ ...form, memberDebit, Point: form.pointDebit ? 0 : pointsFor(memberDebit, terms) })

/** Shares what is due for reserved goods out, less what was paid in money: to the points that the customer wants to use, then to his card. */
const settledDelivery = (delivery: GoodsForm, terms: Terms) => {
  const form = withDeposit(delivery, terms)
  const pointDebit = form.isMemberPointPrice && hasPoints(terms) ? pointsToUse(openOf({ ...form, deductibleAmount: 0, memberDebit: 0 }), terms) : 0
  const next = { ...form, pointDebit, deductibleAmount: pointsMoney(pointDebit, terms), memberDebit: 0 }
  return withCardPay(next, hasMemberDiscount(terms) ? Math.max(0, Math.min(form.typedDebit ?? terms.customer?.CardBalance ?? 0, openOf(next))) : 0, terms)
}

/** Shares what is due out: first the points that the customer wants to use, then what was typed for the card, else as far as it reaches, the rest in money. */
export const settled = (form: GoodsForm, terms: Terms): GoodsForm => {
  if (terms.isReturn) return givenBack({ ...form, Point: pointsFor(form.amountReceivable, terms) }, terms)
  if (terms.deposit !== undefined) return settledDelivery(form, terms)
  const usesPoints = form.isMemberPointPrice && hasPoints(terms)
  const pointDebit = usesPoints ? pointsToUse(Math.max(0, sum([form.amountReceivable, -(form.EarnestPay ?? 0)])), terms) : 0
  const next: GoodsForm = {
    ...form,
    isMemberPointPrice: usesPoints,
    pointDebit,
    deductibleAmount: pointsMoney(pointDebit, terms),
    Point: usesPoints ? 0 : pointsFor(form.amountReceivable, terms),
    memberDebit: 0,
  }
  if (terms.defaultReceive) return { ...next, realIncome: 0 }
  if (terms.received !== undefined) return withReceived({ ...next, memberDebit: Math.min(form.memberDebit, rest(next)) }, terms.received)
  // A saved sale keeps what the card paid, though the store has no cards any more.
  if (!hasMemberDiscount(terms) && terms.customer?.MemberLevel) next.memberDebit = Math.min(form.memberDebit, rest(next))
  if (hasMemberDiscount(terms)) next.memberDebit = Math.max(0, Math.min(form.typedDebit ?? terms.customer?.CardBalance ?? 0, rest(next)))
  return { ...next, realIncome: rest(next) }
}

/** Whether a member pays with more than he has. Who owes points, because they were spent before the goods came back, pays with none and buys all the same. */
export const isOverdrawn = (used: number, left = 0) => used > Math.max(0, left)

/** The customer was served elsewhere meanwhile: what card and points no longer hold is paid otherwise. */
export const withinBalances = (form: GoodsForm, terms: Terms) => {
  const { CardBalance, MemberPoints } = terms.customer ?? {}
  return isOverdrawn(form.memberDebit, CardBalance) || isOverdrawn(form.pointDebit, MemberPoints) ? settled({ ...form, typedDebit: undefined }, terms) : form
}

/** Something else is due: of reserved goods only the deposit follows it, and whatever else was paid stays, unless it is more than is due now. */
const withNewDue = (form: GoodsForm, terms: Terms) => {
  if (terms.deposit === undefined) return settled(form, terms)
  const next = withDeposit(form, terms)
  return paidOf(next) > next.amountReceivable ? settledDelivery(next, terms) : next
}

/** Puts lines on the bill at a discount. What follows an emptied bill is another document. */
export const withItemsAt = (discountRate: number, form: GoodsForm, items: BillLine[], terms: Terms) => {
  const totalAmount = sum(items.map(({ goodsMoney }) => goodsMoney))
  return withNewDue({
    ...form,
    RequestID: items.length ? form.RequestID : newRequestID(),
    items,
    Total: sum(items.map(({ count }) => count)),
    totalAmount,
    discountRate,
    amountReceivable: twoDecimal(totalAmount * discountRate / 100),
  }, terms)
}

/** Takes lines as they were edited, priced anew, or without some that were struck out: the rest keeps its rate. */
export const withLines = (form: GoodsForm, items: BillLine[], terms: Terms) => withItemsAt(form.discountRate, form, items, terms)

/** The same lines for another customer, or once it is known what his level gives. A rate that was typed stays, as does that of a sale whose goods come back; any other follows him. */
export const withItems = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const memberDiscountRate = memberRate(terms)
  const isOwn = !form.returnable && form.discountRate === form.memberDiscountRate
  const discountRate = isOwn ? memberDiscountRate : form.discountRate
  return withItemsAt(discountRate, { ...form, memberDiscountRate }, items, terms)
}

/** A discount was given for the goods that stood there: with further ones the rate begins anew at the customer's own. After an emptied bill so does what he wants to pay with. */
export const withMoreItems = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const memberDiscountRate = memberRate(terms)
  const begun = form.items.length ? form : { ...form, isMemberPointPrice: false, typedDebit: undefined }
  return withItemsAt(memberDiscountRate, { ...begun, memberDiscountRate }, items, terms)
}

/** The lines as the goods picker hands them back: with more of any goods than before, or as they were edited there. */
export const withCart = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const before = countsOf(form.items)
  const isMore = [...countsOf(items)].some(([goods, count]) => count > (before.get(goods) ?? 0))
  return isMore ? withMoreItems(form, items, terms) : withLines(form, items, terms)
}

export const withReceivable = (form: GoodsForm, amountReceivable: number, terms: Terms) =>
  withNewDue({ ...form, amountReceivable, discountRate: form.totalAmount ? amountReceivable / form.totalAmount * 100 : form.discountRate }, terms)

/** The points that a return takes back stay as they are, maybe typed. */
export const withRate = (form: GoodsForm, discountRate: number, terms: Terms): GoodsForm => {
  const next = withNewDue({ ...form, discountRate, amountReceivable: twoDecimal(form.totalAmount * discountRate / 100) }, terms)
  return terms.isReturn ? { ...next, Point: form.Point } : next
}

export const withPoints = (form: GoodsForm, isMemberPointPrice: boolean, terms: Terms) => settled({ ...form, isMemberPointPrice }, terms)

/** An amount typed for the card. One above its balance stands, to be refused when the document is saved; of reserved goods the card pays what it holds. */
export const withCard = (form: GoodsForm, memberDebit: number, terms: Terms): GoodsForm => {
  const balance = terms.customer?.CardBalance ?? 0
  const next = { ...form, memberDebit, typedDebit: memberDebit }
  if (terms.deposit !== undefined) return withCardPay(next, Math.min(memberDebit, balance), terms)
  if (memberDebit > balance) return next
  if (terms.received !== undefined) return withReceived(next, terms.received)
  return { ...next, realIncome: terms.defaultReceive ? 0 : rest(next) }
}

/** Extra fees as their pages hand them back. What was paid stays as it is typed while they are the same. */
export const withFees = (form: GoodsForm, fees: { otherIncome?: IncomeFees, otherExpend?: ExpendFees }, terms: Terms) => {
  const next = { ...form, ...fees }
  return due(next) === due(form) ? next : settled(next, terms)
}
