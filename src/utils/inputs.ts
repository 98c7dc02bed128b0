import { withoutCountryCode, isMobile } from '#model/mobileNumber.ts'
import { txt } from '#src/utils/txt.ts'

/** Digits parted in threes by one mark, the last ones perhaps still to come; behind whole ones, another mark begins the fraction. */
const groupedDigits = /^-?\d{1,3}([ ,.])(?:\d{3}\1)*(?:\d{0,3}|\d{3}(?!\1)[,.]\d*)$/

/**
 * A figure as people and other programs write it, in plain digits with a point.
 * `parting` holds the marks that part thousands also where they stand alone.
 */
const toPlainNumber = (typed: string, parting: string) => {
  // A figure that was copied from a Uyghur text brings along an invisible sign for its direction.
  const text = typed.normalize('NFKC').replace('。', '.').replace(/[−–]/, '-').replace(/[¥元₫đ\p{Cf}]/gu, '').trim()
  const [, whole, mark, behind] = /^(-?\d*)([,.])(\d*)$/.exec(text) ?? []
  if (mark) return whole + (parting.includes(mark) && /^-?[1-9]\d*[,.]\d{3}$/.test(text) ? '' : '.') + behind
  const [, between] = groupedDigits.exec(text) ?? []
  return between ? text.replaceAll(between, '').replace(',', '.') : text
}

export interface NumberRefusal {
  refusal: string
  /** It stays while somebody types: more digits may make thousands of it, as 1.234.000 of 1.234, and 0,05 without its mark would be 5. */
  mayBecomeValid: boolean
}

/** What a field for figures reads in it, in plain digits, or why it can't: nothing is left out, so that no figure becomes another one. */
export const parseTypedNumber = (typed: string, decimals: number, { signed = false, parting = '' } = {}): { text: string } | NumberRefusal => {
  const text = toPlainNumber(typed, parting)
  const [, minus, fraction] = /^(-?)\d*(\.\d*)?$/.exec(text) ?? []
  if (minus === undefined || minus && !signed) return { refusal: txt('请输入正确的数字'), mayBecomeValid: false }
  if (fraction === undefined || decimals && fraction.length <= decimals + 1) return { text }
  return { refusal: decimals ? txt('最多{}位小数') : txt('请输入整数'), mayBecomeValid: !decimals || /^-?[1-9]\d{0,2}\.\d{0,3}$/.test(text) }
}

/** Only digits, also those of a Chinese keyboard that are as wide as its words. */
export const limitInt = (text: string) => text.normalize('NFKC').replace(/\D/g, '')

/** A mobile number as it is dialled at home: without blanks, and without the country's 86 or 84, which phones fill in on their own. */
export const toLocalMobile = (text: string) => withoutCountryCode(limitInt(text))

/**
 * The same, taken out of the words around it. A letter or a star amid the digits stays for the page to refuse: without it, the number
 * would be another one. So do words with more digits than a mobile number has: some are those of a shop or a floor.
 */
export const extractMobile = (text: string) => {
  const number = toLocalMobile(text)
  // What stands before a Vietnamese one makes it as long as a Chinese one, which begins with 13 to 19.
  const isTooLong = number.length > 10 && !/^1[3-9]\d{9}$/.test(number)
  return /\d\D*[\p{L}*]\D*\d/u.test(text) || isTooLong && /\p{L}/u.test(text) ? text : number
}

/** A text without white space and the invisible marks that come along when it is copied. */
export const withoutBlanks = (text: string) => text.replace(/[\s\p{Cf}]/gu, '')

/** For document numbers and codes: Latin letters, digits and "_". */
export const limitBH = (text: string) => text.replace(/\W/g, '')

export const checkPhoneNumber = (text: string) => /^\d{6,18}$/.test(text)

/** Whether a mobile number can be saved: one that was `stored` before stays, be it foreign or short. */
export const mayKeepMobile = (typed: string, stored?: string) => isMobile(typed) || typed !== '' && typed === stored

const singleSymbol = /^[\u2100-\u27ff\u2b05-\u2b07\u2934\u2935\u3297-\u3299\u00a9\u00ae\u303d\u3030\u2b55\u2b1c\u2b1b\u2b50]$/

/** True when a text holds an emoji, a keycap, or is nothing but one symbol. */
export const isEmojiCharacter = (text: string) =>
  /[\u{1d000}-\u{1f77f}]/u.test(text) || /[^\ud800-\udbff]\u20e3/.test(text) || singleSymbol.test(text)

/**
 * What stands in a field, as `take` reads it: the field shows the same then. Nothing while a keyboard composes what it would have to show
 * otherwise, since a word that is written anew beneath the keyboard doubles.
 */
export const readFieldText = (event: Event, take: (typed: string) => string) => {
  const { target } = event
  if (!(target instanceof HTMLInputElement)) return undefined
  const text = take(target.value)
  if (text === target.value) return text
  if (event instanceof InputEvent && event.isComposing) return undefined
  target.value = text
  return text
}

/** Milliseconds after the last key of a search. */
export const typingPause = 350

let searchTimer: ReturnType<typeof setTimeout> | undefined

/** Runs a search once its typing pauses. The whole app shares one timer: the last call wins. */
export const inputTimer = (search: () => void) => {
  clearTimeout(searchTimer)
  searchTimer = setTimeout(search, typingPause)
}
