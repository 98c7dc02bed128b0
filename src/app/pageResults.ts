import { navigateTo, onShow } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'

/**
 * Opens a page that returns a result: it stores the result under `key`, and `onPageResult` takes it. `initialValue` is for
 * the opened page to start with. An older result that no page has taken is dropped.
 */
export const openForResult = <K extends keyof StorageKeys>(key: K, url: Url, initialValue?: StorageKeys[K]) => {
  if (initialValue === undefined) storage.remove(key)
  else storage.set(key, initialValue)
  navigateTo(url)
}

/** Runs `take` with the result of another page, as soon as this page is shown again. */
export const onPageResult = <K extends keyof StorageKeys>(key: K, take: (answer: StorageKeys[K]) => unknown) => onShow(() => {
  const result = storage.take(key)
  if (result !== undefined) take(result)
})
