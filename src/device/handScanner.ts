import { sendCodeToPage, hasCodeHandler } from '#src/device/scannedCodes.ts'
import { closeScanner } from '#src/device/scanner.ts'
import { storage } from '#src/runtime/storage.ts'

/** Milliseconds from one key of a scanner to the next, on a busy phone. */
const maxKeyPause = { elsewhere: 500, field: 100 }

/**
 * Figures, remarks and what is looked for are typed by hand too, but not with so little time for each key:
 * it tells a code that is short.
 */
const maxTimePerKey = 50
const minCodeLength = 4
const minCodeInNumberField = 8

type Field = HTMLInputElement | HTMLTextAreaElement

/** A keyboard that was composing there has nothing left to compose. */
const setFieldValue = (field: Field, text: string) => {
  field.value = text
  for (const event of ['input', 'compositionend']) field.dispatchEvent(new Event(event, { bubbles: true }))
}

/** Where a figure may have a minus, the whole keyboard types it. */
const isNumberField = ({ inputMode, dataset }: Field) => /decimal|numeric/.test(inputMode) || 'signed' in dataset

/** Fields that a code doesn't belong into. */
const findFieldWithoutCodes = (target: EventTarget | null) => {
  if (target instanceof HTMLTextAreaElement) return target
  return target instanceof HTMLInputElement && (isNumberField(target) || target.type === 'search') ? target : undefined
}

/** Nobody scans before he has signed in, and what is typed beside a password could be one. */
const mayBePassword = () => !storage.get('token')
  || [...document.querySelectorAll('input[autocomplete$=password]')].some(field => field.getClientRects().length)

/** Keyboards that compose Chinese or Vietnamese keep their keys to themselves. */
const isKeyHidden = ({ key }: KeyboardEvent) => key === 'Process' || key === 'Unidentified'

/** Outside a field only its place tells what a hidden key was: enough for digits. A "?" keeps the rest from standing for other goods. */
const guessHiddenKey = ({ key, code }: KeyboardEvent) => /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1] ?? (key === 'Process' ? '?' : '')

/**
 * Scanners in the hand type their code and Enter, as a keyboard does. A field for a short text takes what is typed into it; elsewhere
 * the page on top takes the code: it is neither a quantity nor a remark, and Enter must not press the button that was tapped last.
 */
export const followHandScanner = () => {
  let typed = ''
  let lastTarget: EventTarget | null = null
  let field: Field | undefined
  let [first, last] = [0, 0]
  let textBefore = ''
  /** The last key was hidden, and its field hasn't shown yet what it was. */
  let isKeyUnknown = false
  /** The word that a keyboard is putting together. */
  let composed: string | undefined

  const end = (event: Event) => {
    const code = typed.trim()
    typed = ''
    isKeyUnknown = false
    const isQuick = last - first < code.length * maxTimePerKey
    const isScanned = !field || isQuick || isNumberField(field) && code.length >= minCodeInNumberField
    if (!isScanned || code.length < minCodeLength || field && !isNumberField(field) && !hasCodeHandler() || mayBePassword()) return
    event.preventDefault()
    // Questions would take it for an answer.
    event.stopPropagation()
    closeScanner()
    const remark = field instanceof HTMLTextAreaElement ? field : undefined
    if (field) {
      setFieldValue(field, textBefore)
      field.blur()
    }
    void sendCodeToPage(code).then(isTaken => { if (remark && !isTaken) setFieldValue(remark, remark.value + code) })
  }

  addEventListener('keydown', event => {
    const { key, code, target, timeStamp } = event
    field = findFieldWithoutCodes(target)
    // A page may move the focus in the middle of a code; people need longer to go on elsewhere.
    const hasMoved = target !== lastTarget
    const isNew = timeStamp - last > maxKeyPause[field || hasMoved ? 'field' : 'elsewhere']
    lastTarget = target
    last = timeStamp
    isKeyUnknown = false
    if (!field && target instanceof HTMLElement && target.matches('input, textarea')) return
    if (isNew) typed = ''
    if (!typed) first = timeStamp
    if (!typed || hasMoved) textBefore = field?.value ?? ''
    if (key === 'Enter' || isKeyHidden(event) && code.endsWith('Enter')) return end(event)
    if (key.length === 1) typed += key
    else if (isKeyHidden(event) && field) isKeyUnknown = true
    else if (isKeyHidden(event)) typed += guessHiddenKey(event)
  }, { capture: true })

  addEventListener('compositionstart', () => { composed = undefined }, { capture: true })
  addEventListener('beforeinput', event => {
    const { data, inputType, isComposing } = event
    const isRepeated = isComposing && data === composed
    composed = isComposing && data !== null ? data : undefined
    if (!isKeyUnknown || !field || isRepeated) return
    if (data === '\n' || inputType === 'insertLineBreak' || inputType === 'insertParagraph') return end(event)
    isKeyUnknown = false
    // With each letter the whole word is composed anew. What comes in one piece was chosen by hand.
    const replaced = field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
    const isLetter = data?.length === 1 || data && data.slice(0, -1) === replaced
    typed = isLetter ? typed + data.slice(-1) : ''
  }, { capture: true })
  // The Enter behind a word may do no more than end it. A letter that begins the next one ends it too, and follows at once.
  addEventListener('compositionend', event => {
    if (isKeyUnknown) setTimeout(() => { if (isKeyUnknown) end(event) }, maxKeyPause.field)
  }, { capture: true })
}
