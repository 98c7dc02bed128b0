import { openDb } from '#server/data/db.ts'
import { refusalOf } from '#server/requests/answers.ts'
import { readBody } from '#server/requests/body.ts'
import type { Call } from '#server/requests/http.ts'
import type { Services } from '#server/requests/services.ts'
import { domains } from '#server/serving/domains.ts'
import type { Found, Question } from '#server/serving/reader.ts'

const [,, file = ''] = process.argv
const db = openDb(file, { readOnly: true })
const routes = new Map(domains
  .flatMap(domain => domain.routes)
  .filter(({ reads }) => reads)
  .map(route => [`${route.method} ${route.path}`, route]))

const none = (): never => { throw new Error('A request that only reads needs nothing from outside') }
const services: Services = { sendSms: none, company: '', weChatIdentity: none, appKey: '', smsPerMonth: 0, uploads: '', maintenance: none }

const answer = ({ route, raw, ...question }: Question): Found => {
  const call: Call = { ...question, db, services, whenSaved: none }
  try {
    // All figures of an answer are of one moment.
    return { reply: JSON.stringify(db.transaction(() => (routes.get(route) ?? none()).run(call, readBody(raw.toString())))) }
  } catch (error) {
    const refusal = refusalOf(error)
    return refusal ? { reply: JSON.stringify(refusal) } : { error }
  }
}

// The server may have stopped meanwhile: then nobody waits for the answer.
process.on('message', (question: Question) => process.send?.(answer(question), () => {}))
// Who stops the server often means all its processes: this one answers first, and ends with the server.
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => {})
