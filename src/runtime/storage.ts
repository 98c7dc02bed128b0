import { readonly, ref } from 'vue'
import { wholeListKeys, type StorageKeys } from '#src/runtime/storageKeys.ts'

type Key = keyof StorageKeys

const prefix = 'vantrel.'

/** What the browser doesn't take, since it keeps nothing for web pages or the phone is full: it lasts as long as the app stays open. */
const inMemory = new Map<string, string>()
const isAnythingUnstored = ref(false)

/** Whether the next start will miss something. */
export const hasUnstoredValues = readonly(isAnythingUnstored)

/** Some browsers refuse the storage itself, not only what is written. */
const browser = () => {
  try {
    return localStorage
  } catch {
    isAnythingUnstored.value = true
  }
}

const textOf = (name: string) => inMemory.get(name) ?? browser()?.getItem(name)

const drop = (name: string) => {
  inMemory.delete(name)
  browser()?.removeItem(name)
}

const tryWrite = (name: string, text: string) => {
  try {
    browser()?.setItem(name, text)
    return browser()?.getItem(name) === text
  } catch {
    return false
  }
}

const put = (name: string, text: string) => {
  if (tryWrite(name, text)) return inMemory.delete(name)
  // The phone is full: its longest lists make room, since the server has them too.
  const lists = wholeListKeys.map(key => prefix + key)
  lists.forEach(drop)
  if (tryWrite(name, text)) return inMemory.delete(name)
  drop(name)
  if (lists.includes(name)) return
  inMemory.set(name, text)
  isAnythingUnstored.value = true
}

const read = <K extends Key>(key: K): StorageKeys[K] | undefined => {
  const text = textOf(prefix + key)
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

const remove = (...keys: Key[]) => {
  for (const key of keys) drop(prefix + key)
}

/** The names of all that is stored but for these keys. */
const storedNamesExcept = (keys: readonly Key[]) => {
  const left = new Set(keys.map(key => prefix + key))
  const names = Array.from({ length: browser()?.length ?? 0 }, (_, at) => browser()?.key(at) ?? '')
  return [...names, ...inMemory.keys()].filter(name => name.startsWith(prefix) && !left.has(name))
}

/** The phone's key-value storage: the signed-in state, preferences, caches and what one page hands to the next. */
export const storage = {
  get: read,
  set: <K extends Key>(key: K, value: StorageKeys[K]) => { put(prefix + key, JSON.stringify(value)) },
  remove,
  /** All that is stored but for these keys, as it stands there. */
  allExcept: (than: readonly Key[]) => Object.fromEntries(storedNamesExcept(than).map(name => [name, textOf(name) ?? ''])),
  /** Brings back what is missing by now. */
  putBack: (texts: Record<string, string>) => {
    for (const name in texts) if (!textOf(name)) put(name, texts[name] ?? '')
  },
  keepOnly: (kept: readonly Key[]) => storedNamesExcept(kept).forEach(drop),
  /** Reads a hand-over and removes it, so that it is used once. */
  take: <K extends Key>(key: K) => {
    const value = read(key)
    remove(key)
    return value
  },
}
