import { onUnmounted } from 'vue'
import { isOnTop, usePage, type Page } from '#src/runtime/pages.ts'

/** Milliseconds from one key of a scanner to the next, on a busy phone. */
const keyPause = 500
const shortestCode = 4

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

/** Runs `read` when a scanner in the hand read a code for the page on top. */
export const onHandScan = (read: () => unknown) => {
  const reader = { page: usePage(), read }
  readers.push(reader)
  onUnmounted(() => readers.splice(readers.indexOf(reader), 1))
}

/**
 * Scanners in the hand type their code and Enter, as a keyboard does. A field takes what is typed into it; elsewhere the page
 * on top takes the code, and Enter must not press the button that was tapped last.
 */
export const followHandScanner = () => {
  let typed = ''
  let last = 0
  addEventListener('keydown', event => {
    const { key, target, timeStamp } = event
    if (target instanceof HTMLElement && target.matches('input, textarea')) return
    if (timeStamp - last > keyPause) typed = ''
    last = timeStamp
    if (key.length === 1) typed += key
    if (key !== 'Enter' || typed.length < shortestCode) return
    event.preventDefault()
    scanned = typed
    typed = ''
    if (!isAsked()) readers.findLast(({ page }) => isOnTop(page))?.read()
    scanned = undefined
  }, { capture: true })
}
