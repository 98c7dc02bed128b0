import type { Directive } from 'vue'
import { maxLength, type TextKind } from '#model/textLimits.ts'
import { fillTxt, getLanguage, translateTxt } from '#src/app/language.ts'
import { limitBH } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

type Field = HTMLInputElement | HTMLTextAreaElement

/** How many characters a text of this kind may have in the current language. */
export const maxLengthOf = (kind: TextKind) => maxLength(kind, getLanguage().tag)

/**
 * The notice if a text is too long. A `stored` text may keep its length, since a colleague may have entered it in a language
 * with a higher limit.
 */
export const lengthRefusal = (
  typed: string,
  kind: TextKind,
  { stored = '', words = txt('内容太长，最多{}个字') }: { stored?: string, words?: string } = {},
) => typed.trim().length > Math.max(maxLengthOf(kind), stored.trim().length) ? fillTxt(words, maxLengthOf(kind)) : undefined

export interface Limits {
  /** The kind of text, which sets the maximum length. Without it, any length is allowed. */
  text?: TextKind
  /** Allows only Latin letters, digits and "_". */
  isCode?: boolean
}

interface FieldState {
  limits: Limits
  /** The text before the user typed. It is always accepted, since it was saved like this once. */
  before: string
  typed: string
  isTyping: boolean
}

const fields = new Map<Field, FieldState>()

/** Why the text in a field can't be saved, if so. */
const findFieldRefusal = (field: Field) => {
  const { limits: { text, isCode = false } = {}, before } = fields.get(field) ?? {}
  if (field.value === before) return undefined
  const refusal = text && lengthRefusal(field.value, text, { stored: before })
  return refusal ?? (isCode && limitBH(field.value) !== field.value ? translateTxt(txt('只能输入字母、数字和下划线')) : undefined)
}

/** Marks a text that can't be saved in red. If it is too long, also shows its length and the limit. */
const showValidity = (field: Field) => {
  const { text } = fields.get(field)?.limits ?? {}
  const [length, limit] = [field.value.trim().length, text ? maxLengthOf(text) : Infinity]
  const isRefused = findFieldRefusal(field) !== undefined
  field.ariaInvalid = isRefused ? 'true' : null
  if (isRefused && length > limit) field.parentElement?.setAttribute('data-length', `${length}/${limit}`)
  else field.parentElement?.removeAttribute('data-length')
}

/**
 * Never cuts what is typed or pasted, even if it is too long: when the form is saved, a notice says so. The browser's own
 * `maxlength` would cut the text silently.
 */
export const vLimits: Directive<Field, Limits> = {
  // `begin` runs before the page's own listeners, `end` (in `mounted`) after them. A new text that `updated` finds in
  // between was entered by the user; at any other time, the page has set it.
  created: (field, { value: limits }) => {
    const state: FieldState = { limits, before: '', typed: '', isTyping: false }
    fields.set(field, state)
    const begin = () => { state.isTyping = true }
    for (const event of ['input', 'compositionend']) field.addEventListener(event, begin, { capture: true })
  },
  mounted: field => {
    const state = fields.get(field)
    if (!state) return
    state.before = field.value
    const end = () => {
      state.isTyping = false
      state.typed = field.value
      showValidity(field)
    }
    for (const event of ['input', 'compositionend']) field.addEventListener(event, end)
  },
  updated: (field, { value: limits }) => {
    const state = fields.get(field)
    if (!state) return
    state.limits = limits
    if (!state.isTyping && field.value !== state.typed) state.before = field.value
    showValidity(field)
  },
  beforeUnmount: field => { fields.delete(field) },
}

const isShown = (element: Element) => element.getClientRects().length > 0

/**
 * The first visible field whose text can't be saved, with the reason. If a sheet is open, only its fields count: the others
 * aren't saved with it.
 */
export const findRefusedField = (): { field: Field, text: string } | undefined => {
  const sheet = [...document.querySelectorAll('.sheet')].findLast(isShown)
  for (const field of fields.keys()) {
    const text = findFieldRefusal(field)
    if (text && isShown(field) && (!sheet || sheet.contains(field))) return { field, text }
  }
}
