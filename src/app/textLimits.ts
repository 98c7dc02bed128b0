import type { Directive } from 'vue'
import { fillTxt, translateTxt } from '#src/app/language.ts'
import { limitBH } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/written.ts'

type Field = HTMLInputElement | HTMLTextAreaElement

export interface Limits {
  /** How many characters the field takes; without it, any number. */
  most?: number | string
  /** Takes Latin letters, digits and "_" only. */
  isCode?: boolean
}

interface Judged {
  limits: Limits
  /** What stood there before somebody typed: it was saved like that once, and is nobody's fault. */
  before: string
  typed: string
  isTyping: boolean
}

const fields = new Map<Field, Judged>()

/** Why a text can't be saved as it was typed. */
const textRefusal = (text: string, { most = Infinity, isCode = false }: Limits) => {
  if (text.length > Number(most)) return fillTxt('内容太长，最多{}个字', most)
  return isCode && limitBH(text) !== text ? translateTxt(txt('只能输入字母、数字和下划线')) : undefined
}

const refusalOf = (field: Field) => {
  const { limits, before } = fields.get(field) ?? {}
  return limits && field.value !== before ? textRefusal(field.value, limits) : undefined
}

/** A text that doesn't fit is red, and what is too long is counted beside it. */
const mark = (field: Field) => {
  const most = Number(fields.get(field)?.limits.most)
  const isRefused = refusalOf(field) !== undefined
  field.ariaInvalid = isRefused ? 'true' : null
  if (isRefused && field.value.length > most) field.parentElement?.setAttribute('data-length', `${field.value.length}/${most}`)
  else field.parentElement?.removeAttribute('data-length')
}

/** Keeps what is typed or pasted whole, also where it is too long: saving refuses it in words. The browser's own `maxlength` would cut it in silence. */
export const vLimits: Directive<Field, Limits> = {
  // Its page hears of a keystroke between the two listeners, and may draw the field anew.
  created: (field, { value: limits }) => {
    const judged: Judged = { limits, before: '', typed: '', isTyping: false }
    fields.set(field, judged)
    const begin = () => { judged.isTyping = true }
    for (const event of ['input', 'compositionend']) field.addEventListener(event, begin, { capture: true })
  },
  mounted: field => {
    const judged = fields.get(field)
    if (!judged) return
    judged.before = field.value
    const end = () => {
      judged.isTyping = false
      judged.typed = field.value
      mark(field)
    }
    for (const event of ['input', 'compositionend']) field.addEventListener(event, end)
  },
  updated: (field, { value: limits }) => {
    const judged = fields.get(field)
    if (!judged) return
    judged.limits = limits
    if (!judged.isTyping && field.value !== judged.typed) judged.before = field.value
    mark(field)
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
