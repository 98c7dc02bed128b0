import { shallowRef } from 'vue'

/** The notice that stands at the moment. One that says the same again has another `turn`. */
export const liveNotice = shallowRef({ text: '', turn: 0 })

/** Shows a notice to those who can't see the screen. Answers what takes it away again, unless another one has come. */
const showToScreenReaders = (text: string) => {
  const own = { text, turn: liveNotice.value.turn + 1 }
  liveNotice.value = own
  return () => { if (liveNotice.value === own) liveNotice.value = { ...own, text: '' } }
}

/** Tells them what has changed on the screen by their press. Nobody comes across it later on another page. */
export const announce = (text: string) => { setTimeout(showToScreenReaders(text), 5000) }

/** Milliseconds in which hurried people read a notice. */
const timeToRead = (text: string) => {
  const characters = text.match(/\p{Script=Han}/gu)?.length ?? 0
  const words = text.split(/[\p{Script=Han}\s]+/u).filter(word => /[\p{L}\p{N}]/u.test(word)).length
  return 100 * characters + 300 * words
}

/** Milliseconds within which one tap sends all of its clicks, such as that on a label and that on its field. */
const sameTapTime = 100

/**
 * What the next tap does to a notice: it ends it beside its own work, ends it and does nothing else, since the page goes on then,
 * or leaves it as it is.
 */
export type TapOnNotice = 'ends' | 'onlyEnds' | 'leaves'

/**
 * Resolves once a notice has stood for its time, and long enough to be read, or at the next tap.
 * One whose page was left is no longer `isInSight`.
 */
export const announceUntilRead = (text: string, minTime: number, tap: TapOnNotice = 'ends', isInSight = () => true) => new Promise<void>(done => {
  const ended = new AbortController()
  const hide = showToScreenReaders(text)
  const end = () => {
    hide()
    clearTimeout(late)
    ended.abort()
    done()
  }
  const late = setTimeout(end, Math.max(minTime, timeToRead(text)))
  if (tap === 'leaves') return
  const heard = { capture: true, signal: ended.signal }
  // The tap that brought it, by leaving a field, isn't the next one, though its click comes only now.
  let isNext = false
  for (const kind of ['pointerdown', 'keydown']) addEventListener(kind, () => { isNext = true }, heard)
  // Screen readers may press without either.
  let last = performance.now()
  const isAlone = ({ detail }: MouseEvent) => {
    const before = last
    last = performance.now()
    return !detail && last - before > sameTapTime
  }
  addEventListener('click', press => {
    if (tap === 'onlyEnds' && isInSight()) {
      press.stopPropagation()
      press.preventDefault()
    }
    if (isAlone(press) || isNext) end()
  }, heard)
})
