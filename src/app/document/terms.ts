import { pointsEarned, type MemberSetting } from '#model/member.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { multiplication } from '#src/utils/compute.ts'
import { twoDecimal } from '#src/utils/numbers.ts'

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
  /** The goods are only reserved: they are paid for when they are delivered. */
  isReserved?: boolean
  /** The goods were reserved, and this much of the deposit is theirs: it pays first. */
  deposit?: number
}

export const reservationTerms: Terms = { isReturn: false, defaultReceive: true, isReserved: true }

const levels = { 1: 'DiscountLevel1', 2: 'DiscountLevel2', 3: 'DiscountLevel3' } as const

/** What the store gives its members, if the customer is one. */
const memberSettingFor = ({ customer, memberSetting }: Terms) => customer?.MemberLevel ? memberSetting : undefined

export const hasMemberDiscount = (terms: Terms) => memberSettingFor(terms)?.ISDiscount === true
export const hasPoints = (terms: Terms) => memberSettingFor(terms)?.ISPoint === true

/** What the store typed beside 折 in percent: 9.5, 95 and 0.95 all mean 95 %, and 0 is no discount. */
const normalizeDiscountPercent = (typed: number) => {
  if (typed <= 0) return 100
  return typed > 10 ? Math.min(typed, 100) : multiplication(typed, typed < 1 ? 100 : 10)
}

/** The rate of the customer's level, in percent. */
export const memberRate = (terms: Terms) => {
  const [level, setting] = [terms.customer?.MemberLevel, memberSettingFor(terms)]
  return level && setting?.ISDiscount ? twoDecimal(normalizeDiscountPercent(setting[levels[level]])) : 100
}

export const memberPoints = ({ customer }: Terms) => Math.max(0, customer?.MemberPoints ?? 0)

/** Points for an amount. */
export const earnedPointsFor = (amount: number, terms: Terms) => {
  const setting = memberSettingFor(terms)
  return setting?.ISPoint ? pointsEarned(amount, setting) : 0
}

/** As many points as pay for an amount, within what the customer has and one sale may use. */
export const pointsToUse = (amount: number, terms: Terms) => {
  const setting = memberSettingFor(terms)
  if (!setting?.ISPoint || !setting.PointPay) return 0
  const { PointPay, PointMax } = setting
  const wished = terms.exactPoints ? Math.trunc(multiplication(amount, PointPay)) : Math.trunc(amount) * PointPay
  const most = Math.min(memberPoints(terms), PointMax)
  return wished <= most ? wished : Math.trunc(most / PointPay) * PointPay
}

export const pointsToMoney = (points: number, terms: Terms) => {
  const PointPay = memberSettingFor(terms)?.PointPay
  if (!PointPay) return 0
  return terms.exactPoints ? twoDecimal(points / PointPay) : Math.trunc(points / PointPay)
}

export const mayUsePoints = (terms: Terms) => pointsToMoney(memberPoints(terms), terms) > 0
