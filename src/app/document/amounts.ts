import { pointsAfterEdit } from '#model/member.ts'
import { calculateRefund, pointsThatPaid, finalPricePercent, calculateReturnedValue, type Returnable } from '#model/returns.ts'
import type { ExpendFees, IncomeFees } from '#src/app/document/sale/saleFees.ts'
import { isStoredParty, type Party } from '#src/app/parties/party.ts'
import { sum } from '#src/utils/compute.ts'
import { roundBillAmount, twoDecimal, roundLargeSum } from '#src/utils/numbers.ts'
import { txt } from '#src/utils/txt.ts'
import type { Amounts, BillLine, GoodsForm, TypedSum } from './forms.ts'
import { countsByProduct, restorePricesIfNoQuoteLeft, applyTypedChange } from './lines.ts'
import { hasMemberDiscount, memberPoints, memberLevelDiscountRate, pointsToMoney, earnedPointsFor, pointsToUse, type Terms } from './terms.ts'

/** The discounted amount with extra fees, less the deposit and what returns took off the debt. */
export const amountDue = ({ amountReceivable, otherIncome, ExpendTakenOff = 0, EarnestPay = 0, returned = 0 }: Amounts) =>
  Math.max(0, sum([amountReceivable, otherIncome?.otherIncomeAmount, -ExpendTakenOff, -EarnestPay, -returned]))

export const unpaidAmount = (form: Amounts) =>
  Math.max(0, sum([amountDue(form), -form.deductibleAmount, -form.memberDebit, -form.realIncome]))

/**
 * The line above the save buttons. `name` is the label of the discounted amount: with extra fees or a deposit, the line
 * shows another amount and label.
 */
export const labelledAmountDue = (form: Amounts, name: string, owed = unpaidAmount(form)) => {
  if (form.EarnestPay) return { name: txt('待付款'), amount: owed, owed: 0 }
  const hasFees = form.otherIncome?.otherIncomeAmount || form.ExpendTakenOff
  const nameWithFees = name === '折后应付' ? txt('应付') : txt('应收')
  return { name: hasFees ? nameWithFees : name, amount: amountDue({ ...form, returned: 0 }), owed }
}

/**
 * The line above the save buttons of a return. Money that isn't given back lowers the debt of a stored customer or supplier;
 * walk-in ones have no debt.
 */
export const labelledReturnDue = (form: Amounts, names: { due: string, paid?: string }, party?: Party) => {
  const lowers = party && isStoredParty(party) ? unpaidAmount(form) : 0
  return lowers && names.paid
    ? { name: names.paid, amount: sum([amountDue(form), -lowers]), lowers }
    : { name: names.due, amount: amountDue(form) }
}

/** What deposit, points, card and money have paid together. */
export const paidAmount = ({ EarnestPay, deductibleAmount, memberDebit, realIncome }: Amounts) =>
  sum([EarnestPay, deductibleAmount, memberDebit, realIncome])

/** The unpaid part of the discounted amount, without extra fees. */
export const unpaidGoodsAmount = (form: Amounts) => Math.max(0, sum([form.amountReceivable, -paidAmount(form)]))

type PaymentMethod = 'deductibleAmount' | 'memberDebit' | 'realIncome'

/** Each method pays what the earlier ones leave. Only deliveries of a reservation have a `deposit`: there, money comes first. */
const paymentMethodsInOrder = ({ deposit }: Terms): PaymentMethod[] => deposit === undefined
  ? ['deductibleAmount', 'memberDebit', 'realIncome']
  : ['realIncome', 'deductibleAmount', 'memberDebit']

/** The amount due, less what the earlier methods pay. */
const amountLeftFor = (method: PaymentMethod, form: Amounts, terms: Terms) => {
  const methods = paymentMethodsInOrder(terms)
  return Math.max(0, sum([amountDue(form), ...methods.slice(0, methods.indexOf(method)).map(before => -form[before])]))
}

/** An entered amount is lowered only while less is left to pay than when it was entered. */
const cappedTypedSum = ({ sum, of }: TypedSum, amountLeft: number) => amountLeft < of ? Math.min(sum, amountLeft) : sum

/**
 * How a saved document was paid, if it still has the same customer. That stays valid, even if the customer's level or the
 * store's member settings have changed since.
 */
const savedIfSameCustomer = ({ saved }: GoodsForm, { customer }: Terms) => saved?.CustomerID === customer?.CustomerID ? saved : undefined

const isPaidUp = (form: Amounts) =>
  paidAmount(form) > 0 && amountDue(form) === sum([form.deductibleAmount, form.memberDebit, form.realIncome])

/** Whether the card paid all that deposit and points had left, so that no money was needed. */
const wasPaidByCard = (saved: Amounts) => saved.memberDebit > 0 && !saved.realIncome && isPaidUp(saved)

/**
 * The most that the card can pay, and the most points: as many as the customer has, and as many as one sale may use. A saved
 * document may always use as much as it did before, even if less is left now.
 */
export const memberPaymentLimits = (form: GoodsForm, terms: Terms) => {
  const { memberDebit = 0, pointDebit = 0 } = savedIfSameCustomer(form, terms) ?? {}
  return {
    card: Math.max(memberDebit, terms.customer?.CardBalance ?? 0),
    points: Math.max(pointDebit, memberPoints(terms)),
    pointsAtOnce: Math.max(pointDebit, terms.memberSetting?.PointMax ?? 0),
  }
}

/** A saved document keeps its points until the user taps the switch for points, which sets `isMemberPointPrice`. */
const savedIfPointsUntouched = (form: GoodsForm, terms: Terms) =>
  form.isMemberPointPrice === undefined ? savedIfSameCustomer(form, terms) : undefined

const pointsPayment = (form: GoodsForm, amountLeft: number, terms: Terms) => {
  const savedPayment = savedIfPointsUntouched(form, terms)
  if (savedPayment) {
    const deductibleAmount = Math.min(savedPayment.deductibleAmount, amountLeft)
    return {
      deductibleAmount,
      pointDebit: pointsThatPaid({ PointPay: savedPayment.pointDebit, PointTransPrice: savedPayment.deductibleAmount }, deductibleAmount),
    }
  }
  const goodsAmount = Math.max(0, sum([amountLeft, -(form.otherIncome?.otherIncomeAmount ?? 0)]))
  const pointDebit = form.isMemberPointPrice ? pointsToUse(goodsAmount, terms) : 0
  return { pointDebit, deductibleAmount: pointsToMoney(pointDebit, terms) }
}

/**
 * The card pays the entered amount, otherwise as much as it holds. On a saved sale it keeps paying what it paid. It pays for
 * additions only if it had paid everything, so that the card never replaces money that was received.
 */
const cardPayment = (form: GoodsForm, amountLeft: number, terms: Terms) => {
  const { saved, typedCard } = form
  const savedAmount = savedIfSameCustomer(form, terms)?.memberDebit ?? 0
  if (typedCard && hasMemberDiscount(terms)) return { memberDebit: cappedTypedSum(typedCard, amountLeft) }
  const maxAmount = hasMemberDiscount(terms) ? memberPaymentLimits(form, terms).card : savedAmount
  const paysAll = !terms.defaultReceive && (!saved || wasPaidByCard(saved))
  const defaultAmount = paysAll ? maxAmount : savedAmount
  return { memberDebit: Math.min(typedCard?.sum ?? defaultAmount, maxAmount, amountLeft) }
}

/**
 * By default money pays all that is left, on deliveries nothing. An entered or saved amount stays. But if it was exactly
 * what was left to pay, it changes together with that.
 */
const moneyPayment = ({ saved, typedIncome }: GoodsForm, amountLeft: number, terms: Terms) => {
  const savedSum = saved && { sum: saved.realIncome, of: amountLeftFor('realIncome', saved, terms) }
  if (terms.defaultReceive) return { realIncome: Math.min(savedSum?.sum ?? 0, amountLeft) }
  const fixedSum = typedIncome ?? savedSum
  if (!fixedSum) return { realIncome: terms.deposit === undefined ? amountLeft : 0 }
  return { realIncome: fixedSum.sum && fixedSum.sum === fixedSum.of ? amountLeft : cappedTypedSum(fixedSum, amountLeft) }
}

const paymentRules = { deductibleAmount: pointsPayment, memberDebit: cardPayment, realIncome: moneyPayment }

/**
 * A sale earns points for its discounted amount, the delivery of a reservation only for the part that the card pays. If
 * points pay a part, no points are earned.
 */
const earnedPoints = (form: GoodsForm, terms: Terms) => {
  const earningAmount = (amounts: Amounts) => terms.deposit === undefined ? amounts.amountReceivable : amounts.memberDebit
  const savedPayment = savedIfPointsUntouched(form, terms)
  const usesPoints = terms.deposit === undefined ? form.isMemberPointPrice : form.pointDebit > 0
  return (savedPayment && pointsAfterEdit(savedPayment.Point, earningAmount(savedPayment), earningAmount(form)))
    ?? (usesPoints ? 0 : earnedPointsFor(earningAmount(form), terms))
}

/**
 * Splits the `worth` of returned products into what is given back in money, by card and as points. A return without its sale
 * or purchase gives back everything: as much by card and points as the saved return did, the rest in money.
 */
const splitRefundByMethod = ({ returnable }: GoodsForm, worth: number, savedPayment?: Amounts) => calculateRefund(returnable ?? {
  TotalPriceFinal: worth,
  Fees: 0,
  Pay: worth,
  CardPay: savedPayment?.memberDebit ?? 0,
  PointPay: savedPayment?.pointDebit ?? 0,
  PointTransPrice: savedPayment?.deductibleAmount ?? 0,
  Point: 0,
}, worth)

/** How much less money a return gives back than is due; 0 for an edited return that gives back at least as much as before. */
export const missingRefund = (form: GoodsForm, terms: Terms) => {
  const savedPayment = savedIfSameCustomer(form, terms)
  return savedPayment && form.realIncome >= savedPayment.realIncome
    ? 0
    : Math.max(0, sum([splitRefundByMethod(form, form.amountReceivable, savedPayment).Pay, -form.realIncome]))
}

/**
 * Calculates what a return gives back. It also takes back the points that its products earned, but no more than the customer
 * has. A saved return keeps its values while its products are worth the same.
 */
const allocateRefund = (form: GoodsForm, terms: Terms): GoodsForm => {
  const { saved, typedIncome, typedPoint, returnable, amountReceivable: worth } = form
  const savedPayment = savedIfSameCustomer(form, terms)
  const refund = splitRefundByMethod(form, worth, savedPayment)
  const points = Math.min(
    returnable ? refund.Point : earnedPointsFor(worth, terms),
    terms.customer?.MemberPoints === undefined ? Infinity : memberPoints(terms),
  )
  const next = savedPayment?.amountReceivable === worth
    ? {
        ...form,
        memberDebit: savedPayment.memberDebit,
        pointDebit: savedPayment.pointDebit,
        deductibleAmount: savedPayment.deductibleAmount,
        Point: typedPoint ?? savedPayment.Point,
      }
    : {
        ...form,
        memberDebit: refund.CardPay,
        pointDebit: refund.PointPay,
        deductibleAmount: refund.PointTransPrice,
        Point: typedPoint ?? points,
      }
  const isTyped = typedIncome || saved && saved.realIncome !== splitRefundByMethod(form, saved.amountReceivable, savedPayment).Pay
  return { ...next, ...isTyped ? moneyPayment(form, amountLeftFor('realIncome', next, terms), terms) : { realIncome: refund.Pay } }
}

/** Splits the amount due between points, card and money, according to what was entered. Each pays what the earlier ones leave. */
export const allocatePayments = (form: GoodsForm, terms: Terms): GoodsForm => {
  if (terms.isReturn) return allocateRefund(form, terms)
  const { saved, typedIncome } = form
  let next = terms.deposit === undefined
    ? form
    : { ...form, EarnestPay: Math.min(terms.deposit, amountDue({ ...form, EarnestPay: 0, returned: 0 })) }
  for (const method of paymentMethodsInOrder(terms)) next = {
    ...next, ...paymentRules[method](next, amountLeftFor(method, next, terms), terms),
  }
  // If a saved document was fully paid, money also pays what was added to it.
  if (saved && isPaidUp(saved) && !typedIncome && !terms.defaultReceive) next.realIncome = sum([next.realIncome, unpaidAmount(next)])
  return { ...next, Point: earnedPoints(next, terms) }
}

/**
 * Sets the money that was entered. An amount that the field would show anyway doesn't count as entered, unless it is all
 * that is left to pay: then the payment is in full, and changes with the amount due.
 */
export const withTypedMoney = (form: GoodsForm, income: number, terms: Terms) => {
  const of = amountLeftFor('realIncome', form, terms)
  const usual = allocatePayments({ ...form, typedIncome: undefined }, terms)
  const isTyped = income !== usual.realIncome || income > 0 && income === of
  return isTyped ? allocatePayments({ ...form, typedIncome: { sum: income, of } }, terms) : usual
}

/**
 * Sets the amount entered for the card. An amount above its balance stays, but saving refuses it. On deliveries it is
 * lowered to the balance.
 */
export const withTypedCardPayment = (form: GoodsForm, amount: number, terms: Terms) => {
  const { card } = memberPaymentLimits(form, terms)
  const sum = terms.deposit === undefined ? amount : Math.min(amount, card)
  // Money that was only added to keep a saved document fully paid doesn't count here: the card may pay that part.
  const of = amountLeftFor('memberDebit', { ...form, ...moneyPayment(form, amountDue(form), terms) }, terms)
  return allocatePayments({ ...form, typedCard: { sum, of, card } }, terms)
}

export const withPointsSwitch = (form: GoodsForm, isMemberPointPrice: boolean, terms: Terms) =>
  allocatePayments({ ...form, isMemberPointPrice }, terms)

/** Sets the entered number of points that a return takes back. */
export const withPointsToTakeBack = (form: GoodsForm, typedPoint: number, terms: Terms) => allocatePayments({ ...form, typedPoint }, terms)

/** Removes what was entered for card and points: it doesn't apply to another customer. */
export const withoutMemberEntries = (form: GoodsForm): GoodsForm =>
  ({ ...form, typedCard: undefined, typedPoint: undefined, isMemberPointPrice: undefined })

/**
 * For balances that were just read again: what card and points can no longer pay is paid in another way. An entered amount
 * that was above the card's balance from the start stays, so that saving refuses it.
 */
export const withPaymentsWithinBalance = (form: GoodsForm, terms: Terms) => {
  const { card, points } = memberPaymentLimits(form, terms)
  const isAboveCardBalance = form.memberDebit > card && !(form.typedCard && form.typedCard.card <= card)
  return isAboveCardBalance || form.pointDebit > points
    ? allocatePayments({ ...form, ...isAboveCardBalance && { typedCard: undefined } }, terms)
    : form
}

/** Lines with the field names and the rounding of saved documents, for the checks in `model/returns.ts`. */
export const toReturnedGoods = (items: readonly BillLine[]) =>
  items.map(({ ProductID, Spec, price, count }) => ({ ProductID, Spec, Price: twoDecimal(price, 4), Amount: count }))

/**
 * The discount rate in percent that turns `total` into `final`. Amounts are rounded: 95 % of 3.50 is 3.33, but 3.33 / 3.50
 * is 95.14 %. So the rate with the fewest decimals that gives `final` is returned.
 */
export const discountRateBetween = (total: number, final: number) => {
  if (!total) return 100
  const exact = final / total * 100
  return [0, 1, 2].map(decimals => Number(exact.toFixed(decimals))).find(rate => roundBillAmount(total * rate / 100) === final) ?? exact
}

/** Returned products are worth what they brought in their sale or purchase, or less if their price was lowered on the return. */
export const returnedGoodsWorth = (returnable: Returnable, items: readonly BillLine[]) => {
  const goods = toReturnedGoods(items)
  const totalAmount = sum(items.map(({ goodsMoney }) => goodsMoney))
  const isPriced = goods.every(({ ProductID, Price }) =>
    returnable.Lines.some(line => line.ProductID === ProductID && line.Price === Price))
  const soldValue = calculateReturnedValue(returnable, goods)
  const worth = soldValue === returnable.TotalPriceFinal ? soldValue : roundLargeSum(soldValue, Math.floor)
  const amountReceivable = isPriced ? worth : Math.min(worth, roundBillAmount(totalAmount * finalPricePercent(returnable) / 100))
  return { amountReceivable, discountRate: discountRateBetween(totalAmount, amountReceivable) }
}

/**
 * The total after the discount. A saved amount stays while total and rate are the same: rounding depends on the app's
 * language, so calculating it again could change it.
 */
const savedOrNewDiscountedAmount = (totalAmount: number, discountRate: number, { saved }: GoodsForm) =>
  saved?.totalAmount === totalAmount && saved.discountRate === discountRate
    ? saved.amountReceivable
    : roundBillAmount(totalAmount * discountRate / 100)

/** What returned products brought when they were sold. A saved return keeps its amount while no line has changed. */
const savedOrNewReturnWorth = (returnable: Returnable, items: readonly BillLine[], totalAmount: number, { saved }: GoodsForm) => {
  const worth = returnedGoodsWorth(returnable, items)
  const isAsSaved = saved?.totalAmount === totalAmount && saved.discountRate === worth.discountRate
    && items.every(line => line.saved?.count === line.count && line.saved.price === line.price)
  return isAsSaved ? { ...worth, amountReceivable: saved.amountReceivable } : worth
}

/**
 * Puts lines on the form at this discount rate. An emptied form also forgets the entered payments, since the next products
 * begin a new document.
 */
export const withItemsAtRate = (discountRate: number, form: GoodsForm, lines: BillLine[], terms: Terms) => {
  const items = restorePricesIfNoQuoteLeft(form.items, lines)
  const totalAmount = sum(items.map(({ goodsMoney }) => goodsMoney))
  const worth = form.returnable && discountRate === form.memberDiscountRate
    ? savedOrNewReturnWorth(form.returnable, items, totalAmount, form)
    : undefined
  const next = items.length ? form : { ...withoutMemberEntries(form), typedIncome: undefined }
  return allocatePayments({
    ...next,
    items,
    Total: sum(items.map(({ count }) => count)),
    totalAmount,
    discountRate,
    // A total that was entered for products without prices stays.
    amountReceivable: items.length && !totalAmount && !form.totalAmount
      ? form.amountReceivable
      : savedOrNewDiscountedAmount(totalAmount, discountRate, form),
    ...worth && { ...worth, memberDiscountRate: worth.discountRate },
    typedPoint: totalAmount === form.totalAmount ? next.typedPoint : undefined,
  }, terms)
}

/** Replaces the lines after some were edited, repriced or removed; the discount rate stays. */
export const withLines = (form: GoodsForm, items: BillLine[], terms: Terms) => withItemsAtRate(form.discountRate, form, items, terms)

/**
 * Replaces the lines for another customer, or once the discount of the customer's level is known. A manual rate stays;
 * otherwise the customer's own rate applies. Returns keep the rate of their sale or purchase.
 */
export const withItemsAtTypedOrCustomerRate = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const memberDiscountRate = form.returnable ? form.memberDiscountRate : memberLevelDiscountRate(terms)
  const isOwn = form.discountRate === form.memberDiscountRate
  return withItemsAtRate(isOwn ? memberDiscountRate : form.discountRate, { ...form, memberDiscountRate }, items, terms)
}

/** Replaces the lines after products were added: a manual rate was only meant for the earlier ones, so the customer's own rate returns. */
export const withItemsAtCustomerRate = (form: GoodsForm, items: BillLine[], terms: Terms) =>
  withItemsAtTypedOrCustomerRate({ ...form, discountRate: form.memberDiscountRate }, items, terms)

/**
 * Takes over the cart from the product picker. A higher quantity of any product removes a manual rate, which was meant only
 * for the earlier products; other changes keep it.
 */
export const withCart = (form: GoodsForm, items: BillLine[], terms: Terms) => {
  const before = countsByProduct(form.items)
  const hasMore = [...countsByProduct(items)].some(([goods, count]) => count > (before.get(goods) ?? 0))
  return hasMore ? withItemsAtCustomerRate(form, items, terms) : withLines(form, items, terms)
}

export const withReceivable = (form: GoodsForm, amountReceivable: number, terms: Terms) =>
  allocatePayments({
    ...form,
    amountReceivable,
    typedPoint: undefined,
    discountRate: form.totalAmount ? amountReceivable / form.totalAmount * 100 : form.discountRate,
  }, terms)

/** Sets a manual discount rate. On a return it doesn't change the points to take back, which depend on the products. */
export const withRate = (form: GoodsForm, discountRate: number, terms: Terms) =>
  allocatePayments({
    ...form,
    discountRate,
    amountReceivable: savedOrNewDiscountedAmount(form.totalAmount, discountRate, form),
    typedPoint: terms.isReturn ? form.Point : undefined,
  }, terms)

/**
 * Takes over the extra fees from their pages. On old sales the store's own costs lower the amount due (`ExpendTakenOff`),
 * but never by more than these costs are now.
 */
export const withFees = (form: GoodsForm, fees: { otherIncome?: IncomeFees, otherExpend?: ExpendFees }, terms: Terms) =>
  allocatePayments(
    { ...form, ...fees, ExpendTakenOff: Math.min(form.saved?.ExpendTakenOff ?? 0, fees.otherExpend?.otherExpendAmount ?? 0) }, terms,
  )

/**
 * A total entered for products without prices becomes their price, shared by quantity; the last line takes the odd cents. On
 * deliveries a price of 0 means a gift, and stays.
 */
export const spreadTotalOverUnpricedLines = (form: GoodsForm, terms: Terms) => {
  const { items, Total, totalAmount, amountReceivable } = form
  if (totalAmount || !amountReceivable || !items.length || terms.deposit !== undefined) return form
  let remaining = amountReceivable
  const priced = items.map((line, index) => {
    const goodsMoney = index === items.length - 1 ? remaining : Math.min(remaining, twoDecimal(amountReceivable * line.count / Total))
    remaining = sum([remaining, -goodsMoney])
    return applyTypedChange(line, { goodsMoney })
  })
  return withItemsAtRate(100, form, priced, terms)
}
