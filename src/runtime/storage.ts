import { readonly, ref } from 'vue'
import { wholeListKeys, type StorageKeys } from '#src/runtime/storageKeys.ts'

type Key = keyof StorageKeys

const prefix = 'vantrel.'

/** Values that the browser can't store, because it stores nothing for web pages or the phone is full. They last until the app is closed. */
const inMemory = new Map<string, string>()
const isAnythingUnstored = ref(false)

/** Whether some values will be lost when the app is closed. */
export const hasUnstoredValues = readonly(isAnythingUnstored)

/** Some browsers already refuse access to `localStorage`, not only writing to it. */
const findBrowserStorage = () => {
  try {
    return localStorage
  } catch {
    isAnythingUnstored.value = true
  }
}

const readText = (name: string) => inMemory.get(name) ?? findBrowserStorage()?.getItem(name)

const deleteText = (name: string) => {
  inMemory.delete(name)
  findBrowserStorage()?.removeItem(name)
}

const tryWrite = (name: string, text: string) => {
  try {
    findBrowserStorage()?.setItem(name, text)
    return findBrowserStorage()?.getItem(name) === text
  } catch {
    return false
  }
}

const storeText = (name: string, text: string) => {
  if (tryWrite(name, text)) return inMemory.delete(name)
  // The phone is full. Delete the longest lists to make room, since they can be read again from the server.
  const lists = wholeListKeys.map(key => prefix + key)
  lists.forEach(deleteText)
  if (tryWrite(name, text)) return inMemory.delete(name)
  deleteText(name)
  if (lists.includes(name)) return
  inMemory.set(name, text)
  isAnythingUnstored.value = true
}

const read = <K extends Key>(key: K): StorageKeys[K] | undefined => {
  const text = readText(prefix + key)
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

const remove = (...keys: Key[]) => {
  for (const key of keys) deleteText(prefix + key)
}

const storedNamesExcept = (keys: readonly Key[]) => {
  const excludedNames = new Set(keys.map(key => prefix + key))
  const names = Array.from({ length: findBrowserStorage()?.length ?? 0 }, (_, index) => findBrowserStorage()?.key(index) ?? '')
  return [...names, ...inMemory.keys()].filter(name => name.startsWith(prefix) && !excludedNames.has(name))
}

/** The phone's storage: sign-in, preferences, caches, and data that one page passes to the next. */
export const storage = {
  get: read,
  set: <K extends Key>(key: K, value: StorageKeys[K]) => { storeText(prefix + key, JSON.stringify(value)) },
  remove,
  /** All stored values but those of these keys, as JSON texts. */
  allExcept: (keys: readonly Key[]) => Object.fromEntries(storedNamesExcept(keys).map(name => [name, readText(name) ?? ''])),
  /** Stores values from `allExcept` again, unless there are newer ones. */
  putBack: (texts: Record<string, string>) => {
    for (const name in texts) if (!readText(name)) storeText(name, texts[name] ?? '')
  },
  keepOnly: (kept: readonly Key[]) => storedNamesExcept(kept).forEach(deleteText),
  /** Reads a value and deletes it, so that it is used only once. */
  take: <K extends Key>(key: K) => {
    const value = read(key)
    remove(key)
    return value
  },
}
