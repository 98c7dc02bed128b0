import { wholeLists, type StorageKeys } from '#src/runtime/storageKeys.ts'

const prefix = 'vantrel.'

const read = <K extends keyof StorageKeys>(key: K): StorageKeys[K] | undefined => {
  const text = localStorage.getItem(prefix + key)
  if (text === null) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

const remove = (...keys: (keyof StorageKeys)[]) => {
  for (const key of keys) localStorage.removeItem(prefix + key)
}

const write = <K extends keyof StorageKeys>(key: K, value: StorageKeys[K]) => {
  const text = JSON.stringify(value)
  try {
    localStorage.setItem(prefix + key, text)
  } catch {
    // The phone is full: its longest lists make room, since the server has them too.
    remove(...wholeLists)
    localStorage.setItem(prefix + key, text)
  }
}

/** The phone's key-value storage: the signed-in state, preferences, caches and what one page hands to the next. */
export const storage = {
  get: read,
  set: write,
  remove,
  keepOnly: (kept: readonly (keyof StorageKeys)[]) => {
    const names = new Set(kept.map(key => prefix + key))
    const stored = Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at) ?? '')
    for (const name of stored) if (name.startsWith(prefix) && !names.has(name)) localStorage.removeItem(name)
  },
  /** Reads a hand-over and removes it, so that it is used once. */
  take: <K extends keyof StorageKeys>(key: K) => {
    const value = read(key)
    remove(key)
    return value
  },
}
