import { removeInvisibleCharacters } from '#model/textNormalization.ts'
import { getLanguage } from '#src/app/language.ts'
import { initials } from '#src/utils/initials.ts'
import { isEmojiCharacter, limitBH, toLocalMobile } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** Characters that aren't allowed in the names of customers, suppliers and their contacts. */
const forbiddenCharacters = /[~!$^*=|{}':;,\\/?@！…—‘“”；：。，、？]/

export const specialRefusal = txt('不能输入特殊字符')

export const hasSpecialCharacter = (name: string) => forbiddenCharacters.test(name)

/** An emoji counts as one character. */
const withoutLastCharacter = (text: string) => [...text].slice(0, -1).join('')

/** Returns what the field of a name keeps of a typed text. If something was removed, `refusal` says why. */
export const filterTypedName = (text: string, forbidden = ''): { text: string, refusal?: string } => {
  if (hasSpecialCharacter(text) || forbidden && text.includes(forbidden)) {
    return { text: withoutLastCharacter(text), refusal: specialRefusal }
  }
  return isEmojiCharacter(text) ? { text: '', refusal: txt('无法识别特殊字符') } : { text }
}

/**
 * A name as it is stored. In Chinese, blanks are removed. In languages with blanks between words, only superfluous ones are.
 * The name before the edit, `oldName`, may come from a phone in such a language: if it had blanks, they are kept.
 */
export const normalizeName = (name = '', oldName?: string, keepsSpaces = getLanguage().hasWordSpaces || oldName?.includes(' ')) => {
  if (name === oldName) return name
  if (keepsSpaces) return name.trim().replace(/\s+/g, ' ')
  return name.includes(' ') ? name.replace(/\s/g, '') : name
}

/** The initials of a name, without characters that aren't allowed in a code. */
export const codeFromInitials = (name: string) => limitBH(initials(name))

interface Contact {
  Linkman: string
  Mobile: string
  Address: string
  Tel: string
}

/** Chinese or Vietnamese mobile numbers, which phones often write with blanks between groups of digits. */
const groupedMobile = /(?:\+?86\s?|\b)1\d\d\s?\d{4}\s?\d{4}\b|(?:\+84\s?|\b0)\d(?:[\s.]?\d){8}\b/g
const isPhoneNumber = (part: string) => /^\+?[\d() -]{7,}$/.test(part)
const isLandline = (part: string) => /\d{3}-\d{8}|\d{4}-\d{7}/.test(part)
const isAddress = (part: string) => /[省市区县镇街路]|\d/.test(part)
/** Tells names from addresses, since some names include a character that is common in addresses, such as 路. */
const isPersonName = (part: string) => /^[\p{Script=Han}·]{2,4}$/u.test(part) && !/[省市区街]/.test(part)

/** Whether a part is a word in letters. Several of them in a row are one name or one address. */
const isNonChineseWord = (part: string) => !isPhoneNumber(part) && !/\p{Script=Han}/u.test(part)
const splitAtBlanks = (text: string) => text.split(/\s+/).reduce<string[]>((parts, word) => {
  const last = parts.at(-1)
  return last && isNonChineseWord(last) && isNonChineseWord(word) ? [...parts.slice(0, -1), `${last} ${word}`] : [...parts, word]
}, [])

/**
 * Finds the name, phone numbers and address in a text that was copied from a message. The parts are separated by commas; if
 * there are none, by blanks.
 */
export const parseContact = (copied: string): Partial<Contact> => {
  const text = removeInvisibleCharacters(copied).replace(groupedMobile, number => number.replace(/[\s.]/g, ''))
  const comma = /[,，،]/.exec(text)?.[0] ?? ''
  const parts = (comma ? text.split(/[,，،]/) : splitAtBlanks(text)).map(part => part.trim()).filter(Boolean)
  if (!comma && parts.length < 2) return {}
  const landline = parts.find(isLandline)
  const mobile = parts.find(part => isPhoneNumber(part) && part !== landline)
  const texts = parts.filter(part => !isPhoneNumber(part) && part !== landline)
  const name = texts.find(part => !isAddress(part)) ?? texts.find(isPersonName)
  const address = texts.filter(part => part !== name).join(comma || ' ')
  return {
    ...name && { Linkman: name },
    ...mobile && { Mobile: toLocalMobile(mobile) },
    ...address && { Address: address },
    ...landline && { Tel: landline },
  }
}
