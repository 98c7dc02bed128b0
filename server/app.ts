import compress from '@fastify/compress'
import multipart from '@fastify/multipart'
import Fastify, { type FastifyError, type FastifyReply, type FastifyRequest } from 'fastify'
import type { IncomingMessage } from 'node:http'
import type { Reply } from '#model/reply.ts'
import { callerOf, tokenForm, type Caller } from '#server/accounts/sessions.ts'
import { readBody } from '#server/body.ts'
import type { Db } from '#server/db.ts'
import { domains, storeSeeds } from '#server/domains.ts'
import { endpoints } from '#server/endpoints.ts'
import { checkGuard, refusalOf, refuse, type Call, type Route } from '#server/http.ts'
import type { startReader } from '#server/reader.ts'
import { doOnce } from '#server/repeats.ts'
import type { Services } from '#server/services.ts'
import { bringUpToDate } from '#server/upgrade.ts'

export const apiRoot = '/salesapi/api'

const tokens = new WeakMap<IncomingMessage, string>()

/** Takes the sign-in token off the end of the address, so that routes stay plain and no log line ever holds one. */
const takeToken = (request: IncomingMessage) => {
  const [path = '', query] = (request.url ?? '').split('?', 2)
  const segments = path.split('/').filter(Boolean)
  const last = segments.at(-1) ?? ''
  if (tokenForm.test(last)) {
    tokens.set(request, last)
    segments.pop()
  }
  return `/${segments.join('/')}${query === undefined ? '' : `?${query}`}`
}

const tokenOf = (request: FastifyRequest) => tokens.get(request.raw) ?? ''

const nobody: Caller = { UserID: 0, StoreID: 0, Role: 2, isMaster: false, roleStr: '' }

const expired: Reply = { ret: 401, Msg: '登录已过期，请重新登录' }

/** Pictures come straight from the camera. */
const largestFile = 20 * 2 ** 20

/** How much a request may carry: strangers a few fields, everybody else a document of 500 lines. */
const largestBody = (route: Route) => 'open' in route ? 2 ** 14 : 2 ** 19

const readFile = async (request: FastifyRequest) => {
  if (!request.isMultipart()) refuse('没有收到文件')
  const part = await request.file({ limits: { fileSize: largestFile, files: 1, fields: 0, parts: 1 }, throwFileSizeLimit: false })
  const content = await part?.toBuffer()
  return part?.file.truncated ? refuse('文件太大，最多20M') : content
}

interface Surroundings {
  /** Answers beside the counter what reads for long; without it everything is answered in turn. */
  read?: ReturnType<typeof startReader>
  /** The certificate and its key; without them the server speaks plain http. */
  https?: { cert: Buffer, key: Buffer }
  /** The reverse proxies whose word counts for where a request comes from. */
  trustProxy?: string
}

const misread = (error: FastifyError): Reply => {
  const reason = error.statusCode === 413 ? '内容太多，请分几次提交' : '提交的内容有误'
  return { ret: -400, Data: reason, Msg: reason }
}

/** The store server: every reply is JSON with a numeric \`ret\`, whatever happened. */
export const buildApp = (db: Db, services: Services, { https, trustProxy, read }: Surroundings = {}) => {
  bringUpToDate(db)

  const app = Fastify({
    rewriteUrl: takeToken,
    routerOptions: { caseSensitive: false, ignoreTrailingSlash: true, maxParamLength: 500 },
    https: https ?? null,
    trustProxy: trustProxy ?? false,
    // A phone that sends a picture takes a while; whoever never ends is cut off.
    requestTimeout: 60_000,
    frameworkErrors: (error, _request, reply: FastifyReply) => { reply.code(200).send(misread(error)) },
    // No line holds an address: some carry a password's digest.
    logger: { level: process.env.LOG_LEVEL ?? 'warn', serializers: { req: ({ method }) => ({ method }) } },
  })

  app.removeAllContentTypeParsers()
  app.register(multipart)
  // Lists of thousands of goods shrink to a fifteenth.
  app.register(compress, { encodings: ['gzip'], threshold: 4096 })
  app.addContentTypeParser('*', { parseAs: 'string' }, (_request, body, done) => done(null, body))

  app.addHook('onRequest', async (request, reply) => {
    reply.headers({ 'cache-control': 'no-store', 'referrer-policy': 'no-referrer', 'x-content-type-options': 'nosniff', 'access-control-allow-origin': '*' })
    if (request.method === 'OPTIONS') {
      return reply.headers({ 'access-control-allow-methods': 'GET, POST, PUT, DELETE', 'access-control-allow-headers': 'content-type, request-id, phone' }).send()
    }
  })

  const once = doOnce(db)

  const answer = (route: Route) => async (request: FastifyRequest<{ Params: Record<string, string>, Body: string | undefined }>, answer: FastifyReply): Promise<Reply | string> => {
    const { params, url, headers, body: raw = '' } = request
    const token = tokenOf(request)
    const caller = token ? callerOf(db, token) : undefined
    if (!caller && !('open' in route)) return expired
    const tasks: (() => unknown)[] = []
    const asked = { ...caller ?? nobody, now: new Date(), params, token, address: request.ip, phone: String(headers.phone ?? '') }
    const call: Call = { ...asked, db, services, seeds: storeSeeds, whenSaved: task => tasks.push(task) }
    try {
      checkGuard(route, call)
      if (route.reads && read) {
        answer.type('application/json; charset=utf-8')
        return await read({ ...asked, route: `${route.method} ${route.path}`, raw }, () => request.socket.destroyed)
      }
      const body = route.file ? await readFile(request) : readBody(raw, route.rawText)
      const reply = await once(call, route, { url, id: headers['request-id'], raw, body }, () => route.run(call, body))
      // The answer doesn't wait for them, nor do they change it.
      for (const task of tasks) Promise.try(task).catch(error => request.log.error(error))
      return reply
    } catch (error) {
      const refusal = refusalOf(error)
      if (refusal) return refusal
      request.log.error({ err: error, route: `${route.method} ${route.path}` })
      return { ret: 500, Msg: '服务器出错，请稍后再试' }
    }
  }

  const routes = domains.flatMap(domain => domain.routes)
  const form = (method: string, path: string) => `${method} ${path.toLowerCase().replace(/:\w+/g, ':')}`
  const built = new Set(routes.map(({ method, path }) => form(method, path)))
  const missing = endpoints.filter(({ method, path }) => !built.has(form(method, path)))
  // A plugin of their own, so that compression is there before them.
  app.register(async api => {
    for (const route of routes) api.route({ method: route.method, url: apiRoot + route.path, bodyLimit: largestBody(route), handler: answer(route) })
    for (const { method, path } of missing) {
      api.route({ method, url: apiRoot + path, handler: async (): Promise<Reply> => ({ ret: 501, Msg: '这项功能还没有开放' }) })
    }
  })

  app.get('/salesapi/server.html', async () => ({ ret: services.maintenance() ? 1 : 0 }))
  app.setNotFoundHandler(async (_request, reply): Promise<Reply> => {
    reply.code(200)
    return { ret: 404, Msg: '没有这个地址' }
  })
  app.setErrorHandler<FastifyError>(async (error, request, reply): Promise<Reply> => {
    // What a stranger got wrong is no news for the terminal.
    request.log[error.statusCode && error.statusCode < 500 ? 'info' : 'error'](error)
    reply.code(200)
    return misread(error)
  })

  return Object.assign(app, { missing, built: endpoints.length - missing.length })
}
