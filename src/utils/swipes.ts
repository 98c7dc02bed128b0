/** What a finger moves where it comes down: the cursor in a text, or a strip that is wider than its place. */
const usesHorizontalSwipe = (target: EventTarget | null) => {
  let part = target instanceof Element ? target : null
  if (part?.closest('input, textarea')) return true
  while (part && (part.scrollWidth <= part.clientWidth || !/auto|scroll/.test(getComputedStyle(part).overflowX))) part = part.parentElement
  return part !== null
}

/**
 * Tells of a finger that moves sideways: 1 = on to the next one, -1 = back. Over a list it has to go further than over a strip,
 * which nothing else moves. For `v-on`; scrolling waits for none of it.
 */
export const useSwipes = (onSwipe: (by: 1 | -1) => void, minDistance = 80) => {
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
