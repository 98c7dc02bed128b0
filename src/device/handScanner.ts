import { takeCode, takesCodes } from '#src/device/codes.ts'
import { endScan } from '#src/device/scanner.ts'

/** Milliseconds from one key of a scanner to the next, on a busy phone. */
const keyPause = { elsewhere: 500, field: 100 }

/** Figures, remarks and what is looked for are typed by hand too, but not with so little time for each key: it tells a code that is short. */
const quickKey = 50
const shortestCode = 4
const longFigure = 8

const write = (field: HTMLInputElement | HTMLTextAreaElement, text: string) => {
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

/**
 * Scanners in the hand type their code and Enter, as a keyboard does. A field for a short text takes what is typed into it; elsewhere
 * the page on top takes the code: it is neither a quantity nor a remark, and Enter must not press the button that was tapped last.
 */
export const followHandScanner = () => {
  let typed = ''
  let place: EventTarget | null = null
  let [first, last] = [0, 0]
  let before = ''
  addEventListener('keydown', event => {
    const { key, target, timeStamp } = event
    const isFigure = target instanceof HTMLInputElement && /decimal|numeric/.test(target.inputMode)
    const isSearch = target instanceof HTMLInputElement && target.type === 'search'
    const isRemark = target instanceof HTMLTextAreaElement
    const field = isFigure || isSearch || isRemark ? target : undefined
    // A page may move the focus in the middle of a code; people need longer to go on elsewhere.
    const hasMoved = target !== place
    const isNew = timeStamp - last > keyPause[field || hasMoved ? 'field' : 'elsewhere']
    place = target
    last = timeStamp
    if (!field && target instanceof HTMLElement && target.matches('input, textarea')) return
    if (isNew) typed = ''
    if (!typed) first = timeStamp
    if (!typed || hasMoved) before = field?.value ?? ''
    if (key.length === 1) typed += key
    if (key !== 'Enter') return
    const code = typed.trim()
    typed = ''
    const isQuick = timeStamp - first < code.length * quickKey
    const isScanned = !field || isQuick || isFigure && code.length >= longFigure
    if (!isScanned || code.length < shortestCode || !isFigure && field && !takesCodes()) return
    event.preventDefault()
    // Questions would take it for an answer.
    event.stopPropagation()
    endScan()
    if (field) {
      write(field, before)
      field.blur()
    }
    void takeCode(code).then(isTaken => { if (isRemark && !isTaken) write(target, target.value + code) })
  }, { capture: true })
}
