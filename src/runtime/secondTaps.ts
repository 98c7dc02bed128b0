import { watch } from 'vue'
import { inFront } from '#src/runtime/covers.ts'
import { drawn } from '#src/runtime/pages.ts'
import { slip } from '#src/utils/slips.ts'

/** How many pixels a thumb moves between two taps at one spot. */
const near = 30
/** A finger that moves this far does more than tap. */
const slide = 10
/** Who goes back by two pages taps twice at one spot, but not as quickly as a thumb slips. */
const slipBack = 200
/** Nobody answers sooner to what he has only just seen. */
const glance = 300

const goesBack = ({ target }: Event) => target instanceof Element && target.closest('[data-back]') !== null
const footButton = ({ target }: Event) => target instanceof Element ? target.closest('footer button') : null

/**
 * The second tap of a hurried thumb was meant for what stood there before. Where the first one has brought a page, or opened or closed
 * something over it, or has put another button in place of its own at the foot ("edit" gives way to "save"), what follows at the same
 * spot is no tap at all, nor is one on what has only just come there. All others count at once, and so do keys and screen readers,
 * which touch nothing.
 */
export const leaveOutSecondTaps = () => {
  /** What stood in front as the finger came down. */
  let touched = inFront()
  /** The last tap that counted. */
  let last: { touched: typeof touched, button: Element | null, clientX: number, clientY: number, time: number, isBack: boolean } | undefined
  let isLeftOut = false
  let pressed = { clientX: 0, clientY: 0 }

  /**
   * When people first saw what stands in front, and each part of the screen: on a slow line, or a busy phone,
   * long after the tap that had asked for it.
   */
  const seen = new WeakMap<object, { time: number }>()
  const see = (parts: object[]) => {
    const moment = { time: Infinity }
    void drawn().then(() => { moment.time = performance.now() })
    for (const part of parts) seen.set(part, moment)
  }
  watch(inFront, front => { if (front) see([front]) }, { flush: 'sync' })
  new MutationObserver(changes => see(changes.flatMap(({ addedNodes }) => [...addedNodes])))
    .observe(document, { childList: true, subtree: true })

  const isNew = (part?: object) => part !== undefined && performance.now() - (seen.get(part)?.time ?? -Infinity) < glance

  const isSecond = (press: MouseEvent) => {
    if (!last || Math.hypot(press.clientX - last.clientX, press.clientY - last.clientY) >= near) return false
    if (last.touched === touched && (last.button?.isConnected !== false || !footButton(press))) return false
    const since = press.timeStamp - last.time
    return last.isBack && goesBack(press) ? since < slipBack : since < slip || [inFront(), ...press.composedPath()].some(isNew)
  }

  addEventListener('pointerdown', press => {
    touched = inFront()
    pressed = press
    isLeftOut = isSecond(press)
    if (isLeftOut) press.stopImmediatePropagation()
  }, { capture: true })
  // What has come beneath the finger meanwhile takes nothing from it.
  addEventListener('pointerup', ({ pointerType }) => {
    if (pointerType !== 'mouse') isLeftOut ||= inFront() !== touched
  }, { capture: true })

  // An enlarged picture closes by the touch alone, unless the finger slides to the next one. All else has to hear where a finger ends.
  addEventListener('touchend', touch => {
    if (!isLeftOut || !(touch.target instanceof Element && touch.target.closest('.van-image-preview'))) return
    const [finger] = touch.changedTouches
    if (finger && Math.hypot(finger.clientX - pressed.clientX, finger.clientY - pressed.clientY) < slide) touch.stopImmediatePropagation()
  }, { capture: true })

  // Who types or scans after a tap has brought by that what comes now, and waits for it.
  addEventListener('keydown', () => { last = undefined }, { capture: true })

  // It moves no cursor either.
  for (const kind of ['mousedown', 'click'] as const) addEventListener(kind, press => {
    if (!press.detail) return
    isLeftOut ||= isSecond(press)
    if (isLeftOut) {
      press.preventDefault()
      press.stopImmediatePropagation()
    } else if (kind === 'click') {
      const { clientX, clientY, timeStamp: time } = press
      last = { touched, button: footButton(press), clientX, clientY, time, isBack: goesBack(press) }
    }
  }, { capture: true })
}
