import type { Reply } from '#model/reply.ts'
import { get } from '#src/datas/http.ts'
import { storage } from '#src/runtime/storage.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'
import { formatTime, getTimeDiff } from '#src/utils/dates.ts'

type ListKey = {
  [K in keyof StorageKeys]: StorageKeys[K] extends readonly object[] ? K : never
}[keyof StorageKeys]

type StampKey = 'getProductListTime' | 'getCustomerListTime'

/** Minutes for which a list with a stamp is trusted. */
const trusted = 10

const isFresh = (stamp?: StampKey) => {
  if (!stamp) return true
  const read = storage.get(stamp)
  return read !== undefined && getTimeDiff(read, formatTime()) < trusted
}

/** Who works on the phone, and in which store. */
const workplace = () => {
  const { UserID, StoreID } = storage.get('loginInfo') ?? {}
  return `${UserID} ${StoreID}`
}

/** What is asked from here on is for whoever works on the phone now: tells whether he still does, and in the same store. */
export const createSessionCheck = () => {
  const place = workplace()
  return () => place === workplace()
}

/** Keeps the list that a call answers for whoever asked. An empty one is not kept, so that the next read asks again. */
export const keeping = async <K extends ListKey>(key: K, call: Promise<Reply<StorageKeys[K]>>) => {
  const isStillHere = createSessionCheck()
  const reply = await call
  if (reply.ret === 200 && reply.Data?.length && isStillHere()) storage.set(key, reply.Data)
  return reply
}

/** A write that makes the phone's copy of a list untrue. */
export const dropping = async <T>(key: ListKey, call: Promise<Reply<T>>) => {
  const reply = await call
  storage.remove(key)
  return reply
}

/** Reads a list from the phone while it may be trusted, else, or when `force` is set, from the server. */
export const cachedRead = <K extends ListKey>(key: K, path: string, stamp?: StampKey) =>
  async (force = false): Promise<Reply<StorageKeys[K]>> => {
    const kept = storage.get(key)
    if (!force && kept?.length && isFresh(stamp)) return { ret: 200, Data: kept }
    const reply = await keeping(key, get<StorageKeys[K]>(path))
    if (stamp && reply.ret === 200 && reply.Data?.length) storage.set(stamp, formatTime())
    return reply
  }
