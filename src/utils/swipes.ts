/** Whether a swipe that begins here already moves something else: the cursor in a text, or a strip that scrolls sideways. */
const usesHorizontalSwipe = (target: EventTarget | null) => {
  let part = target instanceof Element ? target : null
  if (part?.closest('input, textarea')) return true
  while (part && (part.scrollWidth <= part.clientWidth || !/auto|scroll/.test(getComputedStyle(part).overflowX))) part = part.parentElement
  return part !== null
}

/**
 * Touch events for `v-on`. `onSwipe` gets 1 for a swipe to the next page, -1 for one back. Lists need a longer `minDistance`
 * in pixels than strips, because people also scroll them. Scrolling doesn't wait for these events.
 */
export const createSwipeListeners = (onSwipe: (direction: 1 | -1) => void, minDistance = 80) => {
  let start: Touch | undefined
  return {
    touchstartPassive: ({ touches, target }: TouchEvent) => {
      start = touches.length === 1 && !usesHorizontalSwipe(target) ? touches[0] : undefined
    },
    touchendPassive: ({ changedTouches: [end] }: TouchEvent) => {
      if (!start || !end) return
      const [right, down] = [end.clientX - start.clientX, end.clientY - start.clientY]
      start = undefined
      if (Math.abs(right) > minDistance && Math.abs(right) > 3 * Math.abs(down)) onSwipe(right < 0 ? 1 : -1)
    },
  }
}
