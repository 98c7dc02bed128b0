import { onUnmounted } from 'vue'
import { isOnTop, usePage, type Page } from '#src/runtime/pages.ts'

/** Milliseconds from one key of a scanner to the next, on a busy phone. Figures are typed by hand too, but never as fast. */
const keyPause = { elsewhere: 500, figure: 100 }
const shortestCode = { elsewhere: 4, figure: 8 }

const readers: { page: Page, read: () => unknown }[] = []
let scanned: string | undefined

/** The code that a scanner in the hand has just read, once. */
export const takeScanned = () => {
  const code = scanned
  scanned = undefined
  return code
}

/** Dialogs and sheets hold the page below them. */
const isAsked = () => document.body.classList.contains('van-overflow-hidden')

/** The app holds back taps while it saves or loads. */
const isBusy = () => document.body.classList.contains('van-toast--unclickable')

/** Runs `read` when a scanner in the hand read a code for the page on top. */
export const onHandScan = (read: () => unknown) => {
  const reader = { page: usePage(), read }
  readers.push(reader)
  onUnmounted(() => readers.splice(readers.indexOf(reader), 1))
}

const readerOnTop = () => readers.findLast(({ page }) => isOnTop(page))

/** A code that is read while a page is busy waits: it belongs to what comes next there, such as another customer's bill. */
const handOn = async (code: string, page: Page) => {
  while (isBusy()) await new Promise(done => setTimeout(done, 50))
  const reader = readerOnTop()
  if (reader?.page !== page || isAsked()) return
  scanned = code
  reader.read()
  scanned = undefined
}

/** Gives a field back the figure that stood there before a scanner typed into it. */
const restore = (field: HTMLInputElement, figure: string) => {
  field.value = figure
  field.dispatchEvent(new Event('input', { bubbles: true }))
  field.blur()
}

/**
 * Scanners in the hand type their code and Enter, as a keyboard does. A field for texts takes what is typed into it; elsewhere the
 * page on top takes the code: it is no quantity, and Enter must not press the button that was tapped last.
 */
export const followHandScanner = () => {
  let typed = ''
  let last = 0
  let before = ''
  addEventListener('keydown', event => {
    const { key, target, timeStamp } = event
    const field = target instanceof HTMLInputElement && /decimal|numeric/.test(target.inputMode) ? target : undefined
    if (!field && target instanceof HTMLElement && target.matches('input, textarea')) return
    const place = field ? 'figure' : 'elsewhere'
    if (timeStamp - last > keyPause[place]) typed = ''
    last = timeStamp
    if (!typed && field) before = field.value
    if (key.length === 1) typed += key
    const reader = readerOnTop()
    if (key !== 'Enter' || typed.length < shortestCode[place] || field && !reader) return
    event.preventDefault()
    // Questions would take it for an answer.
    event.stopPropagation()
    if (field) restore(field, before)
    if (reader && !isAsked()) void handOn(typed, reader.page)
    typed = ''
  }, { capture: true })
}
