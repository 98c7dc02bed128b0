/**
 * Lets callers take turns: whoever asks for much at once waits for everybody who asks for little. So many are served at
 * the same time. After each turn the server looks who else has come, once for each millisecond that it took: Node lets
 * in one new phone at a look. Where phones send much, a look takes long itself: all of them last no longer than the turn.
 */
export const takingTurns = (places: number) => {
  const waiting = new Map<string, (() => void)[]>()
  let free = places

  const next = () => {
    const [first] = waiting
    if (!first || !free) return
    const [caller, [begin, ...others]] = first
    waiting.delete(caller)
    // Behind all others who wait.
    if (others.length) waiting.set(caller, others)
    free--
    begin?.()
  }

  const leave = (looks: number, until: number) => setImmediate(() => {
    if (looks > 0 && performance.now() < until) return leave(looks - 1, until)
    free++
    next()
  })

  return async <T>(caller: string, work: () => T): Promise<Awaited<T>> => {
    await new Promise<void>(begin => {
      const own = waiting.get(caller)
      if (own) own.push(begin)
      else waiting.set(caller, [begin])
      next()
    })
    const begun = performance.now()
    let took = 0
    try {
      const result = work()
      took = performance.now() - begun
      return await result
    } finally {
      leave(Math.floor(took), performance.now() + took)
    }
  }
}
