import { pointsEarned, type MemberSetting } from '#model/member.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { multiplication } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'

/** What decides how a document is paid. Without a customer there are no discount, card and points. */
export interface Terms {
  customer?: ChosenCustomer
  memberSetting?: MemberSetting
  /** True = no money is received now, so the document stays unpaid. A saved document keeps what was received before. */
  defaultReceive: boolean
  isReturn: boolean
  /** Points can pay amounts with cents, not only whole ones. */
  exactPoints?: boolean
  /** The document is a reservation, which is paid only when it is delivered. */
  isReserved?: boolean
  /** Only for deliveries of a reservation: the deposit that is left. It pays first. */
  deposit?: number
}

export const reservationTerms: Terms = { isReturn: false, defaultReceive: true, isReserved: true }

const levels = { 1: 'DiscountLevel1', 2: 'DiscountLevel2', 3: 'DiscountLevel3' } as const

/** Undefined if the customer isn't a member. */
const memberSettingFor = ({ customer, memberSetting }: Terms) => customer?.MemberLevel ? memberSetting : undefined

export const hasMemberDiscount = (terms: Terms) => memberSettingFor(terms)?.ISDiscount === true
export const hasPoints = (terms: Terms) => memberSettingFor(terms)?.ISPoint === true

/** Stores enter a discount in several ways: 9.5, 95 and 0.95 all mean that the customer pays 95 % of the price; 0 means the full price. */
const discountToPercent = (typed: number) => {
  if (typed <= 0) return 100
  return typed > 10 ? Math.min(typed, 100) : multiplication(typed, typed < 1 ? 100 : 10)
}

/** In percent; 100 = no discount. */
export const memberLevelDiscountRate = (terms: Terms) => {
  const [level, setting] = [terms.customer?.MemberLevel, memberSettingFor(terms)]
  return level && setting?.ISDiscount ? twoDecimal(discountToPercent(setting[levels[level]])) : 100
}

export const memberPoints = ({ customer }: Terms) => Math.max(0, customer?.MemberPoints ?? 0)

export const earnedPointsFor = (amount: number, terms: Terms) => {
  const setting = memberSettingFor(terms)
  return setting?.ISPoint ? pointsEarned(amount, setting) : 0
}

/** As many points as pay the amount, but no more than the customer has, or than one sale may use. */
export const pointsToUse = (amount: number, terms: Terms) => {
  const setting = memberSettingFor(terms)
  if (!setting?.ISPoint || !setting.PointPay) return 0
  const { PointPay, PointMax } = setting
  const neededPoints = terms.exactPoints ? Math.trunc(multiplication(amount, PointPay)) : Math.trunc(amount) * PointPay
  const maxPoints = Math.min(memberPoints(terms), PointMax)
  return neededPoints <= maxPoints ? neededPoints : Math.trunc(maxPoints / PointPay) * PointPay
}

export const pointsToMoney = (points: number, terms: Terms) => {
  const PointPay = memberSettingFor(terms)?.PointPay
  if (!PointPay) return 0
  return terms.exactPoints ? twoDecimal(points / PointPay) : Math.trunc(points / PointPay)
}

export const mayUsePoints = (terms: Terms) => pointsToMoney(memberPoints(terms), terms) > 0
