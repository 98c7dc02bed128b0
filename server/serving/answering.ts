import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Reply } from '#model/reply.ts'
import { callerName } from '#server/accounts/attempts.ts'
import { callerOf, tokenForm } from '#server/accounts/sessions.ts'
import type { Db } from '#server/data/db.ts'
import { checkBook, checkGuard, type Caller } from '#server/requests/access.ts'
import { refusal, refusalOf } from '#server/requests/answers.ts'
import { readBody } from '#server/requests/body.ts'
import type { Call, Route } from '#server/requests/http.ts'
import { openToPerson, openToStrangers, staffBody, strangersBody, untakenLetters } from '#server/requests/limits.ts'
import { languageOf } from '#server/requests/messages.ts'
import { doOnce } from '#server/requests/repeats.ts'
import type { Services } from '#server/requests/services.ts'
import { takingTurns } from '#server/requests/turns.ts'
import { givenUp, sentAt } from '#server/requests/waited.ts'
import { growing } from '#server/serving/growing.ts'
import { countingHeld } from '#server/serving/held.ts'
import type { startReader } from '#server/serving/reader.ts'
import { receiveFile } from '#server/uploads/pictures.ts'
import { keepNamed } from '#server/uploads/unnamed.ts'

const tokens = new WeakMap<IncomingMessage, string>()

/** Takes the sign-in token off the end of the address, so that routes stay plain and no log line ever holds one. */
export const takeToken = (request: IncomingMessage) => {
  const [path = '', query] = (request.url ?? '').split('?', 2)
  const segments = path.split('/').filter(Boolean)
  const last = segments.at(-1) ?? ''
  if (tokenForm.test(last)) {
    tokens.set(request, last)
    segments.pop()
  }
  return `/${segments.join('/')}${query === undefined ? '' : `?${query}`}`
}

const nobody: Caller = { UserID: 0, StoreID: 0, Role: 2, isMaster: false, roleStr: '' }

const tooOften = refusal('请求太频繁，稍后再试')

const expired: Reply = { ret: 401, Msg: '登录已过期，请重新登录' }

/** What a request takes of the memory while it waits: some for itself, and its body. Pictures go to the disk as they come. */
const roomFor = (headers: IncomingHttpHeaders) =>
  strangersBody + Math.min(staffBody, Number(headers['content-length'] ?? (headers['transfer-encoding'] ? staffBody : 0)))

type Request = FastifyRequest<{ Params: Record<string, string>, Body: Buffer | undefined }>

/** The document or record that a deletion is about, which stands in the address or in what was sent; never the digest of a password. */
const numberIn = ({ params, body }: Request) =>
  Number(/"OrderID":(\d+)/.exec(String(body ?? ''))?.[1] ?? Object.values(params).find(value => /^\d{1,15}$/.test(value)) ?? 0)

/** Answers the requests of a route: who calls, whether he may, and what comes of it. */
export const answering = (db: Db, services: Services, read?: ReturnType<typeof startReader>) => {
  const callers = new WeakMap<IncomingMessage, Caller>()
  const [mayWait, strangersMayWait] = [countingHeld(openToPerson), countingHeld(openToStrangers)]
  const mayHold = countingHeld(untakenLetters)
  const inTurn = takingTurns(1)
  const withinAllowance = growing(db)
  const once = doOnce(db, withinAllowance)
  const dropped = givenUp()

  return (route: Route) => ({
    bodyLimit: 'open' in route ? strangersBody : staffBody,

    /** What is answered and not taken yet stays in memory. Short answers go out in any case: they also tell what was saved. */
    onSend: async ({ raw, ip }: FastifyRequest, reply: FastifyReply, answer: unknown) => {
      const caller = callers.get(raw)
      const isLong = typeof answer === 'string'
        && answer.length > untakenLetters / (caller ? openToPerson / strangersBody : openToStrangers)
      return !isLong || mayHold(callerName({ ...caller ?? nobody, address: ip }), reply.raw, answer.length)
        ? answer
        : JSON.stringify(tooOften)
    },

    /** Nothing more is read of what a stranger sends to an address that isn't open. */
    onRequest: async ({ raw, ip, headers }: FastifyRequest, reply: FastifyReply) => {
      const caller = callerOf(db, tokens.get(raw) ?? '', languageOf(headers['accept-language']))
      const { UserID, StoreID } = caller ?? nobody
      // Whatever the answer will be: some phones tell it only until they get one. Strangers could fill the list, which all shops share.
      if (caller) dropped.hear(headers)
      // The line about the finished request tells who wanted what.
      reply.log = reply.log.child({ route: `${route.method} ${route.path}`, StoreID, UserID })
      const name = callerName({ UserID, address: ip })
      if (!(caller ? mayWait(name, reply.raw, roomFor(headers)) : strangersMayWait(name, reply.raw))) return reply.send(tooOften)
      if (caller) callers.set(raw, caller)
      else if (!('open' in route)) return reply.send(expired)
    },

    handler: async (request: Request, reply: FastifyReply): Promise<Reply | string> => {
      const { params, url, headers, body: received } = request
      const tasks: (() => unknown)[] = []
      const asked = {
        ...callers.get(request.raw) ?? nobody,
        now: new Date(), params, token: tokens.get(request.raw) ?? '', address: request.ip, phone: String(headers.phone ?? ''),
        language: languageOf(headers['accept-language']) ?? 'zh-CN',
      }
      const call: Call = { ...asked, db, services, whenSaved: task => tasks.push(task) }
      try {
        checkGuard(route, call, { store: Number(headers.store ?? 0), book: route.endsBook ? '' : String(headers.book ?? '') })
        if (route.reads && read) {
          reply.type('application/json; charset=utf-8')
          return await read({ ...asked, route: `${route.method} ${route.path}`, raw: received ?? '' }, () => request.socket.destroyed)
        }
        // A picture that comes late changes nothing by itself: it is enough to ask before it is read.
        if (route.file) sentAt(db, headers)
        const file = route.file && await receiveFile(call, request)
        const turn = await inTurn(callerName(call), () => {
          dropped.check(headers)
          if (!route.endsBook) checkBook(db, route, call)
          const at = file ? '' : sentAt(db, headers)
          const raw = received?.toString() ?? ''
          keepNamed(db, raw)
          const body = file || readBody(raw, route.rawText)
          // What waits for something, such as a carrier, leaves the next turn to others.
          const sent = { url, id: headers['request-id'], at, raw, body }
          return { answer: once(call, route, sent, (entry, asked) => withinAllowance(call, () => route.run({ ...call, entry }, asked))) }
        })
        const answer = await turn.answer
        if (route.method === 'DELETE' && [200, 204].includes(answer.ret)) reply.log = reply.log.child({ deleted: numberIn(request) })
        // The answer doesn't wait for them, nor do they change it.
        for (const task of tasks) Promise.try(task).catch(error => request.log.error(error))
        return answer
      } catch (error) {
        const reason = refusalOf(error)
        if (reason) return reason
        request.log.error({ err: error, route: `${route.method} ${route.path}` })
        return { ret: 500, Msg: '服务器出错，请稍后再试' }
      }
    },
  })
}
