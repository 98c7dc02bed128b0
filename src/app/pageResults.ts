import { navigateTo, onShow } from '#src/runtime/pages.ts'
import type { Url } from '#src/runtime/routes.ts'
import { storage } from '#src/runtime/storage.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'

/** Opens a page that answers under a key of the storage. It may start from something; an answer that nobody took is dropped. */
export const openForResult = <K extends keyof StorageKeys>(key: K, url: Url, initialValue?: StorageKeys[K]) => {
  if (initialValue === undefined) storage.remove(key)
  else storage.set(key, initialValue)
  navigateTo(url)
}

/** Takes what another page has answered, as soon as this one is seen again. */
export const onPageResult = <K extends keyof StorageKeys>(key: K, take: (answer: StorageKeys[K]) => unknown) => onShow(() => {
  const answer = storage.take(key)
  if (answer !== undefined) take(answer)
})
