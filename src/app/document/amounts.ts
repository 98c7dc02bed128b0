import { pointsEarned, pointsKept, type MemberSetting } from '#model/member.ts'
import { goesBack, pointsFor } from '#model/returns.ts'
import type { ExpendFees, IncomeFees } from '#src/app/document/sale/saleFees.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { multiplication, sum } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/written.ts'
import type { Amounts, BillLine, GoodsForm, TypedSum } from './forms.ts'
import { countsOf, edited } from './lines.ts'

/** On what terms a document is paid. Without a customer there is neither discount, card nor points. */
export interface Terms {
  customer?: ChosenCustomer
  memberSetting?: MemberSetting
  /** Nothing is received now: of a saved document stands what was received before. */
  defaultReceive: boolean
  /** The goods come back. */
  isReturn: boolean
  /** Points pay to the cent, not only whole money units. */
  exactPoints?: boolean
  /** The goods were reserved, and this much of the deposit is theirs: it pays first. */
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

const memberPoints = ({ customer }: Terms) => Math.max(0, customer?.MemberPoints ?? 0)

/** Points for an amount. */
const pointsOn = (amount: number, terms: Terms) => {
  const found = hasPoints(terms) ? member(terms) : undefined
  return found ? pointsEarned(amount, found.setting) : 0
}

/** As many points as pay for an amount, within what the customer has and one sale may use. */
const pointsToUse = (amount: number, terms: Terms) => {
  const found = hasPoints(terms) ? member(terms) : undefined
  if (!found?.setting.PointPay) return 0
  const { PointPay, PointMax } = found.setting
  const wished = terms.exactPoints ? Math.trunc(multiplication(amount, PointPay)) : Math.trunc(amount) * PointPay
  const most = Math.min(memberPoints(terms), PointMax)
  return wished <= most ? wished : Math.trunc(most / PointPay) * PointPay
}

const pointsMoney = (points: number, terms: Terms) => {
  const PointPay = member(terms)?.setting.PointPay
  if (!PointPay) return 0
  return terms.exactPoints ? twoDecimal(points / PointPay) : Math.trunc(points / PointPay)
}

export const mayUsePoints = (terms: Terms) => pointsMoney(memberPoints(terms), terms) > 0

/** What is due with the extra fees, less a deposit that was paid before, and what came back. */
export const due = ({ amountReceivable, otherIncome, EarnestPay = 0, returned = 0 }: Amounts) =>
  Math.max(0, sum([amountReceivable, otherIncome?.otherIncomeAmount, -EarnestPay, -returned]))

/** What is left to be paid. */
export const openOf = (form: Amounts) => Math.max(0, sum([due(form), -form.deductibleAmount, -form.memberDebit, -form.realIncome]))

/** What stands above the buttons: with extra fees, more is due than the discounted amount that `name` means. */
export const dueLine = (form: Amounts, name: string) => ({ name: form.otherIncome?.otherIncomeAmount ? txt('应收') : name, amount: due({ ...form, returned: 0 }), owed: openOf(form) })

/** All that was paid, however. */
export const paidOf = ({ EarnestPay, deductibleAmount, memberDebit, realIncome }: Amounts) => sum([EarnestPay, deductibleAmount, memberDebit, realIncome])

/** What is missing of the discounted amount: extra fees aside. */
export const owedOf = (form: Amounts) => Math.max(0, sum([form.amountReceivable, -paidOf(form)]))

type Payer = 'deductibleAmount' | 'memberDebit' | 'realIncome'

/** Points, card and money, as they pay one after the other. Who has reserved pays the deposit first, then in money what he likes to. */
const payersOf = ({ deposit }: Terms): Payer[] => deposit === undefined ? ['deductibleAmount', 'memberDebit', 'realIncome'] : ['realIncome', 'deductibleAmount', 'memberDebit']

/** What those before it leave for one of them. */
const leftFor = (payer: Payer, form: Amounts, terms: Terms) => {
  const payers = payersOf(terms)
  return Math.max(0, sum([due(form), ...payers.slice(0, payers.indexOf(payer)).map(before => -form[before])]))
}

/** What a typed sum pays: it is lowered only while less is due than when it was typed. */
const lowered = ({ sum, of }: TypedSum, left: number) => left < of ? Math.min(sum, left) : sum

/** How a saved document was paid, as long as it is the same customer's: that stays, whatever he and the store have agreed on since. */
const keptOf = ({ saved }: GoodsForm, { customer }: Terms) => saved?.CustomerID === customer?.CustomerID ? saved : undefined

const isPaidUp = (form: Amounts) => paidOf(form) > 0 && due(form) === sum([form.deductibleAmount, form.memberDebit, form.realIncome])

/** The most that card and points may pay, and that one sale may use of these. */
export const limitsOf = (form: GoodsForm, terms: Terms) => {
  const { memberDebit = 0, pointDebit = 0 } = keptOf(form, terms) ?? {}
  return {
    card: Math.max(memberDebit, terms.customer?.CardBalance ?? 0),
    points: Math.max(pointDebit, memberPoints(terms)),
    pointsAtOnce: Math.max(pointDebit, terms.memberSetting?.PointMax ?? 0),
  }
}

const byPoints = (form: GoodsForm, left: number, terms: Terms) => {
  const kept = form.isMemberPointPrice === undefined ? keptOf(form, terms) : undefined
  if (kept) {
    const deductibleAmount = Math.min(kept.deductibleAmount, left)
    return { deductibleAmount, pointDebit: pointsFor({ PointPay: kept.pointDebit, PointTransPrice: kept.deductibleAmount }, deductibleAmount) }
  }
  const goods = Math.max(0, sum([left, -(form.otherIncome?.otherIncomeAmount ?? 0)]))
  const pointDebit = form.isMemberPointPrice ? pointsToUse(goods, terms) : 0
  return { pointDebit, deductibleAmount: pointsMoney(pointDebit, terms) }
}

/** What was typed for the card, else as far as it reaches. On a saved sale it pays what it did, and what is added only if it had paid all: what came in money is never taken from it. */
const byCard = (form: GoodsForm, left: number, terms: Terms) => {
  const { saved, typedCard } = form
  const kept = keptOf(form, terms)?.memberDebit ?? 0
  const most = hasMemberDiscount(terms) ? limitsOf(form, terms).card : kept
  if (typedCard) return { memberDebit: hasMemberDiscount(terms) ? lowered(typedCard, left) : Math.min(lowered(typedCard, left), most) }
  const isOpen = !terms.defaultReceive && (!saved || saved.memberDebit > 0 && !saved.realIncome && isPaidUp(saved))
  return { memberDebit: Math.min(isOpen ? most : kept, left) }
}

/** What was typed, or was received before. A sum that was just what was due goes on being that. */
const inMoney = ({ saved, typedIncome }: GoodsForm, left: number, terms: Terms) => {
  const before = saved && { sum: saved.realIncome, of: leftFor('realIncome', saved, terms) }
  if (terms.defaultReceive) return { realIncome: Math.min(before?.sum ?? 0, left) }
  const typed = typedIncome ?? before
  if (!typed) return { realIncome: terms.deposit === undefined ? left : 0 }
  return { realIncome: typed.sum && typed.sum === typed.of ? left : lowered(typed, left) }
}

const pay = { deductibleAmount: byPoints, memberDebit: byCard, realIncome: inMoney }

/** Points are earned with the goods; with those that were reserved, by what the card pays of them. None are earned where points pay. */
const earned = (form: GoodsForm, terms: Terms) => {
  const earning = (amounts: Amounts) => terms.deposit === undefined ? amounts.amountReceivable : amounts.memberDebit
  const kept = form.isMemberPointPrice === undefined ? keptOf(form, terms) : undefined
  const usesPoints = terms.deposit === undefined ? form.isMemberPointPrice : form.pointDebit > 0
  return (kept && pointsKept(kept.Point, earning(kept), earning(form))) ?? (usesPoints ? 0 : pointsOn(earning(form), terms))
}

/** What goes back for goods of some worth: for those without a sale or a purchase all of it, in money but for what card and points got before. */
const goingBack = ({ returnable }: GoodsForm, worth: number, kept?: Amounts) => goesBack(returnable ?? {
  TotalPriceFinal: worth, Fees: 0, Pay: worth, CardPay: kept?.memberDebit ?? 0, PointPay: kept?.pointDebit ?? 0, PointTransPrice: kept?.deductibleAmount ?? 0, Point: 0,
}, worth)

/** A return takes back the points that its goods earned, as far as the customer has them. What was saved stays while it is worth the same. */
const givenBack = (form: GoodsForm, terms: Terms): GoodsForm => {
  const { saved, typedIncome, typedPoint, returnable, amountReceivable: worth } = form
  const kept = keptOf(form, terms)
  const back = goingBack(form, worth, kept)
  const points = Math.min(returnable ? back.Point : pointsOn(worth, terms), terms.customer?.MemberPoints === undefined ? Infinity : memberPoints(terms))
  const next = kept?.amountReceivable === worth
    ? { ...form, memberDebit: kept.memberDebit, pointDebit: kept.pointDebit, deductibleAmount: kept.deductibleAmount, Point: typedPoint ?? kept.Point }
    : { ...form, memberDebit: back.CardPay, pointDebit: back.PointPay, deductibleAmount: back.PointTransPrice, Point: typedPoint ?? points }
  const isTyped = typedIncome || saved && saved.realIncome !== goingBack(form, saved.amountReceivable, kept).Pay
  return { ...next, ...isTyped ? inMoney(form, leftFor('realIncome', next, terms), terms) : { realIncome: back.Pay } }
}

/** Works out what pays a document, from what is due now and what was typed: points, card and money, each for what those before it have left. */
export const settled = (form: GoodsForm, terms: Terms): GoodsForm => {
  if (terms.isReturn) return givenBack(form, terms)
  const { saved, typedIncome, amountReceivable, otherIncome } = form
  let next = terms.deposit === undefined ? form : { ...form, EarnestPay: Math.min(terms.deposit, sum([amountReceivable, otherIncome?.otherIncomeAmount])) }
  for (const payer of payersOf(terms)) next = { ...next, ...pay[payer](next, leftFor(payer, next, terms), terms) }
  // A document that was paid up stays so.
  if (saved && isPaidUp(saved) && !typedIncome && !terms.defaultReceive) next.realIncome = sum([next.realIncome, openOf(next)])
  return { ...next, Point: earned(next, terms) }
}

/** Money that was received or paid, as it is typed. Where all is paid otherwise, or nothing is received by itself, a 0 says nothing. */
export const withIncome = (form: GoodsForm, income: number, terms: Terms) => {
  const of = leftFor('realIncome', form, terms)
  const usual = settled({ ...form, typedIncome: undefined }, terms)
  const isTyped = income !== usual.realIncome || income === of && income > 0 || !due(form)
  return isTyped ? settled({ ...form, typedIncome: { sum: income, of } }, terms) : usual
}

/** An amount typed for the card. One above its balance stands, to be refused when the document is saved; of reserved goods the card pays what it holds. */
export const withCard = (form: GoodsForm, amount: number, terms: Terms) => {
  const typedCard = { sum: terms.deposit === undefined ? amount : Math.min(amount, limitsOf(form, terms).card), of: leftFor('memberDebit', form, terms) }
  return settled({ ...form, typedCard }, terms)
}

export const withPoints = (form: GoodsForm, isMemberPointPrice: boolean, terms: Terms) => settled({ ...form, isMemberPointPrice }, terms)

/** Points that a return takes back, as they are typed. */
export const withPointsBack = (form: GoodsForm, typedPoint: number, terms: Terms) => settled({ ...form, typedPoint }, terms)

/** What was typed of a member's card and points is nobody else's. */
export const forAnother = (form: GoodsForm): GoodsForm => ({ ...form, typedCard: undefined, typedPoint: undefined, isMemberPointPrice: undefined })

/** The customer was served elsewhere meanwhile: what card and points no longer hold is paid otherwise. */
export const withinBalances = (form: GoodsForm, terms: Terms) => {
  const { card, points } = limitsOf(form, terms)
  return form.memberDebit > card || form.pointDebit > points ? settled({ ...form, typedCard: undefined }, terms) : form
}

/** Puts lines on the bill at a discount. What follows an emptied bill is paid anew. */
export const withItemsAt = (discountRate: number, form: GoodsForm, items: BillLine[], terms: Terms) => {
  const totalAmount = sum(items.map(({ goodsMoney }) => goodsMoney))
  const next = items.length ? form : { ...forAnother(form), typedIncome: undefined }
  return settled({
    ...next,
    items,
    Total: sum(items.map(({ count }) => count)),
    totalAmount,
    discountRate,
    // A sum that was typed for goods without a price stays theirs.
    amountReceivable: items.length && !totalAmount && !form.totalAmount ? form.amountReceivable : twoDecimal(totalAmount * discountRate / 100),
    typedPoint: totalAmount === form.totalAmount ? next.typedPoint : undefined,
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

/** A discount was given for the goods that stood there: with further ones the rate begins anew at the customer's own. */
export const withMoreItems = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const memberDiscountRate = memberRate(terms)
  return withItemsAt(memberDiscountRate, { ...form, memberDiscountRate }, items, terms)
}

/** The lines as the goods picker hands them back: with more of any goods than before, or as they were edited there. */
export const withCart = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const before = countsOf(form.items)
  const isMore = [...countsOf(items)].some(([goods, count]) => count > (before.get(goods) ?? 0))
  return isMore ? withMoreItems(form, items, terms) : withLines(form, items, terms)
}

export const withReceivable = (form: GoodsForm, amountReceivable: number, terms: Terms) =>
  settled({ ...form, amountReceivable, typedPoint: undefined, discountRate: form.totalAmount ? amountReceivable / form.totalAmount * 100 : form.discountRate }, terms)

/** The points that a return takes back go with the goods, whatever rate is typed. */
export const withRate = (form: GoodsForm, discountRate: number, terms: Terms) =>
  settled({ ...form, discountRate, amountReceivable: twoDecimal(form.totalAmount * discountRate / 100), typedPoint: terms.isReturn ? form.Point : undefined }, terms)

/** Extra fees as their pages hand them back. */
export const withFees = (form: GoodsForm, fees: { otherIncome?: IncomeFees, otherExpend?: ExpendFees }, terms: Terms) => settled({ ...form, ...fees }, terms)

/** A sum that was typed for goods without a price is their price, once it is all there: by quantity, and the last line takes the odd cents. Of reserved goods, those without one are a gift. */
export const pricedBySum = (form: GoodsForm, terms: Terms) => {
  const { items, Total, totalAmount, amountReceivable } = form
  if (totalAmount || !amountReceivable || !items.length || terms.deposit !== undefined) return form
  let left = amountReceivable
  const priced = items.map((line, place) => {
    const goodsMoney = place === items.length - 1 ? left : Math.min(left, twoDecimal(amountReceivable * line.count / Total))
    left = sum([left, -goodsMoney])
    return edited(line, { goodsMoney })
  })
  return withItemsAt(100, form, priced, terms)
}
