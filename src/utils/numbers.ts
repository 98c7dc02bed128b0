import { cents, round, minSumWithoutCents } from '#model/rounding.ts'
import { asWritten } from '#src/utils/txt.ts'

/** Converts a value to a number. Of a text, only the number at its beginning counts. */
const parseLeadingNumber = (value: unknown) => typeof value === 'number' ? value : parseFloat(String(value))

/** Returns the value unchanged if it has no more than `maxDecimals` decimals, otherwise a text with exactly this many. */
export const toFixed = (value: number | string, maxDecimals: number): number | string => {
  const [whole = '', fraction = '', ...more] = String(value).split('.')
  const plain = more.length ? `${whole}.${fraction}` : value
  const isTiny = typeof value === 'number' && String(value).includes('e-')
  return fraction.length > maxDecimals || isTiny ? Number(plain).toFixed(maxDecimals) : plain
}

/** Rounds a number or a text. A text stays a text, with exactly `decimals` decimals. */
export function twoDecimal(value: string, decimals?: number): string
export function twoDecimal(value: number, decimals?: number): number
export function twoDecimal(value: string | number, decimals?: number): string | number
export function twoDecimal(value: string | number, decimals = 2) {
  const number = parseLeadingNumber(value)
  if (Number.isNaN(number)) return value
  const rounded = round(number, decimals)
  return typeof value === 'string' ? rounded.toFixed(decimals) : rounded
}

/** Formats money for display, with two decimals. Returns `otherwise` if `value` isn't a number. */
export function changeTwoDecimal(value: unknown): string
export function changeTwoDecimal<T>(value: unknown, otherwise: T): string | T
export function changeTwoDecimal(value: unknown, otherwise: unknown = '') {
  const number = parseLeadingNumber(value)
  return Number.isNaN(number) ? otherwise : groupDigits(toPlainMoney(number))
}

export const decimalCount = (value: number | string) => {
  const text = String(value)
  return text.includes('.') ? text.length - text.indexOf('.') - 1 : 0
}

/** Shows two decimals, or up to four if the quantity has more: products may be weighed to the gram. */
export const formatQuantity = (value: number) => {
  const exact = round(value, 4)
  return decimalCount(exact) > 2 ? groupDigits(exact) : changeTwoDecimal(exact)
}

/** True for digits with an optional fraction. A minus sign is allowed unless the value is zero. */
export const isNumber = (text: string | number) =>
  /^-?\d+(\.\d+)?$/.test(String(text)) && !(String(text).startsWith('-') && Number(text) === 0)

/** How a language shows large numbers. */
export interface LargeNumberFormat {
  unit: number
  /** The name of the unit, such as 万. */
  name: string
  /** Up to this number, large numbers are shown in full, with their digits in groups of three. */
  inFullTo?: number
  /** Set if everyday amounts are so large that people don't pay in cents, as in Vietnam. A point then separates thousands. */
  withoutCents?: true
}

let largeNumberFormat: LargeNumberFormat = { unit: 10_000, name: asWritten('万') }

export const setLargeNumberFormat = (format: LargeNumberFormat) => { largeNumberFormat = format }

/** Whether money has no cents in the current language. */
export const isMoneyWhole = () => Boolean(largeNumberFormat.withoutCents)

/**
 * Shows digits in groups of three if the language needs that for its everyday amounts. The separator is a non-breaking
 * space, since a point would look like a decimal point. Where people read a point as a separator of thousands, the decimals
 * follow a comma.
 */
export const groupDigits = (value: number | string) => {
  const text = String(value).replace(/^-?\d+/, whole => largeNumberFormat.inFullTo ? whole.replace(/\B(?=(\d{3})+$)/g, '\u00A0') : whole)
  return largeNumberFormat.withoutCents ? text.replace('.', ',') : text
}

/** Shows up to four decimals: products may be weighed to the gram. */
export const formatNumber = (value = 0) => groupDigits(toFixed(value, 4))

/** Money without separators between thousands, for input fields and print slips. */
export const toPlainMoney = (value: number) => {
  const rounded = cents(value)
  return isMoneyWhole() && Number.isInteger(rounded) ? String(rounded) : rounded.toFixed(2)
}

const toLargeUnit = (value: number) => changeTwoDecimal(value / largeNumberFormat.unit) + largeNumberFormat.name
const isShownInFull = (value: number) => Math.abs(value) <= (largeNumberFormat.inFullTo ?? 0)

/** Shows two decimals. Above 1,000,000 it uses the language's unit for large numbers, such as 150.00万. */
export const countToUnit = (value: unknown) => {
  const number = parseLeadingNumber(value)
  return Math.abs(number) > 1_000_000 && !isShownInFull(number) ? toLargeUnit(number) : changeTwoDecimal(number)
}

/** For products that may be weighed: shows up to four decimals if there are more than two, otherwise the same text as `countToUnit`. */
export const weightToUnit = (quantity: number) => decimalCount(quantity) > 2 ? formatNumber(quantity) : countToUnit(quantity)

/**
 * Where people don't pay in cents, as in Vietnam, rounds large amounts to whole ones: calculated amounts, such as costs and
 * profits, may have cents.
 */
export const roundLargeSum = (value: number, roundWhole = Math.round) =>
  isMoneyWhole() && Math.abs(value) >= minSumWithoutCents ? roundWhole(value) : value

/**
 * Rounds an amount that a form has calculated, so that the debt is the same as in lists. For example, nobody pays the half
 * đồng in 12.375 kg × 17,500 đ.
 */
export const roundBillAmount = (amount: number) => roundLargeSum(twoDecimal(amount))

/**
 * Shows money with two decimals, above 1,000,000 in the language's unit for large numbers, such as 150.00万. Where people
 * don't pay in cents, as in Vietnam, large amounts are rounded to whole ones first.
 */
export const formatNumToUnit = (money: unknown) => countToUnit(roundLargeSum(parseLeadingNumber(money)))

/** Shows a whole number. Above 10,000 it uses the language's unit for large numbers, such as 1.23万. */
export const formInt = (numberToShow: unknown) => {
  const whole = Math.trunc(parseLeadingNumber(numberToShow))
  if (Number.isNaN(whole)) return ''
  return (whole > 10_000 || whole < -10_000_000) && !isShownInFull(whole) ? toLargeUnit(whole) : groupDigits(whole)
}
