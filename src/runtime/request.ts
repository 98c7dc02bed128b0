import { dataSetID } from '#model/dataSet.ts'
import { requestExpired } from '#model/requestExpired.ts'
import { requestTimeout, fileTimeout } from '#src/runtime/settings.ts'
import { currentLanguageTag } from '#src/runtime/translate.ts'
import { updateServerTime, serverNow } from '#src/utils/clock.ts'
import { newID } from '#src/utils/newID.ts'

/**
 * The store that the phone shows, and the mark of its data: the server does nothing in another one,
 * nor in data that were deleted since.
 */
interface ShownStore { StoreID: number, Book: string }

interface Call {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  url: string
  body?: string
  /** The id of a request that changes something. Sent again after a lost answer it keeps its id, and the server does it only once. */
  id?: string
  /** Whoever asks for it makes it anew once the phone has heard the server's clock: its date may be another. */
  callerRetries?: boolean
  /** The secret by which the server knows this phone again. */
  phone?: string
  shown?: ShownStore
}

/** How often something is sent at most until the server and the phone agree on the time. */
const maxTries = 3

/**
 * Tries that got no answer though the phone would have waited longer, and until when. The line may still bring them to the server after
 * their person was told: until then all requests name them, since the server doesn't hear it from every one.
 */
const abandonedTries = new Map<string, number>()

const listAbandonedTries = () => {
  for (const [name, until] of abandonedTries) if (serverNow() >= until) abandonedTries.delete(name)
  return [...abandonedTries.keys()].join()
}

/** Resolves to the answer's JSON; to nothing when no answer came or it is not JSON. */
const send = async (url: string, init: RequestInit, headers: Record<string, string>, timeout: number, tryNumber = 1): Promise<unknown> => {
  const [startedAt, until, tryID, abandoned] = [Date.now(), serverNow() + timeout, newID(), listAbandonedTries()]
  const tryHeaders = { sent: String(serverNow()), until: String(until), try: tryID, ...abandoned && { 'given-up': abandoned } }
  try {
    const answer = await fetch(url, {
      ...init,
      headers: { 'accept-language': currentLanguageTag(), ...headers, ...tryHeaders },
      signal: AbortSignal.timeout(timeout),
    })
    updateServerTime(Number(answer.headers.get('time')), startedAt)
    const reply: unknown = await answer.json()
    return isLate(reply) && tryNumber < maxTries ? await send(url, init, headers, timeout, tryNumber + 1) : reply
  } catch {
    if (init.method !== 'GET') abandonedTries.set(tryID, until)
    return undefined
  }
}

const isLate = (reply: unknown) => typeof reply === 'object' && reply !== null && 'ret' in reply && reply.ret === requestExpired

const storeHeaders = (shown?: ShownStore): Record<string, string> =>
  shown?.StoreID ? { store: String(shown.StoreID), book: dataSetID(shown.Book) } : {}

/** A long document is given a millisecond more for each letter: it takes that long on the slowest lines. */
export const request = ({ method, url, body = '', id, callerRetries, phone, shown }: Call) => send(url, { method, body: body || undefined }, {
  ...body && { 'content-type': 'application/json' }, ...id && { 'request-id': id }, ...phone && { phone }, ...storeHeaders(shown),
}, Math.min(requestTimeout + body.length, fileTimeout), callerRetries ? maxTries : 1)

/** Sends one file as the form field "file". */
export const upload = (url: string, file: Blob, name: string, shown?: ShownStore) => {
  const form = new FormData()
  form.append('file', file, name)
  return send(url, { method: 'POST', body: form }, storeHeaders(shown), fileTimeout)
}
