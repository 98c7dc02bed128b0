import { takeCode, takesCodes } from '#src/device/codes.ts'
import { endScan } from '#src/device/scanner.ts'
import { storage } from '#src/runtime/storage.ts'

/** Milliseconds from one key of a scanner to the next, on a busy phone. */
const keyPause = { elsewhere: 500, field: 100 }

/**
 * Figures, remarks and what is looked for are typed by hand too, but not with so little time for each key:
 * it tells a code that is short.
 */
const quickKey = 50
const shortestCode = 4
const longFigure = 8

type Field = HTMLInputElement | HTMLTextAreaElement

/** A keyboard that was composing there has nothing left to compose. */
const write = (field: Field, text: string) => {
  field.value = text
  for (const event of ['input', 'compositionend']) field.dispatchEvent(new Event(event, { bubbles: true }))
}

/** Where a figure may have a minus, the whole keyboard types it. */
const isFigure = ({ inputMode, dataset }: Field) => /decimal|numeric/.test(inputMode) || 'signed' in dataset

/** Fields that a code doesn't belong into. */
const fieldOf = (target: EventTarget | null) => {
  if (target instanceof HTMLTextAreaElement) return target
  return target instanceof HTMLInputElement && (isFigure(target) || target.type === 'search') ? target : undefined
}

/** Nobody scans before he has signed in, and what is typed beside a password could be one. */
const isPrivate = () => !storage.get('token')
  || [...document.querySelectorAll('input[autocomplete$=password]')].some(field => field.getClientRects().length)

/** Keyboards that compose Chinese or Vietnamese keep their keys to themselves. */
const isHidden = ({ key }: KeyboardEvent) => key === 'Process' || key === 'Unidentified'

/** Outside a field only its place tells what a hidden key was: enough for digits. A "?" keeps the rest from standing for other goods. */
const hiddenLetter = ({ key, code }: KeyboardEvent) => /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1] ?? (key === 'Process' ? '?' : '')

/**
 * Scanners in the hand type their code and Enter, as a keyboard does. A field for a short text takes what is typed into it; elsewhere
 * the page on top takes the code: it is neither a quantity nor a remark, and Enter must not press the button that was tapped last.
 */
export const followHandScanner = () => {
  let typed = ''
  let place: EventTarget | null = null
  let field: Field | undefined
  let [first, last] = [0, 0]
  let before = ''
  /** The last key was hidden, and its field hasn't shown yet what it was. */
  let isUntold = false
  /** The word that a keyboard is putting together. */
  let composed: string | undefined

  const end = (event: Event) => {
    const code = typed.trim()
    typed = ''
    isUntold = false
    const isQuick = last - first < code.length * quickKey
    const isScanned = !field || isQuick || isFigure(field) && code.length >= longFigure
    if (!isScanned || code.length < shortestCode || field && !isFigure(field) && !takesCodes() || isPrivate()) return
    event.preventDefault()
    // Questions would take it for an answer.
    event.stopPropagation()
    endScan()
    const remark = field instanceof HTMLTextAreaElement ? field : undefined
    if (field) {
      write(field, before)
      field.blur()
    }
    void takeCode(code).then(isTaken => { if (remark && !isTaken) write(remark, remark.value + code) })
  }

  addEventListener('keydown', event => {
    const { key, code, target, timeStamp } = event
    field = fieldOf(target)
    // A page may move the focus in the middle of a code; people need longer to go on elsewhere.
    const hasMoved = target !== place
    const isNew = timeStamp - last > keyPause[field || hasMoved ? 'field' : 'elsewhere']
    place = target
    last = timeStamp
    isUntold = false
    if (!field && target instanceof HTMLElement && target.matches('input, textarea')) return
    if (isNew) typed = ''
    if (!typed) first = timeStamp
    if (!typed || hasMoved) before = field?.value ?? ''
    if (key === 'Enter' || isHidden(event) && code.endsWith('Enter')) return end(event)
    if (key.length === 1) typed += key
    else if (isHidden(event) && field) isUntold = true
    else if (isHidden(event)) typed += hiddenLetter(event)
  }, { capture: true })

  addEventListener('compositionstart', () => { composed = undefined }, { capture: true })
  addEventListener('beforeinput', event => {
    const { data, inputType, isComposing } = event
    const isRepeated = isComposing && data === composed
    composed = isComposing && data !== null ? data : undefined
    if (!isUntold || !field || isRepeated) return
    if (data === '\n' || inputType === 'insertLineBreak' || inputType === 'insertParagraph') return end(event)
    isUntold = false
    // With each letter the whole word is composed anew. What comes in one piece was chosen by hand.
    const replaced = field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
    const isLetter = data?.length === 1 || data && data.slice(0, -1) === replaced
    typed = isLetter ? typed + data.slice(-1) : ''
  }, { capture: true })
  // The Enter behind a word may do no more than end it. A letter that begins the next one ends it too, and follows at once.
  addEventListener('compositionend', event => {
    if (isUntold) setTimeout(() => { if (isUntold) end(event) }, keyPause.field)
  }, { capture: true })
}
