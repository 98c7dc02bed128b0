import { finished, type Duplex, type Writable } from 'node:stream'

/**
 * Adds up what each caller holds of the server's memory, such as requests that wait and answers that he has not
 * taken yet, until its stream ends; tells whether he may hold so much more. The first always may: a large shop has long lists.
 */
export const createMemoryQuota = (most: number) => {
  const held = new Map<string, number>()
  return (caller: string, stream: Writable | Duplex, size = 1) => {
    const before = held.get(caller) ?? 0
    if (before && before + size > most) return false
    held.set(caller, before + size)
    finished(stream, () => {
      const left = (held.get(caller) ?? 0) - size
      if (left) held.set(caller, left)
      else held.delete(caller)
    })
    return true
  }
}
