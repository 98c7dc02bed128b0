import { watch } from 'vue'
import { topLayer } from '#src/runtime/backButton.ts'
import { afterPaint } from '#src/runtime/pages.ts'
import { doubleTapTime } from '#src/utils/accidentalTaps.ts'

/** How many pixels a thumb moves between two taps at one spot. */
const maxTapDistance = 30
/** A finger that moves this far does more than tap. */
const minSlideDistance = 10
/** Who goes back by two pages taps twice at one spot, but not as quickly as a thumb slips. */
const doubleBackTapTime = 200
/** Nobody answers sooner to what he has only just seen. */
const minReactionTime = 300

const isOnBackButton = ({ target }: Event) => target instanceof Element && target.closest('[data-back]') !== null
const findFooterButton = ({ target }: Event) => target instanceof Element ? target.closest('footer button') : null

/**
 * The second tap of a hurried thumb was meant for what stood there before. Where the first one has brought a page, or opened or closed
 * something over it, or has put another button in place of its own at the foot ("edit" gives way to "save"), what follows at the same
 * spot is no tap at all, nor is one on what has only just come there. All others count at once, and so do keys and screen readers,
 * which touch nothing.
 */
export const ignoreDoubleTaps = () => {
  /** What stood in front as the finger came down. */
  let touched = topLayer()
  /** The last tap that counted. */
  let last: { touched: typeof touched, button: Element | null, clientX: number, clientY: number, time: number, isBack: boolean } | undefined
  let isIgnored = false
  let pressed = { clientX: 0, clientY: 0 }

  /**
   * When people first saw what stands in front, and each part of the screen: on a slow line, or a busy phone,
   * long after the tap that had asked for it.
   */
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
    const since = press.timeStamp - last.time
    return last.isBack && isOnBackButton(press)
      ? since < doubleBackTapTime
      : since < doubleTapTime || [topLayer(), ...press.composedPath()].some(isNew)
  }

  addEventListener('pointerdown', press => {
    touched = topLayer()
    pressed = press
    isIgnored = isDoubleTap(press)
    if (isIgnored) press.stopImmediatePropagation()
  }, { capture: true })
  // What has come beneath the finger meanwhile takes nothing from it.
  addEventListener('pointerup', ({ pointerType }) => {
    if (pointerType !== 'mouse') isIgnored ||= topLayer() !== touched
  }, { capture: true })

  // An enlarged picture closes by the touch alone, unless the finger slides to the next one. All else has to hear where a finger ends.
  addEventListener('touchend', touch => {
    if (!isIgnored || !(touch.target instanceof Element && touch.target.closest('.van-image-preview'))) return
    const [finger] = touch.changedTouches
    if (finger && Math.hypot(finger.clientX - pressed.clientX, finger.clientY - pressed.clientY) < minSlideDistance) {
      touch.stopImmediatePropagation()
    }
  }, { capture: true })

  // Who types or scans after a tap has brought by that what comes now, and waits for it.
  addEventListener('keydown', () => { last = undefined }, { capture: true })

  // It moves no cursor either.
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
