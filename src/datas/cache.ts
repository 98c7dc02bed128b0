import type { Reply } from '#model/reply.ts'
import { get } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'
import { formatTime, getTimeDiff } from '#src/utils/dates.ts'

type ListKey = {
  [K in keyof StorageKeys]: StorageKeys[K] extends readonly object[] ? K : never
}[keyof StorageKeys]

type ReadTimeKey = 'getProductListTime' | 'getCustomerListTime'

/** Minutes for which a stored list with a time stamp counts as up to date. */
const maxMinutes = 10

const isListFresh = (readTimeKey?: ReadTimeKey) => {
  if (!readTimeKey) return true
  const read = storage.get(readTimeKey)
  return read !== undefined && getTimeDiff(read, formatTime()) < maxMinutes
}

/** Identifies the signed-in user and their store. */
const currentUserAndStore = () => {
  const { UserID, StoreID } = storage.get('loginInfo') ?? {}
  return `${UserID} ${StoreID}`
}

/** Returns a function that tells whether the same user is still signed in, and in the same store. */
export const createSameSessionCheck = () => {
  const before = currentUserAndStore()
  return () => before === currentUserAndStore()
}

/**
 * Stores the list that a request returns, unless another user has signed in meanwhile. An empty list isn't stored, so that
 * the next read asks the server again.
 */
export const fetchAndStore = async <K extends ListKey>(key: K, call: Promise<Reply<StorageKeys[K]>>) => {
  const isSameSession = createSameSessionCheck()
  const reply = await call
  if (reply.ret === 200 && reply.Data?.length && isSameSession()) storage.set(key, reply.Data)
  return reply
}

/** Sends a change, then deletes the phone's copy of the list, which is now outdated. */
export const sendAndDropCache = async <T>(key: ListKey, call: Promise<Reply<T>>) => {
  const reply = await call
  storage.remove(key)
  return reply
}

/** Reads a list from the phone if it is up to date, otherwise from the server. With `force` always from the server. */
export const createCachedRead = <K extends ListKey>(key: K, path: string, readTimeKey?: ReadTimeKey) =>
  async (force = false): Promise<Reply<StorageKeys[K]>> => {
    const kept = storage.get(key)
    if (!force && kept?.length && isListFresh(readTimeKey)) return { ret: 200, Data: kept }
    const reply = await fetchAndStore(key, get<StorageKeys[K]>(path))
    if (readTimeKey && reply.ret === 200 && reply.Data?.length) storage.set(readTimeKey, formatTime())
    return reply
  }
