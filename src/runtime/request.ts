import { bookName } from '#model/book.ts'
import { late } from '#model/late.ts'
import { requestTimeout, fileTimeout } from '#src/runtime/settings.ts'
import { spokenTag } from '#src/runtime/translate.ts'
import { hearTime, serverNow } from '#src/utils/clock.ts'
import { newID } from '#src/utils/newID.ts'

/**
 * The store that the phone shows, and the mark of its data: the server does nothing in another one,
 * nor in data that were deleted since.
 */
interface Shown { StoreID: number, Book: string }

interface Call {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  url: string
  body?: string
  /** The id of a request that changes something. Sent again after a lost answer it keeps its id, and the server does it only once. */
  id?: string
  /** Whoever asks for it makes it anew once the phone has heard the server's clock: its date may be another. */
  isRenewed?: boolean
  /** The secret by which the server knows this phone again. */
  phone?: string
  shown?: Shown
}

/** How often something is sent at most until the server and the phone agree on the time. */
const mostTimes = 3

/**
 * Tries that got no answer though the phone would have waited longer, and until when. The line may still bring them to the server after
 * their person was told: until then all requests name them, since the server doesn't hear it from every one.
 */
const givenUp = new Map<string, number>()

const nameGivenUp = () => {
  for (const [name, until] of givenUp) if (serverNow() >= until) givenUp.delete(name)
  return [...givenUp.keys()].join()
}

/** Resolves to the answer's JSON; to nothing when no answer came or it is not JSON. */
const send = async (url: string, init: RequestInit, headers: Record<string, string>, timeout: number, time = 1): Promise<unknown> => {
  const [clock, until, name, named] = [Date.now(), serverNow() + timeout, newID(), nameGivenUp()]
  const told = { sent: String(serverNow()), until: String(until), try: name, ...named && { 'given-up': named } }
  try {
    const answer = await fetch(url, {
      ...init,
      headers: { 'accept-language': spokenTag(), ...headers, ...told },
      signal: AbortSignal.timeout(timeout),
    })
    hearTime(Number(answer.headers.get('time')), clock)
    const reply: unknown = await answer.json()
    return isLate(reply) && time < mostTimes ? await send(url, init, headers, timeout, time + 1) : reply
  } catch {
    if (init.method !== 'GET') givenUp.set(name, until)
    return undefined
  }
}

const isLate = (reply: unknown) => typeof reply === 'object' && reply !== null && 'ret' in reply && reply.ret === late

const naming = (shown?: Shown): Record<string, string> => shown?.StoreID ? { store: String(shown.StoreID), book: bookName(shown.Book) } : {}

/** A long document is given a millisecond more for each letter: it takes that long on the slowest lines. */
export const request = ({ method, url, body = '', id, isRenewed, phone, shown }: Call) => send(url, { method, body: body || undefined }, {
  ...body && { 'content-type': 'application/json' }, ...id && { 'request-id': id }, ...phone && { phone }, ...naming(shown),
}, Math.min(requestTimeout + body.length, fileTimeout), isRenewed ? mostTimes : 1)

/** Sends one file as the form field "file". */
export const upload = (url: string, file: Blob, name: string, shown?: Shown) => {
  const form = new FormData()
  form.append('file', file, name)
  return send(url, { method: 'POST', body: form }, naming(shown), fileTimeout)
}
