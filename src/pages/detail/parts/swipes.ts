/** Tells of a finger that moves sideways over a list: 1 = on to the next one, -1 = back. */
export const useSwipes = (turn: (by: 1 | -1) => void) => {
  let start: Touch | undefined
  return {
    touchstart: ({ touches }: TouchEvent) => { start = touches.length === 1 ? touches[0] : undefined },
    touchend: ({ changedTouches: [end] }: TouchEvent) => {
      if (!start || !end) return
      const [right, down] = [end.clientX - start.clientX, end.clientY - start.clientY]
      start = undefined
      if (Math.abs(right) > 80 && Math.abs(right) > 3 * Math.abs(down)) turn(right < 0 ? 1 : -1)
    },
  }
}
