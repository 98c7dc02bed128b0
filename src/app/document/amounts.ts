import { pointsAfterEdit } from '#model/member.ts'
import { refundFor, pointsFor, returnRate, returnedGoodsValue, type Returnable } from '#model/returns.ts'
import type { ExpendFees, IncomeFees } from '#src/app/document/sale/saleFees.ts'
import { isStoredParty, type Party } from '#src/app/parties/party.ts'
import { sum } from '#src/utils/compute.ts'
import { roundBillAmount, twoDecimal, roundLargeSum } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import type { Amounts, BillLine, GoodsForm, TypedSum } from './forms.ts'
import { countsByProduct, restoreUnquotedPrices, applyTypedChange } from './lines.ts'
import { hasMemberDiscount, memberPoints, memberRate, pointsToMoney, earnedPointsFor, pointsToUse, type Terms } from './terms.ts'

/** What is due with the extra fees, less a deposit that was paid before, and what came back. */
export const amountDue = ({ amountReceivable, otherIncome, ExpendTakenOff = 0, EarnestPay = 0, returned = 0 }: Amounts) =>
  Math.max(0, sum([amountReceivable, otherIncome?.otherIncomeAmount, -ExpendTakenOff, -EarnestPay, -returned]))

/** What is left to be paid. */
export const unpaidAmount = (form: Amounts) =>
  Math.max(0, sum([amountDue(form), -form.deductibleAmount, -form.memberDebit, -form.realIncome]))

/**
 * What stands above the buttons: with extra fees, another sum is due than the discounted amount that `name` means;
 * after a deposit, what is still to be paid.
 */
export const dueLine = (form: Amounts, name: string, owed = unpaidAmount(form)) => {
  if (form.EarnestPay) return { name: txt('待付款'), amount: owed, owed: 0 }
  const hasFees = form.otherIncome?.otherIncomeAmount || form.ExpendTakenOff
  const nameWithFees = name === '折后应付' ? txt('应付') : txt('应收')
  return { name: hasFees ? nameWithFees : name, amount: amountDue({ ...form, returned: 0 }), owed }
}

/** The same for goods that come back: what isn't given back lowers the debt of whoever has one. */
export const returnDueLine = (form: Amounts, names: { due: string, paid?: string }, party?: Party) => {
  const lowers = party && isStoredParty(party) ? unpaidAmount(form) : 0
  return lowers && names.paid
    ? { name: names.paid, amount: sum([amountDue(form), -lowers]), lowers }
    : { name: names.due, amount: amountDue(form) }
}

/** All that was paid, however. */
export const paidAmount = ({ EarnestPay, deductibleAmount, memberDebit, realIncome }: Amounts) =>
  sum([EarnestPay, deductibleAmount, memberDebit, realIncome])

/** What is missing of the discounted amount: extra fees aside. */
export const unpaidGoodsAmount = (form: Amounts) => Math.max(0, sum([form.amountReceivable, -paidAmount(form)]))

type PaymentMethod = 'deductibleAmount' | 'memberDebit' | 'realIncome'

/** Points, card and money, as they pay one after the other. Who has reserved pays the deposit first, then in money what he likes to. */
const paymentMethodsInOrder = ({ deposit }: Terms): PaymentMethod[] => deposit === undefined
  ? ['deductibleAmount', 'memberDebit', 'realIncome']
  : ['realIncome', 'deductibleAmount', 'memberDebit']

/** What those before it leave for one of them. */
const amountLeftFor = (method: PaymentMethod, form: Amounts, terms: Terms) => {
  const methods = paymentMethodsInOrder(terms)
  return Math.max(0, sum([amountDue(form), ...methods.slice(0, methods.indexOf(method)).map(before => -form[before])]))
}

/** What a typed sum pays: it is lowered only while less is due than when it was typed. */
const cappedTypedSum = ({ sum, of }: TypedSum, left: number) => left < of ? Math.min(sum, left) : sum

/** How a saved document was paid, as long as it is the same customer's: that stays, whatever he and the store have agreed on since. */
const savedIfSameCustomer = ({ saved }: GoodsForm, { customer }: Terms) => saved?.CustomerID === customer?.CustomerID ? saved : undefined

const isPaidUp = (form: Amounts) =>
  paidAmount(form) > 0 && amountDue(form) === sum([form.deductibleAmount, form.memberDebit, form.realIncome])

/** Whether the card has paid all that a deposit and points had left. */
const wasPaidByCard = (saved: Amounts) => saved.memberDebit > 0 && !saved.realIncome && isPaidUp(saved)

/** The most that card and points may pay, and that one sale may use of these. */
export const memberPaymentLimits = (form: GoodsForm, terms: Terms) => {
  const { memberDebit = 0, pointDebit = 0 } = savedIfSameCustomer(form, terms) ?? {}
  return {
    card: Math.max(memberDebit, terms.customer?.CardBalance ?? 0),
    points: Math.max(pointDebit, memberPoints(terms)),
    pointsAtOnce: Math.max(pointDebit, terms.memberSetting?.PointMax ?? 0),
  }
}

/** The same for its points, until somebody touches their switch. */
const savedIfPointsUntouched = (form: GoodsForm, terms: Terms) =>
  form.isMemberPointPrice === undefined ? savedIfSameCustomer(form, terms) : undefined

const pointsPayment = (form: GoodsForm, left: number, terms: Terms) => {
  const kept = savedIfPointsUntouched(form, terms)
  if (kept) {
    const deductibleAmount = Math.min(kept.deductibleAmount, left)
    return {
      deductibleAmount,
      pointDebit: pointsFor({ PointPay: kept.pointDebit, PointTransPrice: kept.deductibleAmount }, deductibleAmount),
    }
  }
  const goods = Math.max(0, sum([left, -(form.otherIncome?.otherIncomeAmount ?? 0)]))
  const pointDebit = form.isMemberPointPrice ? pointsToUse(goods, terms) : 0
  return { pointDebit, deductibleAmount: pointsToMoney(pointDebit, terms) }
}

/**
 * What was typed for the card, else as far as it reaches. On a saved sale it pays what it did, and what is added only if it had paid all:
 * what came in money is never taken from it.
 */
const cardPayment = (form: GoodsForm, left: number, terms: Terms) => {
  const { saved, typedCard } = form
  const kept = savedIfSameCustomer(form, terms)?.memberDebit ?? 0
  if (typedCard && hasMemberDiscount(terms)) return { memberDebit: cappedTypedSum(typedCard, left) }
  const most = hasMemberDiscount(terms) ? memberPaymentLimits(form, terms).card : kept
  const paysAll = !terms.defaultReceive && (!saved || wasPaidByCard(saved))
  const usual = paysAll ? most : kept
  return { memberDebit: Math.min(typedCard?.sum ?? usual, most, left) }
}

/** What was typed, or was received before. A sum that was just what was due goes on being that. */
const moneyPayment = ({ saved, typedIncome }: GoodsForm, left: number, terms: Terms) => {
  const before = saved && { sum: saved.realIncome, of: amountLeftFor('realIncome', saved, terms) }
  if (terms.defaultReceive) return { realIncome: Math.min(before?.sum ?? 0, left) }
  const typed = typedIncome ?? before
  if (!typed) return { realIncome: terms.deposit === undefined ? left : 0 }
  return { realIncome: typed.sum && typed.sum === typed.of ? left : cappedTypedSum(typed, left) }
}

const paymentRules = { deductibleAmount: pointsPayment, memberDebit: cardPayment, realIncome: moneyPayment }

/** Points are earned with the goods; with those that were reserved, by what the card pays of them. None are earned where points pay. */
const earnedPoints = (form: GoodsForm, terms: Terms) => {
  const earning = (amounts: Amounts) => terms.deposit === undefined ? amounts.amountReceivable : amounts.memberDebit
  const kept = savedIfPointsUntouched(form, terms)
  const usesPoints = terms.deposit === undefined ? form.isMemberPointPrice : form.pointDebit > 0
  return (kept && pointsAfterEdit(kept.Point, earning(kept), earning(form))) ?? (usesPoints ? 0 : earnedPointsFor(earning(form), terms))
}

/**
 * What goes back for goods of some worth: for those without a sale or a purchase all of it,
 * in money but for what card and points got before.
 */
const refundAmounts = ({ returnable }: GoodsForm, worth: number, kept?: Amounts) => refundFor(returnable ?? {
  TotalPriceFinal: worth,
  Fees: 0,
  Pay: worth,
  CardPay: kept?.memberDebit ?? 0,
  PointPay: kept?.pointDebit ?? 0,
  PointTransPrice: kept?.deductibleAmount ?? 0,
  Point: 0,
}, worth)

/** What a return gives less in money than is due for its goods; an edited one only if it gives less than before. */
export const missingRefund = (form: GoodsForm, terms: Terms) => {
  const kept = savedIfSameCustomer(form, terms)
  return kept && form.realIncome >= kept.realIncome
    ? 0
    : Math.max(0, sum([refundAmounts(form, form.amountReceivable, kept).Pay, -form.realIncome]))
}

/**
 * A return takes back the points that its goods earned, as far as the customer has them.
 * What was saved stays while it is worth the same.
 */
const allocateRefund = (form: GoodsForm, terms: Terms): GoodsForm => {
  const { saved, typedIncome, typedPoint, returnable, amountReceivable: worth } = form
  const kept = savedIfSameCustomer(form, terms)
  const back = refundAmounts(form, worth, kept)
  const points = Math.min(
    returnable ? back.Point : earnedPointsFor(worth, terms),
    terms.customer?.MemberPoints === undefined ? Infinity : memberPoints(terms),
  )
  const next = kept?.amountReceivable === worth
    ? {
        ...form,
        memberDebit: kept.memberDebit,
        pointDebit: kept.pointDebit,
        deductibleAmount: kept.deductibleAmount,
        Point: typedPoint ?? kept.Point,
      }
    : {
        ...form,
        memberDebit: back.CardPay,
        pointDebit: back.PointPay,
        deductibleAmount: back.PointTransPrice,
        Point: typedPoint ?? points,
      }
  const isTyped = typedIncome || saved && saved.realIncome !== refundAmounts(form, saved.amountReceivable, kept).Pay
  return { ...next, ...isTyped ? moneyPayment(form, amountLeftFor('realIncome', next, terms), terms) : { realIncome: back.Pay } }
}

/**
 * Works out what pays a document, from what is due now and what was typed: points, card and money,
 * each for what those before it have left.
 */
export const allocatePayments = (form: GoodsForm, terms: Terms): GoodsForm => {
  if (terms.isReturn) return allocateRefund(form, terms)
  const { saved, typedIncome } = form
  let next = terms.deposit === undefined
    ? form
    : { ...form, EarnestPay: Math.min(terms.deposit, amountDue({ ...form, EarnestPay: 0, returned: 0 })) }
  for (const method of paymentMethodsInOrder(terms)) next = {
    ...next, ...paymentRules[method](next, amountLeftFor(method, next, terms), terms),
  }
  // A document that was paid up stays so.
  if (saved && isPaidUp(saved) && !typedIncome && !terms.defaultReceive) next.realIncome = sum([next.realIncome, unpaidAmount(next)])
  return { ...next, Point: earnedPoints(next, terms) }
}

/** Money that was received or paid, as it is typed. Who types a 0 that stood there has said nothing. */
export const withIncome = (form: GoodsForm, income: number, terms: Terms) => {
  const of = amountLeftFor('realIncome', form, terms)
  const usual = allocatePayments({ ...form, typedIncome: undefined }, terms)
  const isTyped = income !== usual.realIncome || income > 0 && income === of
  return isTyped ? allocatePayments({ ...form, typedIncome: { sum: income, of } }, terms) : usual
}

/**
 * An amount typed for the card. One above its balance stands, to be refused when the document is saved;
 * of reserved goods the card pays what it holds.
 */
export const withCard = (form: GoodsForm, amount: number, terms: Terms) => {
  const { card } = memberPaymentLimits(form, terms)
  const sum = terms.deposit === undefined ? amount : Math.min(amount, card)
  // Money that pays the rest makes room for the card.
  const of = amountLeftFor('memberDebit', { ...form, ...moneyPayment(form, amountDue(form), terms) }, terms)
  return allocatePayments({ ...form, typedCard: { sum, of, card } }, terms)
}

export const withPoints = (form: GoodsForm, isMemberPointPrice: boolean, terms: Terms) =>
  allocatePayments({ ...form, isMemberPointPrice }, terms)

/** Points that a return takes back, as they are typed. */
export const withPointsBack = (form: GoodsForm, typedPoint: number, terms: Terms) => allocatePayments({ ...form, typedPoint }, terms)

/** What was typed of a member's card and points is nobody else's. */
export const withoutMemberEntries = (form: GoodsForm): GoodsForm =>
  ({ ...form, typedCard: undefined, typedPoint: undefined, isMemberPointPrice: undefined })

/**
 * The customer was served elsewhere meanwhile: what card and points no longer hold is paid otherwise.
 * A sum for which the card was too small from the start stands as it was typed.
 */
export const withPaymentsInBalance = (form: GoodsForm, terms: Terms) => {
  const { card, points } = memberPaymentLimits(form, terms)
  const isCardEmptied = form.memberDebit > card && !(form.typedCard && form.typedCard.card <= card)
  return isCardEmptied || form.pointDebit > points
    ? allocatePayments({ ...form, ...isCardEmptied && { typedCard: undefined } }, terms)
    : form
}

/** Lines as their document knows them. */
export const toPricedGoods = (items: readonly BillLine[]) =>
  items.map(({ ProductID, Spec, price, count }) => ({ ProductID, Spec, Price: twoDecimal(price, 4), Amount: count }))

/**
 * The discount that was given. Amounts are kept rounded: 95 % of 3.50 reads 3.33, which is not 95 % of it any more.
 * So the plainest rate counts that leads from one to the other.
 */
export const rateBetween = (total: number, final: number) => {
  if (!total) return 100
  const exact = final / total * 100
  return [0, 1, 2].map(decimals => Number(exact.toFixed(decimals))).find(rate => roundBillAmount(total * rate / 100) === final) ?? exact
}

/** Goods that come back are worth what they had brought, or less once their price is lowered. */
export const returnedGoodsWorth = (returnable: Returnable, items: readonly BillLine[]) => {
  const goods = toPricedGoods(items)
  const totalAmount = sum(items.map(({ goodsMoney }) => goodsMoney))
  const isPriced = goods.every(({ ProductID, Price }) =>
    returnable.Lines.some(line => line.ProductID === ProductID && line.Price === Price))
  const brought = returnedGoodsValue(returnable, goods)
  const worth = brought === returnable.TotalPriceFinal ? brought : roundLargeSum(brought, Math.floor)
  const amountReceivable = isPriced ? worth : Math.min(worth, roundBillAmount(totalAmount * returnRate(returnable) / 100))
  return { amountReceivable, discountRate: rateBetween(totalAmount, amountReceivable) }
}

/** What goods come to at a rate. A saved sum stays while both are what they were: other languages round otherwise. */
const discountedAmount = (totalAmount: number, discountRate: number, { saved }: GoodsForm) =>
  saved?.totalAmount === totalAmount && saved.discountRate === discountRate
    ? saved.amountReceivable
    : roundBillAmount(totalAmount * discountRate / 100)

/** What goods that come back had brought. The sum that was saved stays while all lines are what they were. */
const savedOrNewWorth = (returnable: Returnable, items: readonly BillLine[], totalAmount: number, { saved }: GoodsForm) => {
  const sold = returnedGoodsWorth(returnable, items)
  const isAsSaved = saved?.totalAmount === totalAmount && saved.discountRate === sold.discountRate
    && items.every(line => line.saved?.count === line.count && line.saved.price === line.price)
  return isAsSaved ? { ...sold, amountReceivable: saved.amountReceivable } : sold
}

/** Puts lines on the bill at a discount. What follows an emptied bill is paid anew. */
export const withItemsAtRate = (discountRate: number, form: GoodsForm, lines: BillLine[], terms: Terms) => {
  const items = restoreUnquotedPrices(form.items, lines)
  const totalAmount = sum(items.map(({ goodsMoney }) => goodsMoney))
  const sold = form.returnable && discountRate === form.memberDiscountRate
    ? savedOrNewWorth(form.returnable, items, totalAmount, form)
    : undefined
  const next = items.length ? form : { ...withoutMemberEntries(form), typedIncome: undefined }
  return allocatePayments({
    ...next,
    items,
    Total: sum(items.map(({ count }) => count)),
    totalAmount,
    discountRate,
    // A sum that was typed for goods without a price stays theirs.
    amountReceivable: items.length && !totalAmount && !form.totalAmount
      ? form.amountReceivable
      : discountedAmount(totalAmount, discountRate, form),
    ...sold && { ...sold, memberDiscountRate: sold.discountRate },
    typedPoint: totalAmount === form.totalAmount ? next.typedPoint : undefined,
  }, terms)
}

/** Takes lines as they were edited, priced anew, or without some that were struck out: the rest keeps its rate. */
export const withLines = (form: GoodsForm, items: BillLine[], terms: Terms) => withItemsAtRate(form.discountRate, form, items, terms)

/**
 * The same lines for another customer, or once it is known what his level gives. A rate that was typed stays, any other follows him;
 * goods that come back keep that of their document.
 */
export const withItemsForCustomer = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const memberDiscountRate = form.returnable ? form.memberDiscountRate : memberRate(terms)
  const isOwn = form.discountRate === form.memberDiscountRate
  return withItemsAtRate(isOwn ? memberDiscountRate : form.discountRate, { ...form, memberDiscountRate }, items, terms)
}

/** A discount was given for the goods that stood there: with further ones the rate begins anew at the customer's own. */
export const withMoreItems = (form: GoodsForm, items: BillLine[], terms: Terms) =>
  withItemsForCustomer({ ...form, discountRate: form.memberDiscountRate }, items, terms)

/** The lines as the goods picker hands them back: with more of any goods than before, or as they were edited there. */
export const withCart = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const before = countsByProduct(form.items)
  const isMore = [...countsByProduct(items)].some(([goods, count]) => count > (before.get(goods) ?? 0))
  return isMore ? withMoreItems(form, items, terms) : withLines(form, items, terms)
}

export const withReceivable = (form: GoodsForm, amountReceivable: number, terms: Terms) =>
  allocatePayments({
    ...form,
    amountReceivable,
    typedPoint: undefined,
    discountRate: form.totalAmount ? amountReceivable / form.totalAmount * 100 : form.discountRate,
  }, terms)

/** The points that a return takes back go with the goods, whatever rate is typed. */
export const withRate = (form: GoodsForm, discountRate: number, terms: Terms) =>
  allocatePayments({
    ...form,
    discountRate,
    amountReceivable: discountedAmount(form.totalAmount, discountRate, form),
    typedPoint: terms.isReturn ? form.Point : undefined,
  }, terms)

/** Extra fees as their pages hand them back. What the store no longer pays is taken off no more. */
export const withFees = (form: GoodsForm, fees: { otherIncome?: IncomeFees, otherExpend?: ExpendFees }, terms: Terms) =>
  allocatePayments(
    { ...form, ...fees, ExpendTakenOff: Math.min(form.saved?.ExpendTakenOff ?? 0, fees.otherExpend?.otherExpendAmount ?? 0) }, terms,
  )

/**
 * A sum that was typed for goods without a price is their price, once it is all there: by quantity, and the last line takes the odd cents.
 * Of reserved goods, those without one are a gift.
 */
export const spreadTypedSum = (form: GoodsForm, terms: Terms) => {
  const { items, Total, totalAmount, amountReceivable } = form
  if (totalAmount || !amountReceivable || !items.length || terms.deposit !== undefined) return form
  let left = amountReceivable
  const priced = items.map((line, index) => {
    const goodsMoney = index === items.length - 1 ? left : Math.min(left, twoDecimal(amountReceivable * line.count / Total))
    left = sum([left, -goodsMoney])
    return applyTypedChange(line, { goodsMoney })
  })
  return withItemsAtRate(100, form, priced, terms)
}
