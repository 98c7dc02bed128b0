import { watch } from 'vue'
import { topLayer } from '#src/runtime/backButton.ts'
import { afterPaint } from '#src/runtime/pages.ts'
import { doubleTapTime } from '#src/utils/accidentalTaps.ts'

/** In pixels. Two taps that are closer together count as taps on the same spot. */
const maxTapDistance = 30
/** In pixels. A finger that moves further is sliding, not tapping. */
const minSlideDistance = 10
/** In milliseconds. Two taps on "back" within this time count as one. Users who want to go back two pages tap more slowly. */
const doubleBackTapTime = 200
/** In milliseconds. People can't react faster to something that has just appeared. */
const minReactionTime = 300

const isOnBackButton = ({ target }: Event) => target instanceof Element && target.closest('[data-back]') !== null
const findFooterButton = ({ target }: Event) => target instanceof Element ? target.closest('footer button') : null

/**
 * Ignores the second tap of an accidental double tap. A tap counts as such if it hits the same spot and the first tap has
 * changed what is there: it has opened a page, has opened or closed a dialog or sheet, or has replaced its own button in the
 * footer ("edit" becomes "save"). On a slow phone the second tap is ignored as long as the new content has only just
 * appeared. All other taps count immediately, and so do keys and screen readers.
 */
export const ignoreDoubleTaps = () => {
  /** The page, dialog or sheet that was on top when the finger touched the screen. */
  let touched = topLayer()
  /** The last tap that was not ignored. */
  let last: { touched: typeof touched, button: Element | null, clientX: number, clientY: number, time: number, isBack: boolean } | undefined
  let isIgnored = false
  let pressed = { clientX: 0, clientY: 0 }

  /** When each page, dialog and element appeared on the screen. On a slow network or phone that is long after the tap that opened it. */
  const paintTimes = new WeakMap<object, { time: number }>()
  const trackPaintTime = (parts: object[]) => {
    const moment = { time: Infinity }
    void afterPaint().then(() => { moment.time = performance.now() })
    for (const part of parts) paintTimes.set(part, moment)
  }
  watch(topLayer, front => { if (front) trackPaintTime([front]) }, { flush: 'sync' })
  new MutationObserver(changes => trackPaintTime(changes.flatMap(({ addedNodes }) => [...addedNodes])))
    .observe(document, { childList: true, subtree: true })

  const isNew = (part?: object) => part !== undefined && performance.now() - (paintTimes.get(part)?.time ?? -Infinity) < minReactionTime

  const isDoubleTap = (press: MouseEvent) => {
    if (!last || Math.hypot(press.clientX - last.clientX, press.clientY - last.clientY) >= maxTapDistance) return false
    if (last.touched === touched && (last.button?.isConnected !== false || !findFooterButton(press))) return false
    const elapsed = press.timeStamp - last.time
    return last.isBack && isOnBackButton(press)
      ? elapsed < doubleBackTapTime
      : elapsed < doubleTapTime || [topLayer(), ...press.composedPath()].some(isNew)
  }

  addEventListener('pointerdown', press => {
    touched = topLayer()
    pressed = press
    isIgnored = isDoubleTap(press)
    if (isIgnored) press.stopImmediatePropagation()
  }, { capture: true })
  // If another page or dialog has opened since the finger touched the screen, the click that follows is not meant for it.
  addEventListener('pointerup', ({ pointerType }) => {
    if (pointerType !== 'mouse') isIgnored ||= topLayer() !== touched
  }, { capture: true })

  // An enlarged picture closes on `touchend`, without a click, so an ignored tap must be stopped here. Sliding to the next
  // picture still works. All other elements get the event, since they need to know where a finger ends.
  addEventListener('touchend', touch => {
    if (!isIgnored || !(touch.target instanceof Element && touch.target.closest('.van-image-preview'))) return
    const [finger] = touch.changedTouches
    if (finger && Math.hypot(finger.clientX - pressed.clientX, finger.clientY - pressed.clientY) < minSlideDistance) {
      touch.stopImmediatePropagation()
    }
  }, { capture: true })

  // The first tap after a key press or a scan is never ignored as a double tap.
  addEventListener('keydown', () => { last = undefined }, { capture: true })

  // `mousedown` too, since an ignored tap must not move the cursor.
  for (const kind of ['mousedown', 'click'] as const) addEventListener(kind, press => {
    if (!press.detail) return
    isIgnored ||= isDoubleTap(press)
    if (isIgnored) {
      press.preventDefault()
      press.stopImmediatePropagation()
    } else if (kind === 'click') {
      const { clientX, clientY, timeStamp: time } = press
      last = { touched, button: findFooterButton(press), clientX, clientY, time, isBack: isOnBackButton(press) }
    }
  }, { capture: true })
}
