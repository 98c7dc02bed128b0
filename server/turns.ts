/**
 * Lets callers take turns: whoever asks for much at once waits for everybody who asks for little. So many are served at
 * the same time; in between, the server looks who else has come.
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

  const leave = () => {
    free++
    next()
  }

  return async <T>(caller: string, work: () => T): Promise<Awaited<T>> => {
    await new Promise<void>(begin => {
      const own = waiting.get(caller)
      if (own) own.push(begin)
      else waiting.set(caller, [begin])
      next()
    })
    try {
      return await work()
    } finally {
      setImmediate(leave)
    }
  }
}
