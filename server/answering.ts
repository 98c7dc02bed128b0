import type { FastifyReply, FastifyRequest } from 'fastify'
import type { IncomingMessage } from 'node:http'
import type { Reply } from '#model/reply.ts'
import { checkGuard } from '#server/access.ts'
import { callerOf, tokenForm, type Caller } from '#server/accounts/sessions.ts'
import { refusalOf, refuse } from '#server/answers.ts'
import { readBody } from '#server/body.ts'
import type { Db } from '#server/db.ts'
import { storeSeeds } from '#server/domains.ts'
import type { Call, Route } from '#server/http.ts'
import type { startReader } from '#server/reader.ts'
import { doOnce } from '#server/repeats.ts'
import type { Services } from '#server/services.ts'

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

const expired: Reply = { ret: 401, Msg: '登录已过期，请重新登录' }

/** How much a request may carry: strangers a few fields, staff a document of 500 lines, and pictures straight from the camera. */
export const strangersBody = 2 ** 14
const staffBody = 2 ** 19
const largestFile = 20 * 2 ** 20

const readFile = async (request: FastifyRequest) => {
  if (!request.isMultipart()) refuse('请选择图片文件')
  const part = await request.file({ limits: { fileSize: largestFile, files: 1, fields: 0, parts: 1 }, throwFileSizeLimit: false })
  const content = await part?.toBuffer()
  return part?.file.truncated ? refuse('文件太大，最多20M') : content
}

type Request = FastifyRequest<{ Params: Record<string, string>, Body: string | undefined }>

/** Answers the requests of a route: who calls, whether he may, and what comes of it. */
export const answering = (db: Db, services: Services, read?: ReturnType<typeof startReader>) => {
  const once = doOnce(db)
  const callers = new WeakMap<IncomingMessage, Caller>()

  return (route: Route) => ({
    bodyLimit: 'open' in route ? strangersBody : staffBody,

    /** Nothing more is read of what a stranger sends to an address that isn't open. */
    onRequest: async ({ raw }: FastifyRequest, reply: FastifyReply) => {
      const caller = callerOf(db, tokens.get(raw) ?? '')
      if (caller) callers.set(raw, caller)
      else if (!('open' in route)) return reply.send(expired)
    },

    handler: async (request: Request, reply: FastifyReply): Promise<Reply | string> => {
      const { params, url, headers, body: raw = '' } = request
      const tasks: (() => unknown)[] = []
      const asked = {
        ...callers.get(request.raw) ?? nobody,
        now: new Date(), params, token: tokens.get(request.raw) ?? '', address: request.ip, phone: String(headers.phone ?? ''),
      }
      const call: Call = { ...asked, db, services, seeds: storeSeeds, whenSaved: task => tasks.push(task) }
      try {
        checkGuard(route, call, Number(headers.store ?? 0))
        if (route.reads && read) {
          reply.type('application/json; charset=utf-8')
          return await read({ ...asked, route: `${route.method} ${route.path}`, raw }, () => request.socket.destroyed)
        }
        const body = route.file ? await readFile(request) : readBody(raw, route.rawText)
        const answer = await once(call, route, { url, id: headers['request-id'], raw, body }, (entry, sent) => route.run({ ...call, entry }, sent))
        // The answer doesn't wait for them, nor do they change it.
        for (const task of tasks) Promise.try(task).catch(error => request.log.error(error))
        return answer
      } catch (error) {
        const refusal = refusalOf(error)
        if (refusal) return refusal
        request.log.error({ err: error, route: `${route.method} ${route.path}` })
        return { ret: 500, Msg: '服务器出错，请稍后再试' }
      }
    },
  })
}
