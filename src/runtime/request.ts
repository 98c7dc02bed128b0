import { requestTimeout, fileTimeout } from '#src/runtime/settings.ts'

export interface Call {
  method: 'GET' | 'POST' | 'PUT' | 'DELETE'
  url: string
  body?: string
  /** The id of a request that changes something. Sent again after a lost answer it keeps its id, and the server does it only once. */
  id?: string
  /** The secret by which the server knows this phone again. */
  phone?: string
  /** The store that the phone shows: the server does nothing in another one. */
  store?: number
}

/** Resolves to the answer's JSON; to nothing when no answer came or it is not JSON. */
const send = async (url: string, init: RequestInit, timeout: number): Promise<unknown> => {
  try {
    const answer = await fetch(url, { ...init, signal: AbortSignal.timeout(timeout) })
    return await answer.json()
  } catch {
    return undefined
  }
}

const naming = (store?: number) => store ? { store: String(store) } : undefined

export const request = ({ method, url, body, id, phone, store }: Call) => send(url, {
  method,
  body,
  headers: { ...body && { 'content-type': 'application/json' }, ...id && { 'request-id': id }, ...phone && { phone }, ...naming(store) },
}, requestTimeout)

/** Sends one file as the form field "file". */
export const upload = (url: string, file: Blob, name: string, store?: number) => {
  const form = new FormData()
  form.append('file', file, name)
  return send(url, { method: 'POST', body: form, headers: naming(store) }, fileTimeout)
}
