import { vi } from 'vitest'

/** Replaces `localStorage` by a map in memory. `clear` the map between tests. */
export const stubLocalStorage = () => {
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    key: (index: number) => [...kept.keys()][index] ?? null,
    get length() { return kept.size },
    removeItem: (key: string) => kept.delete(key),
  })
  return kept
}
