import { openDb, ReadLimitError } from '#server/data/db.ts'
import { maxReadLength } from '#server/requests/limits.ts'
import { refusalForError } from '#server/requests/replies.ts'
import { parseJsonOrText } from '#server/requests/body.ts'
import type { Call } from '#server/requests/http.ts'
import type { Services } from '#server/requests/services.ts'
import { domains } from '#server/serving/domains.ts'
import type { ReadResult, ReadRequest } from '#server/serving/reader.ts'

const [,, file = ''] = process.argv
const db = openDb(file, { readOnly: true })
const routes = new Map(domains
  .flatMap(domain => domain.routes)
  .filter(({ isSlowRead }) => isSlowRead)
  .map(route => [`${route.method} ${route.path}`, route]))

const throwUnavailable = (): never => { throw new Error('A request that only reads needs nothing from outside') }
const services: Services = { sendSms: throwUnavailable, company: '', weChatIdentity: throwUnavailable, appKey: '', smsPerMonth: 0, uploads: '', maintenance: throwUnavailable }

const runRequest = ({ route, raw, ...caller }: ReadRequest): ReadResult => {
  const call: Call = { ...caller, db, services, whenSaved: throwUnavailable }
  try {
    // In a transaction, so that all figures of a reply are from the same moment.
    const reply = JSON.stringify(db.transaction(() => (routes.get(route) ?? throwUnavailable()).run(call, parseJsonOrText(raw.toString()))))
    // The reply passes through the server's memory.
    if (reply.length > maxReadLength) throw new ReadLimitError()
    return { reply }
  } catch (error) {
    const refusal = refusalForError(error)
    return refusal ? { reply: JSON.stringify(refusal) } : { error }
  }
}

// The empty function ignores the error if the server has stopped and can't receive the reply.
process.on('message', (request: ReadRequest) => process.send?.(runRequest(request), () => {}))
// A signal to stop the server often reaches all its processes. This one ignores it: it finishes its reply, and ends when the server does.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
