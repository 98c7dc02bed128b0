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

const stored = () => Array.from({ length: localStorage.length }, (_, at) => localStorage.key(at) ?? '').filter(name => name.startsWith(prefix))

/** The phone's key-value storage: the signed-in state, preferences, caches and what one page hands to the next. */
export const storage = {
  get: read,
  set: write,
  remove,
  /** All that is stored but for these keys, as it stands there. */
  others: (than: readonly (keyof StorageKeys)[]) => {
    const names = new Set(than.map(key => prefix + key))
    return Object.fromEntries(stored().filter(name => !names.has(name)).map(name => [name, localStorage.getItem(name) ?? '']))
  },
  /** Brings back what is missing by now. */
  putBack: (texts: Record<string, string>) => {
    for (const name in texts) if (localStorage.getItem(name) === null) localStorage.setItem(name, texts[name] ?? '')
  },
  keepOnly: (kept: readonly (keyof StorageKeys)[]) => {
    const names = new Set(kept.map(key => prefix + key))
    for (const name of stored()) if (!names.has(name)) localStorage.removeItem(name)
  },
  /** Reads a hand-over and removes it, so that it is used once. */
  take: <K extends keyof StorageKeys>(key: K) => {
    const value = read(key)
    remove(key)
    return value
  },
}
