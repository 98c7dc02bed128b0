/** Keeps digits and one point with so many decimals, and at most `length` characters of a number that is too large. */
const limit = (value: string | number, decimals: number, length: number) => {
  const [whole = '', ...rest] = String(value).replace(/[^\d.]/g, '').split('.')
  const text = rest.length ? `${whole || 0}.${rest.join('').slice(0, decimals || 2)}` : whole
  if (Number(text) >= 10 ** length) return text.replace(/^0+/, '').slice(0, length)
  return text && !rest.length ? Number(text) : text
}

/** What a money field shows after a keystroke: below 10,000,000. Text while a point stands, so that "12." survives. */
export const limitMoney = (value: string | number, decimals = 2) => limit(value, decimals, 7)

/** What a quantity field shows after a keystroke: below 1,000,000,000. */
export const limitNumber = (value: string | number, decimals = 2) => limit(value, decimals, 9)

export const limitInt = (text: string) => text.replace(/\D/g, '')

/** A mobile number without its blanks and the country's 86, which phones fill in on their own. */
export const localNumber = (text: string) => limitInt(text).replace(/^(00)?86(?=1\d{10}$)/, '')

export const limitNumber1 = (text: string) => text.replace(/[^\d.]/g, '')

/** For document numbers and codes: Latin letters, digits and "_". */
export const limitBH = (text: string) => text.replace(/\W/g, '')

export const checkPhoneNumber = (text: string) => /^\d{6,18}$/.test(text)

/** A mobile number as the country gives them out. */
export const isMobile11 = (text: string) => /^1\d{10}$/.test(text)

const singleSymbol = /^[\u2100-\u27ff\u2b05-\u2b07\u2934\u2935\u3297-\u3299\u00a9\u00ae\u303d\u3030\u2b55\u2b1c\u2b1b\u2b50]$/

/** True when a text holds an emoji, a keycap, or is nothing but one symbol. */
export const isEmojiCharacter = (text: string) =>
  /[\u{1d000}-\u{1f77f}]/u.test(text) || /[^\ud800-\udbff]\u20e3/.test(text) || singleSymbol.test(text)

let pause: ReturnType<typeof setTimeout> | undefined

/** Runs a search once its typing pauses. The whole app shares one timer: the last call wins. */
export const inputTimer = (search: () => void) => {
  clearTimeout(pause)
  pause = setTimeout(search, 350)
}
