import { shallowRef } from 'vue'

/** The current notice, for screen readers. `turn` changes with each notice, so that they also read out a repeated text. */
export const liveNotice = shallowRef({ text: '', turn: 0 })

/** Returns a function that removes the notice, unless another one has replaced it. */
const showToScreenReaders = (text: string) => {
  const notice = { text, turn: liveNotice.value.turn + 1 }
  liveNotice.value = notice
  return () => { if (liveNotice.value === notice) liveNotice.value = { ...notice, text: '' } }
}

/**
 * Tells users who can't see the screen what their press has changed. The text is removed after a while, so that they don't
 * find it later on another page.
 */
export const announce = (text: string) => { setTimeout(showToScreenReaders(text), 5000) }

/** In milliseconds, for fast readers: a notice stays at least this long. */
const minReadingTime = (text: string) => {
  const characters = text.match(/\p{Script=Han}/gu)?.length ?? 0
  const words = text.split(/[\p{Script=Han}\s]+/u).filter(word => /[\p{L}\p{N}]/u.test(word)).length
  return 100 * characters + 300 * words
}

/** In milliseconds. One tap can send several clicks within this time, such as one on a label and one on its field. */
const sameTapTime = 100

/**
 * Effect of the next tap while a notice is shown. `ends`: it hides the notice and works as usual. `onlyEnds`: it only hides
 * the notice, since the app then moves on to another page. `leaves`: the notice stays.
 */
export type TapOnNotice = 'ends' | 'onlyEnds' | 'leaves'

/**
 * Shows a notice to screen readers. Resolves when it has been shown for `minTime` milliseconds and long enough to be read,
 * or at the next tap. `isPageOnTop` says whether the user is still on the notice's page: if not, `onlyEnds` doesn't keep the
 * tap from working, since it is meant for another page.
 */
export const showToScreenReadersUntilRead = (text: string, minTime: number, tap: TapOnNotice = 'ends', isPageOnTop = () => true) => new Promise<void>(done => {
  const ended = new AbortController()
  const hide = showToScreenReaders(text)
  const end = () => {
    hide()
    clearTimeout(late)
    ended.abort()
    done()
  }
  const late = setTimeout(end, Math.max(minTime, minReadingTime(text)))
  if (tap === 'leaves') return
  const listenerOptions = { capture: true, signal: ended.signal }
  // A tap that leaves a field can bring up the notice before its own click arrives. That click must not hide it, so a click
  // counts only after another touch or key press.
  let isNext = false
  for (const kind of ['pointerdown', 'keydown']) addEventListener(kind, () => { isNext = true }, listenerOptions)
  // Screen readers may send a click without a touch or key press. It counts unless it directly follows another click.
  let lastClickTime = performance.now()
  const isAlone = ({ detail }: MouseEvent) => {
    const before = lastClickTime
    lastClickTime = performance.now()
    return !detail && lastClickTime - before > sameTapTime
  }
  addEventListener('click', press => {
    if (tap === 'onlyEnds' && isPageOnTop()) {
      press.stopPropagation()
      press.preventDefault()
    }
    if (isAlone(press) || isNext) end()
  }, listenerOptions)
})
