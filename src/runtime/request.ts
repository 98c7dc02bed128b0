import { dataSetID } from '#model/dataSet.ts'
import { requestExpired } from '#model/requestExpired.ts'
import { requestTimeout, fileTimeout } from '#src/runtime/settings.ts'
import { currentLanguageTag } from '#src/runtime/translate.ts'
import { updateServerTime, serverNow } from '#src/utils/clock.ts'
import { newID } from '#src/utils/newID.ts'

/**
 * The store that the page shows, and its data set. The server refuses a request if it would change another store, or data
 * that are deleted by now.
 */
interface ShownStore { StoreID: number, Book: string }

interface Call {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  url: string
  body?: string
  /**
   * For requests that change something. After a lost reply the request is sent again with the same id, so that the server
   * does it only once.
   */
  id?: string
  /** Whether the caller repeats a request that was refused because the phone's clock was wrong. It may have to correct the date in it. */
  callerRetries?: boolean
  /** The secret by which the server recognises this phone. */
  phone?: string
  shown?: ShownStore
}

/** If the phone's clock is wrong, the server refuses the request and sends the right time. The request is sent this often at most. */
const maxTries = 3

/**
 * Requests that failed before their timeout, with the end of that timeout. They may still reach the server after the user
 * was told that there was no reply. So until then each new request lists them, and the server ignores them. One new request
 * is not enough, since the server only accepts the list from signed-in users.
 */
const abandonedTries = new Map<string, number>()

const joinAbandonedTryIDs = () => {
  for (const [name, until] of abandonedTries) if (serverNow() >= until) abandonedTries.delete(name)
  return [...abandonedTries.keys()].join()
}

/** Resolves to the reply's JSON; to `undefined` if there is no reply or it isn't JSON. */
const sendAndRetryIfExpired = async (
  url: string, init: RequestInit, headers: Record<string, string>, timeout: number, tryNumber = 1,
): Promise<unknown> => {
  const [startedAt, until, tryID, abandoned] = [Date.now(), serverNow() + timeout, newID(), joinAbandonedTryIDs()]
  const tryHeaders = { sent: String(serverNow()), until: String(until), try: tryID, ...abandoned && { 'given-up': abandoned } }
  try {
    const answer = await fetch(url, {
      ...init,
      headers: { 'accept-language': currentLanguageTag(), ...headers, ...tryHeaders },
      signal: AbortSignal.timeout(timeout),
    })
    updateServerTime(Number(answer.headers.get('time')), startedAt)
    const reply: unknown = await answer.json()
    return isExpired(reply) && tryNumber < maxTries ? await sendAndRetryIfExpired(url, init, headers, timeout, tryNumber + 1) : reply
  } catch {
    if (init.method !== 'GET') abandonedTries.set(tryID, until)
    return undefined
  }
}

const isExpired = (reply: unknown) => typeof reply === 'object' && reply !== null && 'ret' in reply && reply.ret === requestExpired

const headersForStore = (shown?: ShownStore): Record<string, string> =>
  shown?.StoreID ? { store: String(shown.StoreID), book: dataSetID(shown.Book) } : {}

/** The timeout grows by a millisecond for each character of the body: long documents take that long on the slowest networks. */
export const request = ({ method, url, body = '', id, callerRetries, phone, shown }: Call) => sendAndRetryIfExpired(url, { method, body: body || undefined }, {
  ...body && { 'content-type': 'application/json' }, ...id && { 'request-id': id }, ...phone && { phone }, ...headersForStore(shown),
}, Math.min(requestTimeout + body.length, fileTimeout), callerRetries ? maxTries : 1)

/** Sends one file as the form field "file". */
export const upload = (url: string, file: Blob, name: string, shown?: ShownStore) => {
  const form = new FormData()
  form.append('file', file, name)
  return sendAndRetryIfExpired(url, { method: 'POST', body: form }, headersForStore(shown), fileTimeout)
}
