import { finished, type Duplex, type Writable } from 'node:stream'

/**
 * Limits the server's memory that each caller uses, such as for waiting requests and for replies that haven't been received
 * yet. Returns whether the caller may use `size` more, and counts it until the stream ends. A caller who uses nothing yet
 * always may: a large shop has long lists.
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
