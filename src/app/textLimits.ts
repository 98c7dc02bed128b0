import type { Directive } from 'vue'
import { maxLength, type TextKind } from '#model/textLimits.ts'
import { fillTxt, getLanguage, translateTxt } from '#src/app/language.ts'
import { limitBH } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

type Field = HTMLInputElement | HTMLTextAreaElement

/** How many letters a text of this kind may have in the person's language. */
export const maxLengthOf = (kind: TextKind) => maxLength(kind, getLanguage().tag)

/** Why a text is too long, if it is. A colleague may have written it in another language: what is `stored` may stay, or become shorter. */
export const lengthRefusal = (
  typed: string,
  kind: TextKind,
  { stored = '', words = txt('内容太长，最多{}个字') }: { stored?: string, words?: string } = {},
) => typed.trim().length > Math.max(maxLengthOf(kind), stored.trim().length) ? fillTxt(words, maxLengthOf(kind)) : undefined

export interface Limits {
  /** What the field holds; without it, a text of any length. */
  text?: TextKind
  /** Takes Latin letters, digits and "_" only. */
  isCode?: boolean
}

interface FieldState {
  limits: Limits
  /** What stood there before somebody typed: it was saved like that once, and is nobody's fault. */
  before: string
  typed: string
  isTyping: boolean
}

const fields = new Map<Field, FieldState>()

/** Why a text can't be saved as it was typed. */
const refusalOf = (field: Field) => {
  const { limits: { text, isCode = false } = {}, before } = fields.get(field) ?? {}
  if (field.value === before) return undefined
  const refusal = text && lengthRefusal(field.value, text, { stored: before })
  return refusal ?? (isCode && limitBH(field.value) !== field.value ? translateTxt(txt('只能输入字母、数字和下划线')) : undefined)
}

/** A text that doesn't fit is red, and what is too long is counted beside it. */
const showValidity = (field: Field) => {
  const { text } = fields.get(field)?.limits ?? {}
  const [length, most] = [field.value.trim().length, text ? maxLengthOf(text) : Infinity]
  const isRefused = refusalOf(field) !== undefined
  field.ariaInvalid = isRefused ? 'true' : null
  if (isRefused && length > most) field.parentElement?.setAttribute('data-length', `${length}/${most}`)
  else field.parentElement?.removeAttribute('data-length')
}

/**
 * Keeps what is typed or pasted whole, also where it is too long: saving refuses it in words.
 * The browser's own `maxlength` would cut it in silence.
 */
export const vLimits: Directive<Field, Limits> = {
  // Its page hears of a keystroke between the two listeners, and may draw the field anew.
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

/** The first field in sight whose text can't be saved, with the reason. What a sheet covers isn't saved by it. */
export const refusedField = () => {
  const sheet = [...document.querySelectorAll('.sheet')].findLast(isShown)
  for (const field of fields.keys()) {
    const text = refusalOf(field)
    if (text && isShown(field) && (!sheet || sheet.contains(field))) return { field, text }
  }
}
