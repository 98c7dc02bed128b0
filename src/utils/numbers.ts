import { cents, round, minSumWithoutCents } from '#model/rounding.ts'
import { asWritten } from '#src/utils/txt.ts'

/** A number as it is, or the number at the start of a text. */
const leadingNumber = (value: unknown) => typeof value === 'number' ? value : parseFloat(String(value))

/** The value itself while it has at most so many decimals, else a text with exactly so many. */
export const toFixed = (value: number | string, decimals: number) => {
  const [whole = '', fraction = '', ...more] = String(value).split('.')
  const plain = more.length ? `${whole}.${fraction}` : value
  const isTiny = typeof value === 'number' && String(value).includes('e-')
  return fraction.length > decimals || isTiny ? Number(plain).toFixed(decimals) : plain
}

/** Rounds and keeps the kind: a text stays a text and gets exactly so many decimals, a number stays a number. */
export function twoDecimal(value: string, decimals?: number): string
export function twoDecimal(value: number, decimals?: number): number
export function twoDecimal(value: string | number, decimals?: number): string | number
export function twoDecimal(value: string | number, decimals = 2) {
  const number = leadingNumber(value)
  if (Number.isNaN(number)) return value
  const rounded = round(number, decimals)
  return typeof value === 'string' ? rounded.toFixed(decimals) : rounded
}

/** Rounds money to a text that people read, with two decimals; `otherwise` is the answer for what holds no number. */
export function changeTwoDecimal(value: unknown): string
export function changeTwoDecimal<T>(value: unknown, otherwise: T): string | T
export function changeTwoDecimal(value: unknown, otherwise: unknown = '') {
  const number = leadingNumber(value)
  return Number.isNaN(number) ? otherwise : groupDigits(toPlainMoney(number))
}

export const decimalCount = (value: number | string) => {
  const text = String(value)
  return text.includes('.') ? text.length - text.indexOf('.') - 1 : 0
}

/** A quantity with two decimals, or with all that it has: goods are weighed to the gram. */
export const formatQuantity = (value: number) => {
  const exact = round(value, 4)
  return decimalCount(exact) > 2 ? groupDigits(exact) : changeTwoDecimal(exact)
}

/** True for digits with an optional fraction, also behind a minus sign unless the value is zero. */
export const isNumber = (text: string | number) =>
  /^-?\d+(\.\d+)?$/.test(String(text)) && !(String(text).startsWith('-') && Number(text) === 0)

/** How a language tells large figures. */
export interface LargeNumberFormat {
  unit: number
  /** The unit's name. */
  name: string
  /** Up to here large figures stand in full, their digits in threes. */
  inFullTo?: number
  /** Where large figures are everyday ones, nobody pays in cents, and a point parts thousands. */
  withoutCents?: true
}

let largeNumberFormat: LargeNumberFormat = { unit: 10_000, name: asWritten('万') }

export const setLargeNumberFormat = (figures: LargeNumberFormat) => { largeNumberFormat = figures }

/** Whether money has no cents in the current language. */
export const isMoneyWhole = () => Boolean(largeNumberFormat.withoutCents)

/**
 * A figure with its digits in threes, where everyday ones are long. The blank between them breaks no line; a dot would be that of a
 * fraction. Where a point parts thousands, a comma begins the fraction: who types 60.375 as he reads it means sixty thousand.
 */
export const groupDigits = (figure: number | string) => {
  const text = String(figure).replace(/^-?\d+/, whole => largeNumberFormat.inFullTo ? whole.replace(/\B(?=(\d{3})+$)/g, '\u00A0') : whole)
  return largeNumberFormat.withoutCents ? text.replace('.', ',') : text
}

/** A figure as it is: goods are weighed to the gram. */
export const formatNumber = (value = 0) => groupDigits(toFixed(value, 4))

/** Money as it is typed and printed. */
export const toPlainMoney = (value: number) => {
  const rounded = cents(value)
  return isMoneyWhole() && Number.isInteger(rounded) ? String(rounded) : rounded.toFixed(2)
}

const toLargeUnit = (value: number) => changeTwoDecimal(value / largeNumberFormat.unit) + largeNumberFormat.name
const isShownInFull = (value: number) => Math.abs(value) <= (largeNumberFormat.inFullTo ?? 0)

/** A quantity with two decimals, beyond 1,000,000 as the language tells large figures. */
export const countToUnit = (value: unknown) => {
  const number = leadingNumber(value)
  return Math.abs(number) > 1_000_000 && !isShownInFull(number) ? toLargeUnit(number) : changeTwoDecimal(number)
}

/** The same of goods that may be weighed: they keep their grams. */
export const weightToUnit = (value: number) => decimalCount(value) > 2 ? formatNumber(value) : countToUnit(value)

/** Where nobody pays in cents, larger sums have none: they come from what was reckoned, such as costs and profits. */
export const roundLargeSum = (value: number, whole = Math.round) =>
  isMoneyWhole() && Math.abs(value) >= minSumWithoutCents ? whole(value) : value

/** An amount that a bill works out, so that a debt is what the lists say: nobody pays the half đồng that 12,375 kg at 17.500 come to. */
export const roundBillAmount = (amount: number) => roundLargeSum(twoDecimal(amount))

/** Money, told in the same way. */
export const formatNumToUnit = (value: unknown) => countToUnit(roundLargeSum(leadingNumber(value)))

/** A count: whole, beyond 10,000 as the language tells large figures. */
export const formInt = (value: unknown) => {
  const whole = Math.trunc(leadingNumber(value))
  if (Number.isNaN(whole)) return ''
  return (whole > 10_000 || whole < -10_000_000) && !isShownInFull(whole) ? toLargeUnit(whole) : groupDigits(whole)
}
