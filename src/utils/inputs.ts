import { withoutCountryCode, isMobile } from '#model/mobileNumber.ts'
import { txt } from '#src/utils/txt.ts'

/**
 * Digits in groups of three with one separator. The last group may be incomplete, since the user may still be typing.
 * After a complete one, another separator may begin the decimals.
 */
const groupedDigits = /^-?\d{1,3}([ ,.])(?:\d{3}\1)*(?:\d{0,3}|\d{3}(?!\1)[,.]\d*)$/

/**
 * Converts a number as people and other programs write it to digits with a decimal point. `thousandsSeparators` has the
 * characters that separate thousands even if the number has only one of them, as 35.000 has.
 */
const toPlainNumber = (typed: string, thousandsSeparators: string) => {
  // A number that is copied from Uyghur text contains an invisible character for its direction.
  const text = typed.normalize('NFKC').replace('。', '.').replace(/[−–]/, '-').replace(/[¥元₫đ\p{Cf}]/gu, '').trim()
  const [, whole, separator, fraction] = /^(-?\d*)([,.])(\d*)$/.exec(text) ?? []
  if (separator) return whole + (thousandsSeparators.includes(separator) && /^-?[1-9]\d*[,.]\d{3}$/.test(text) ? '' : '.') + fraction
  const [, separatorOfThousands] = groupedDigits.exec(text) ?? []
  return separatorOfThousands ? text.replaceAll(separatorOfThousands, '').replace(',', '.') : text
}

export interface NumberRefusal {
  refusal: string
  /**
   * True if the text may stay while the user is typing: 1.234 may become 1.234.000. And 0,05 in a field for whole numbers
   * isn't changed to 5.
   */
  mayBecomeValid: boolean
}

/** Reads a typed number, or returns why it isn't valid. No character is left out to make it valid, since this could give another number. */
export const parseTypedNumber = (typed: string, decimals: number, { signed = false, parting: thousandsSeparators = '' } = {}): { text: string } | NumberRefusal => {
  const text = toPlainNumber(typed, thousandsSeparators)
  const [, minus, fraction] = /^(-?)\d*(\.\d*)?$/.exec(text) ?? []
  if (minus === undefined || minus && !signed) return { refusal: txt('请输入正确的数字'), mayBecomeValid: false }
  if (fraction === undefined || decimals && fraction.length <= decimals + 1) return { text }
  return { refusal: decimals ? txt('最多{}位小数') : txt('请输入整数'), mayBecomeValid: !decimals || /^-?[1-9]\d{0,2}\.\d{0,3}$/.test(text) }
}

/** Keeps only digits. The wide digits of Chinese keyboards become normal ones. */
export const limitInt = (text: string) => text.normalize('NFKC').replace(/\D/g, '')

/** Removes spaces and the country code 86 or 84 from a mobile number: phones fill them in automatically. */
export const toLocalMobile = (text: string) => withoutCountryCode(limitInt(text))

/**
 * Finds the mobile number in a text with other words, such as a name. Returns the text itself, which the page then refuses,
 * if the number isn't certain: letters or stars are between its digits, or the text has further digits, such as those of a
 * floor.
 */
export const extractMobile = (text: string) => {
  const number = toLocalMobile(text)
  // With a further digit before it, a Vietnamese number is as long as a Chinese one. But only Chinese ones begin with 13 to 19.
  const isTooLong = number.length > 10 && !/^1[3-9]\d{9}$/.test(number)
  return /\d\D*[\p{L}*]\D*\d/u.test(text) || isTooLong && /\p{L}/u.test(text) ? text : number
}

/** Removes white space and invisible characters, which are often copied along with a text. */
export const withoutBlanks = (text: string) => text.replace(/[\s\p{Cf}]/gu, '')

/** Keeps only Latin letters, digits and "_", for document numbers and codes. */
export const limitBH = (code: string) => code.replace(/\W/g, '')

export const checkPhoneNumber = (text: string) => /^\d{6,18}$/.test(text)

/** Whether a mobile number can be saved. A number that is already `stored` may stay, even if it is foreign or too short. */
export const mayKeepMobile = (typed: string, stored?: string) => isMobile(typed) || typed !== '' && typed === stored

const singleSymbol = /^[\u2100-\u27ff\u2b05-\u2b07\u2934\u2935\u3297-\u3299\u00a9\u00ae\u303d\u3030\u2b55\u2b1c\u2b1b\u2b50]$/

/** True if a text contains an emoji or a keycap, or is a single symbol. */
export const isEmojiCharacter = (textToSearch: string) =>
  /[\u{1d000}-\u{1f77f}]/u.test(textToSearch) || /[^\ud800-\udbff]\u20e3/.test(textToSearch) || singleSymbol.test(textToSearch)

/**
 * Converts the text in an input field with `convert`, and shows the result in the field. Returns undefined if the text would
 * change while a keyboard is still composing a word: the word would then appear twice.
 */
export const readFieldText = (event: Event, convert: (typed: string) => string) => {
  const { target } = event
  if (!(target instanceof HTMLInputElement)) return undefined
  const text = convert(target.value)
  if (text === target.value) return text
  if (event instanceof InputEvent && event.isComposing) return undefined
  target.value = text
  return text
}

/** Milliseconds from the last key press to the search. */
export const typingPause = 350

let searchTimer: ReturnType<typeof setTimeout> | undefined

/** Starts a search when the user pauses typing. The whole app has one timer: only the latest search runs. */
export const inputTimer = (search: () => void) => {
  clearTimeout(searchTimer)
  searchTimer = setTimeout(search, typingPause)
}
