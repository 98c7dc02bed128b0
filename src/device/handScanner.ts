import { sendScannedCodeToPage, hasCodeHandler } from '#src/device/scannedCodes.ts'
import { closeScanner } from '#src/device/scanner.ts'
import { storage } from '#src/runtime/storage.ts'

/** In milliseconds. The longest pause between two keys of a hand scanner on a busy phone, in a field and elsewhere. */
const maxKeyPause = { elsewhere: 500, field: 100 }

/**
 * People also type into fields for numbers, remarks and searches. There a text counts as scanned if it took less than these
 * milliseconds per key. In a number field it also counts if it has at least `minCodeInNumberField` characters.
 */
const maxTimePerKey = 50
const minCodeLength = 4
const minCodeInNumberField = 8

type Field = HTMLInputElement | HTMLTextAreaElement

/** Some fields take no new text while the keyboard composes a word. `compositionend` tells them that no word is left. */
const setFieldValue = (field: Field, text: string) => {
  field.value = text
  for (const event of ['input', 'compositionend']) field.dispatchEvent(new Event(event, { bubbles: true }))
}

/** A field for numbers that may be negative uses the full keyboard, since the numeric one has no minus. */
const isNumberField = ({ inputMode, dataset }: Field) => /decimal|numeric/.test(inputMode) || 'signed' in dataset

/** Returns the field if it is for numbers, remarks or searches: a scanned code must not stay there. */
const findFieldNotForCodes = (target: EventTarget | null) => {
  if (target instanceof HTMLTextAreaElement) return target
  return target instanceof HTMLInputElement && (isNumberField(target) || target.type === 'search') ? target : undefined
}

/** Before the sign-in, and while a password field is visible, the typed text may be a password. Nobody scans there. */
const mayBeTypingPassword = () => !storage.get('token')
  || [...document.querySelectorAll('input[autocomplete$=password]')].some(field => field.getClientRects().length)

/** While a keyboard composes Chinese or Vietnamese words, the browser doesn't say which key was pressed. */
const isKeyHidden = ({ key }: KeyboardEvent) => key === 'Process' || key === 'Unidentified'

/**
 * Outside a field, only the position of a hidden key is known, which is enough for digits. Any other key becomes "?", since
 * without it the rest of the code could be the code of another product.
 */
const guessHiddenKey = ({ key, code }: KeyboardEvent) => /^(?:Digit|Numpad)(\d)$/.exec(code)?.[1] ?? (key === 'Process' ? '?' : '')

/**
 * Hand scanners type their code and then Enter, like a keyboard. In a field for a short text this works as if typed by hand.
 * Anywhere else the current page handles the code: it must not end up as a quantity or a remark, and Enter must not press
 * the button that was tapped last.
 */
export const listenToHandScanner = () => {
  let typed = ''
  let lastTarget: EventTarget | null = null
  let field: Field | undefined
  let [firstKeyTime, lastKeyTime] = [0, 0]
  let textBefore = ''
  /** The browser didn't say which key was pressed last, and the field hasn't shown it yet. */
  let isKeyUnknown = false
  /** The word that the keyboard is composing. */
  let composed: string | undefined

  const finishCode = (event: Event) => {
    const code = typed.trim()
    typed = ''
    isKeyUnknown = false
    const isQuick = lastKeyTime - firstKeyTime < code.length * maxTimePerKey
    const isScanned = !field || isQuick || isNumberField(field) && code.length >= minCodeInNumberField
    if (!isScanned || code.length < minCodeLength || field && !isNumberField(field) && !hasCodeHandler() || mayBeTypingPassword()) return
    event.preventDefault()
    // Otherwise Enter would also answer an open question.
    event.stopPropagation()
    closeScanner()
    const remark = field instanceof HTMLTextAreaElement ? field : undefined
    if (field) {
      setFieldValue(field, textBefore)
      field.blur()
    }
    void sendScannedCodeToPage(code).then(isHandled => { if (remark && !isHandled) setFieldValue(remark, remark.value + code) })
  }

  addEventListener('keydown', event => {
    const { key, code, target, timeStamp } = event
    field = findFieldNotForCodes(target)
    // If the focus moves after a short pause, the page has moved it while a scanner types, so the code goes on. People need
    // longer to change the field.
    const hasMoved = target !== lastTarget
    const isNew = timeStamp - lastKeyTime > maxKeyPause[field || hasMoved ? 'field' : 'elsewhere']
    lastTarget = target
    lastKeyTime = timeStamp
    isKeyUnknown = false
    if (!field && target instanceof HTMLElement && target.matches('input, textarea')) return
    if (isNew) typed = ''
    if (!typed) firstKeyTime = timeStamp
    if (!typed || hasMoved) textBefore = field?.value ?? ''
    if (key === 'Enter' || isKeyHidden(event) && code.endsWith('Enter')) return finishCode(event)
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
    if (data === '\n' || inputType === 'insertLineBreak' || inputType === 'insertParagraph') return finishCode(event)
    isKeyUnknown = false
    // While a word is composed, each new letter sends the whole word again, so only its last letter is new. Text that
    // arrives in one piece was chosen from the keyboard's suggestions.
    const replaced = field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
    const isLetter = data?.length === 1 || data && data.slice(0, -1) === replaced
    typed = isLetter ? typed + data.slice(-1) : ''
  }, { capture: true })
  // Enter may only end the composed word, without any other event that tells of it. Then the code is complete. But a letter
  // that begins the next word ends the last one too: so wait briefly, and go on if a letter follows.
  addEventListener('compositionend', event => {
    if (isKeyUnknown) setTimeout(() => { if (isKeyUnknown) finishCode(event) }, maxKeyPause.field)
  }, { capture: true })
}
