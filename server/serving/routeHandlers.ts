import type { IncomingHttpHeaders, IncomingMessage } from 'node:http'
import type { FastifyReply, FastifyRequest } from 'fastify'
import type { Reply } from '#model/reply.ts'
import { callerKey } from '#server/accounts/rateLimits.ts'
import { findCaller, tokenFormat } from '#server/accounts/sessions.ts'
import type { Db } from '#server/data/db.ts'
import { checkDataSetUnchanged, checkAccess, type Caller } from '#server/requests/access.ts'
import { refusal, refusalForError } from '#server/requests/replies.ts'
import { parseJsonOrText } from '#server/requests/body.ts'
import type { Call, Route } from '#server/requests/http.ts'
import { maxWaitingBytesPerUser, maxWaitingPublicRequests, maxStaffBodySize, maxPublicBodySize, maxReadLength, maxUnreadReplyLength } from '#server/requests/limits.ts'
import { findSupportedLanguage } from '#server/requests/smsTexts.ts'
import { createIdempotentRunner } from '#server/requests/idempotency.ts'
import type { Services } from '#server/requests/services.ts'
import { createFairQueue } from '#server/requests/fairQueue.ts'
import { createAbandonedTryTracker, requireValidSendTime } from '#server/requests/expiredRequests.ts'
import { createDiskQuotaRunner } from '#server/serving/diskQuota.ts'
import { createMemoryQuota } from '#server/serving/memoryQuota.ts'
import type { createSlowReadRunner } from '#server/serving/reader.ts'
import { receiveFile } from '#server/uploads/pictures.ts'
import { postponePictureDeletion } from '#server/uploads/unusedPictures.ts'

const tokens = new WeakMap<IncomingMessage, string>()

/** Removes the sign-in token from the end of the URL. Routes don't need to mention it, and it never gets into the log. */
export const rewriteUrlWithoutToken = (request: IncomingMessage): string => {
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

/**
 * The memory that a request uses while it waits: a fixed amount and its body. A picture counts for `maxStaffBodySize` at most,
 * because it is written to the disk as it arrives.
 */
const estimateMemory = (headers: IncomingHttpHeaders) =>
  maxPublicBodySize + Math.min(maxStaffBodySize, Number(headers['content-length'] ?? (headers['transfer-encoding'] ? maxStaffBodySize : 0)))

type Request = FastifyRequest<{ Params: Record<string, string>, Body: Buffer | undefined }>

/** The id of the deleted document or record, from the URL or the body, for the log. Only digits, so never the digest of a password. */
const findDeletedID = ({ params, body }: Request) =>
  Number(/"OrderID":(\d+)/.exec(String(body ?? ''))?.[1] ?? Object.values(params).find(value => /^\d{1,15}$/.test(value)) ?? 0)

/** Returns a function that creates the handlers of a route. They identify the caller, check rights and limits, and run the route. */
export const createRouteHandlerFactory = (db: Db, services: Services, read?: ReturnType<typeof createSlowReadRunner>) => {
  const callers = new WeakMap<IncomingMessage, Caller>()
  const [mayWait, strangersMayWait] = [createMemoryQuota(maxWaitingBytesPerUser), createMemoryQuota(maxWaitingPublicRequests)]
  const mayHoldReply = createMemoryQuota(maxUnreadReplyLength)
  const inTurn = createFairQueue(1)
  const runWithinDiskQuota = createDiskQuotaRunner(db)
  const runOnce = createIdempotentRunner(db, runWithinDiskQuota)
  const abandonedTries = createAbandonedTryTracker()

  return (route: Route) => ({
    bodyLimit: 'open' in route ? maxPublicBodySize : maxStaffBodySize,

    /**
     * A reply stays in memory until the phone has received it, so long replies are limited. Short ones are always sent: they
     * also say what was saved.
     */
    onSend: async ({ raw, ip }: FastifyRequest, reply: FastifyReply, body: unknown) => {
      const caller = callers.get(raw)
      const isLong = typeof body === 'string'
        && body.length > maxUnreadReplyLength / (caller ? maxWaitingBytesPerUser / maxPublicBodySize : maxWaitingPublicRequests)
      if (!isLong) return body
      // Somebody may have filled a list until it is longer than the limit. All callers share the memory for one such reply.
      const holder = body.length > maxUnreadReplyLength ? 'longest replies' : callerKey({ ...caller ?? anonymousCaller, callerIP: ip })
      return mayHoldReply(holder, reply.raw, body.length) ? body : JSON.stringify(tooManyRequests)
    },

    /** Runs before the body is read, so nothing more is read from a caller who needs a sign-in and has none. */
    onRequest: async ({ raw, ip, headers }: FastifyRequest, reply: FastifyReply) => {
      // The client has disconnected already, and its address is no longer known.
      if (!ip) return reply.send(tooManyRequests)
      const caller = findCaller(db, tokens.get(raw) ?? '', findSupportedLanguage(headers['accept-language']))
      const { UserID, StoreID } = caller ?? anonymousCaller
      // The failed tries are remembered even if this request is refused: some phones name them only until they get a reply.
      // Callers without a sign-in are ignored: they could fill the list, which all stores share.
      if (caller) abandonedTries.remember(headers)
      // Adds the endpoint and the caller to the log line that reports the finished request.
      reply.log = reply.log.child({ route: `${route.method} ${route.path}`, StoreID, UserID })
      const key = callerKey({ UserID, callerIP: ip })
      if (!(caller ? mayWait(key, reply.raw, estimateMemory(headers)) : strangersMayWait(key, reply.raw))) {
        return reply.send(tooManyRequests)
      }
      if (caller) callers.set(raw, caller)
      else if (!('open' in route)) return reply.send(sessionExpired)
    },

    handler: async (request: Request, reply: FastifyReply): Promise<Reply | string> => {
      const { params, url, headers, body: rawBody } = request
      const tasks: (() => unknown)[] = []
      const callData = {
        ...callers.get(request.raw) ?? anonymousCaller,
        now: new Date(), params, token: tokens.get(request.raw) ?? '', callerIP: request.ip, phoneSecret: String(headers.phone ?? ''),
        language: findSupportedLanguage(headers['accept-language']) ?? 'zh-CN',
      }
      const call: Call = { ...callData, db, services, whenSaved: task => tasks.push(task) }
      try {
        checkAccess(route, call, { store: Number(headers.store ?? 0), book: route.startsNewDataSet ? '' : String(headers.book ?? '') })
        if (route.isSlowRead && read) {
          reply.type('application/json; charset=utf-8')
          return await read({ ...callData, route: `${route.method} ${route.path}`, raw: rawBody ?? '' }, () => request.socket.destroyed)
        }
        // The send time of an upload is checked before the file arrives. Afterwards, when other requests are checked, it doesn't
        // matter any more: a picture alone changes no record.
        if (route.takesFile) requireValidSendTime(db, headers)
        const file = route.takesFile && await receiveFile(call, request)
        const turn = await inTurn(callerKey(call), () => {
          abandonedTries.check(headers)
          if (!route.startsNewDataSet) checkDataSetUnchanged(db, route, call)
          const sendTime = file ? '' : requireValidSendTime(db, headers)
          const raw = rawBody?.toString() ?? ''
          postponePictureDeletion(db, raw)
          const body = file || parseJsonOrText(raw, route.rawText)
          const sent = { url, id: headers['request-id'], at: sendTime, raw, body }
          // Async handlers return a promise. Inside an object it isn't awaited here, so the next turn can begin.
          return {
            pendingReply: runOnce(
              call, route, sent,
              (submission, rebasedBody) =>
                runWithinDiskQuota(call, () => db.limitReads(maxReadLength, () => route.run({ ...call, submission }, rebasedBody))),
            ),
          }
        })
        const result = await turn.pendingReply
        if (route.method === 'DELETE' && [200, 204].includes(result.ret)) reply.log = reply.log.child({ deleted: findDeletedID(request) })
        // The reply doesn't wait for these tasks, and their errors don't change it.
        for (const task of tasks) Promise.try(task).catch(error => request.log.error(error))
        return result
      } catch (error) {
        const reason = refusalForError(error)
        if (reason) return reason
        request.log.error({ err: error, route: `${route.method} ${route.path}` })
        return { ret: 500, Msg: '服务器出错，请稍后再试' }
      }
    },
  })
}
