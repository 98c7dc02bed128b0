import { finished, type Duplex, type Writable } from 'node:stream'

/**
 * Limits the server's memory that each caller uses, such as for waiting requests and for replies that haven't been received
 * yet. Returns whether the caller may use `size` more, and counts it until the stream ends. A caller who uses nothing yet
 * always may: a large shop has long lists.
 */
export const createMemoryQuota = (maxSizePerCaller: number) => {
  const sizeByCaller = new Map<string, number>()
  return (caller: string, stream: Writable | Duplex, size = 1) => {
    const currentSize = sizeByCaller.get(caller) ?? 0
    if (currentSize && currentSize + size > maxSizePerCaller) return false
    sizeByCaller.set(caller, currentSize + size)
    finished(stream, () => {
      const remainingSize = (sizeByCaller.get(caller) ?? 0) - size
      if (remainingSize) sizeByCaller.set(caller, remainingSize)
      else sizeByCaller.delete(caller)
    })
    return true
  }
}
