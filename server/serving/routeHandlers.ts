import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Reply } from '#model/reply.ts'
import { callerKey } from '#server/accounts/rateLimits.ts'
import { findCaller, tokenFormat } from '#server/accounts/sessions.ts'
import type { Db } from '#server/data/db.ts'
import { checkBookUnchanged, checkAccess, type Caller } from '#server/requests/access.ts'
import { refusal, refusalForError } from '#server/requests/replies.ts'
import { readBody } from '#server/requests/body.ts'
import type { Call, Route } from '#server/requests/http.ts'
import { maxWaitingBytesPerUser, maxWaitingPublicRequests, maxStaffBodySize, maxPublicBodySize, maxUnreadReplyLength } from '#server/requests/limits.ts'
import { findSupportedLanguage } from '#server/requests/smsTexts.ts'
import { runIdempotent } from '#server/requests/idempotency.ts'
import type { Services } from '#server/requests/services.ts'
import { createFairQueue } from '#server/requests/fairQueue.ts'
import { trackAbandonedTries, checkedSendTime } from '#server/requests/expiredRequests.ts'
import { createDiskQuota } from '#server/serving/diskQuota.ts'
import { createMemoryQuota } from '#server/serving/memoryQuota.ts'
import type { startReader } from '#server/serving/reader.ts'
import { receiveFile } from '#server/uploads/pictures.ts'
import { keepSentPictures } from '#server/uploads/unusedPictures.ts'

const tokens = new WeakMap<IncomingMessage, string>()

/** Takes the sign-in token off the end of the address, so that routes stay plain and no log line ever holds one. */
export const moveTokenOutOfUrl = (request: IncomingMessage) => {
  const [path = '', query] = (request.url ?? '').split('?', 2)
  const segments = path.split('/').filter(Boolean)
  const last = segments.at(-1) ?? ''
  if (tokenFormat.test(last)) {
    tokens.set(request, last)
    segments.pop()
  }
  return `/${segments.join('/')}${query === undefined ? '' : `?${query}`}`
}

const anonymousCaller: Caller = { UserID: 0, StoreID: 0, Role: 2, isMaster: false, roleStr: '' }

const tooManyRequests = refusal('请求太频繁，稍后再试')

const sessionExpired: Reply = { ret: 401, Msg: '登录已过期，请重新登录' }

/** What a request takes of the memory while it waits: some for itself, and its body. Pictures go to the disk as they come. */
const estimateMemory = (headers: IncomingHttpHeaders) =>
  maxPublicBodySize + Math.min(maxStaffBodySize, Number(headers['content-length'] ?? (headers['transfer-encoding'] ? maxStaffBodySize : 0)))

type Request = FastifyRequest<{ Params: Record<string, string>, Body: Buffer | undefined }>

/** The document or record that a deletion is about, which stands in the address or in what was sent; never the digest of a password. */
const findDeletedID = ({ params, body }: Request) =>
  Number(/"OrderID":(\d+)/.exec(String(body ?? ''))?.[1] ?? Object.values(params).find(value => /^\d{1,15}$/.test(value)) ?? 0)

/** Answers the requests of a route: who calls, whether he may, and what comes of it. */
export const createRouteHandlers = (db: Db, services: Services, read?: ReturnType<typeof startReader>) => {
  const callers = new WeakMap<IncomingMessage, Caller>()
  const [mayWait, strangersMayWait] = [createMemoryQuota(maxWaitingBytesPerUser), createMemoryQuota(maxWaitingPublicRequests)]
  const mayHoldReply = createMemoryQuota(maxUnreadReplyLength)
  const inTurn = createFairQueue(1)
  const runWithinDiskQuota = createDiskQuota(db)
  const runOnce = runIdempotent(db, runWithinDiskQuota)
  const abandonedTries = trackAbandonedTries()

  return (route: Route) => ({
    bodyLimit: 'open' in route ? maxPublicBodySize : maxStaffBodySize,

    /** What is answered and not taken yet stays in memory. Short answers go out in any case: they also tell what was saved. */
    onSend: async ({ raw, ip }: FastifyRequest, reply: FastifyReply, answer: unknown) => {
      const caller = callers.get(raw)
      const isLong = typeof answer === 'string'
        && answer.length > maxUnreadReplyLength / (caller ? maxWaitingBytesPerUser / maxPublicBodySize : maxWaitingPublicRequests)
      return !isLong || mayHoldReply(callerKey({ ...caller ?? anonymousCaller, callerIP: ip }), reply.raw, answer.length)
        ? answer
        : JSON.stringify(tooManyRequests)
    },

    /** Nothing more is read of what a stranger sends to an address that isn't open. */
    onRequest: async ({ raw, ip, headers }: FastifyRequest, reply: FastifyReply) => {
      const caller = findCaller(db, tokens.get(raw) ?? '', findSupportedLanguage(headers['accept-language']))
      const { UserID, StoreID } = caller ?? anonymousCaller
      // Whatever the answer will be: some phones tell it only until they get one. Strangers could fill the list, which all shops share.
      if (caller) abandonedTries.remember(headers)
      // The line about the finished request tells who wanted what.
      reply.log = reply.log.child({ route: `${route.method} ${route.path}`, StoreID, UserID })
      const name = callerKey({ UserID, callerIP: ip })
      if (!(caller ? mayWait(name, reply.raw, estimateMemory(headers)) : strangersMayWait(name, reply.raw))) {
        return reply.send(tooManyRequests)
      }
      if (caller) callers.set(raw, caller)
      else if (!('open' in route)) return reply.send(sessionExpired)
    },

    handler: async (request: Request, reply: FastifyReply): Promise<Reply | string> => {
      const { params, url, headers, body: received } = request
      const tasks: (() => unknown)[] = []
      const asked = {
        ...callers.get(request.raw) ?? anonymousCaller,
        now: new Date(), params, token: tokens.get(request.raw) ?? '', callerIP: request.ip, phoneSecret: String(headers.phone ?? ''),
        language: findSupportedLanguage(headers['accept-language']) ?? 'zh-CN',
      }
      const call: Call = { ...asked, db, services, whenSaved: task => tasks.push(task) }
      try {
        checkAccess(route, call, { store: Number(headers.store ?? 0), book: route.startsNewBook ? '' : String(headers.book ?? '') })
        if (route.isSlowRead && read) {
          reply.type('application/json; charset=utf-8')
          return await read({ ...asked, route: `${route.method} ${route.path}`, raw: received ?? '' }, () => request.socket.destroyed)
        }
        // A picture that comes late changes nothing by itself: it is enough to ask before it is read.
        if (route.takesFile) checkedSendTime(db, headers)
        const file = route.takesFile && await receiveFile(call, request)
        const turn = await inTurn(callerKey(call), () => {
          abandonedTries.check(headers)
          if (!route.startsNewBook) checkBookUnchanged(db, route, call)
          const sendTime = file ? '' : checkedSendTime(db, headers)
          const raw = received?.toString() ?? ''
          keepSentPictures(db, raw)
          const body = file || readBody(raw, route.rawText)
          // What waits for something, such as a carrier, leaves the next turn to others.
          const sent = { url, id: headers['request-id'], at: sendTime, raw, body }
          return {
            answer: runOnce(
              call, route, sent, (entry, asked) => runWithinDiskQuota(call, () => route.run({ ...call, submission: entry }, asked)),
            ),
          }
        })
        const answer = await turn.answer
        if (route.method === 'DELETE' && [200, 204].includes(answer.ret)) reply.log = reply.log.child({ deleted: findDeletedID(request) })
        // The answer doesn't wait for them, nor do they change it.
        for (const task of tasks) Promise.try(task).catch(error => request.log.error(error))
        return answer
      } catch (error) {
        const reason = refusalForError(error)
        if (reason) return reason
        request.log.error({ err: error, route: `${route.method} ${route.path}` })
        return { ret: 500, Msg: '服务器出错，请稍后再试' }
      }
    },
  })
}
