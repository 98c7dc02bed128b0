/** No more phones than this knock during one turn, however long a machine has slept in the middle of it. */
const maxPauseTicks = 500

/**
 * Lets callers take turns, so many `places` at a time: whoever asks for much at once waits for everybody who asks for little.
 *
 * While the server works on a turn, other phones knock, and Node lets in only one of them each time it looks (`setImmediate`). If the
 * next turn began at once, it would go to whoever is in already, though he has had ten. So the place stays empty for some looks, one for
 * each millisecond of the turn: after 30 ms up to 30 phones have come in. Looks can be slow too: all of them take no longer than the turn.
 */
export const createFairQueue = (slots: number) => {
  const waiting = new Map<string, (() => void)[]>()
  let free = slots

  const startNext = () => {
    const [first] = waiting
    if (!first || !free) return
    const [caller, [begin, ...others]] = first
    waiting.delete(caller)
    // Behind all others who wait.
    if (others.length) waiting.set(caller, others)
    free--
    begin?.()
  }

  const freeSlotAfterPause = (looks: number, until: number) => setImmediate(() => {
    if (looks > 0 && performance.now() < until) return freeSlotAfterPause(looks - 1, until)
    free++
    startNext()
  })

  return async <T>(caller: string, work: () => T): Promise<Awaited<T>> => {
    await new Promise<void>(begin => {
      const own = waiting.get(caller)
      if (own) own.push(begin)
      else waiting.set(caller, [begin])
      startNext()
    })
    const begun = performance.now()
    let took = 0
    try {
      const result = work()
      took = performance.now() - begun
      return await result
    } finally {
      freeSlotAfterPause(Math.min(Math.floor(took), maxPauseTicks), performance.now() + took)
    }
  }
}
