import { getLanguage } from '#src/app/language.ts'
import { isEmojiCharacter, localNumber } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/written.ts'

/** What the names of customers, suppliers and their people may not hold. */
const special = /[~!$^*=|{}':;,\\/?@！…—‘“”；：。，、？]/

export const specialRefusal = txt('不能输入特殊字符')

export const hasSpecial = (name: string) => special.test(name)

/** Takes off the last character, be it a letter or a picture. */
const withoutLast = (text: string) => [...text].slice(0, -1).join('')

/** What a name's field keeps of a keystroke, and why it isn't all. */
export const typedName = (text: string, forbidden = ''): { text: string, refusal?: string } => {
  if (hasSpecial(text) || forbidden && text.includes(forbidden)) return { text: withoutLast(text), refusal: specialRefusal }
  return isEmojiCharacter(text) ? { text: '', refusal: txt('无法识别特殊字符') } : { text }
}

/**
 * A name as it is stored: one that holds a blank loses all its white space, unless it is written in words that stand apart.
 * One that stood there `before` may come from a phone with another language, and stays as it is.
 */
export const storedName = (name = '', before?: string, spaced = getLanguage().spaced) => {
  if (name === before) return name
  if (spaced) return name.trim().replace(/\s+/g, ' ')
  return name.includes(' ') ? name.replace(/\s/g, '') : name
}

export interface Contact {
  Linkman: string
  Mobile: string
  Address: string
  Tel: string
}

const kinds: [keyof Contact, RegExp][] = [
  ['Address', /[省市区街]/],
  ['Mobile', /^(?:(?:\+|00)86)?1[3-9]\d{9}$/],
  ['Linkman', /^[\u4e00-\u9fa5·]{2,4}$/],
  ['Tel', /\d{3}-\d{8}|\d{4}-\d{7}/],
]

/** Reads name, numbers and address out of a text that was copied from a message. Blanks part it; else commas do. */
export const contactIn = (text: string) => {
  const separator = [' ', ',', '，'].find(mark => text.includes(mark))
  const contact: Contact = { Linkman: '', Mobile: '', Address: '', Tel: '' }
  for (const part of separator ? text.split(separator) : []) {
    const [field] = kinds.find(([, pattern]) => pattern.test(part)) ?? []
    if (field) contact[field] = field === 'Mobile' ? localNumber(part) : part
  }
  return contact
}
