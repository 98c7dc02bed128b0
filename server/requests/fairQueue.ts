/** If the machine sleeps during a turn, the turn seems to last for hours. This limits the pause after it. */
const maxPauseTicks = 500

/**
 * Lets callers take turns, up to `slots` at a time, so that a caller with many requests doesn't hold up those with few.
 *
 * During a turn other phones connect, but Node accepts only one connection per round of its event loop (`setImmediate`). If
 * the next turn began immediately, it would go to a caller who is already waiting, even one who has had ten turns. So the
 * slot stays free for one round per millisecond of the turn: after a turn of 30 ms up to 30 phones can connect. Rounds can
 * be slow too, so this pause is never longer than the turn was.
 */
export const createFairQueue = (slots: number) => {
  const waiting = new Map<string, (() => void)[]>()
  let free = slots

  const startNext = () => {
    const [first] = waiting
    if (!first || !free) return
    const [caller, [begin, ...others]] = first
    waiting.delete(caller)
    // The caller's other requests wait behind those of all other callers.
    if (others.length) waiting.set(caller, others)
    free--
    begin?.()
  }

  const freeSlotAfterPause = (ticks: number, until: number) => setImmediate(() => {
    if (ticks > 0 && performance.now() < until) return freeSlotAfterPause(ticks - 1, until)
    free++
    startNext()
  })

  return async <T>(caller: string, work: () => T): Promise<Awaited<T>> => {
    await new Promise<void>(begin => {
      const ownQueue = waiting.get(caller)
      if (ownQueue) ownQueue.push(begin)
      else waiting.set(caller, [begin])
      startNext()
    })
    const startedAt = performance.now()
    let duration = 0
    try {
      const result = work()
      duration = performance.now() - startedAt
      return await result
    } finally {
      freeSlotAfterPause(Math.min(Math.floor(duration), maxPauseTicks), performance.now() + duration)
    }
  }
}
