import compress from '@fastify/compress'
import multipart from '@fastify/multipart'
import Fastify, { type FastifyError, type FastifyReply } from 'fastify'
import type { Reply } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'
import { steadyTime } from '#server/data/steadyTime.ts'
import { refusal } from '#server/requests/replies.ts'
import { maxConnectionsPerIP, maxIdleTime, maxRequestTime, maxPublicBodySize } from '#server/requests/limits.ts'
import type { Services } from '#server/requests/services.ts'
import { createRouteHandlers, moveTokenOutOfUrl } from '#server/serving/routeHandlers.ts'
import { limitConnections } from '#server/serving/connections.ts'
import { domains } from '#server/serving/domains.ts'
import type { startReader } from '#server/serving/reader.ts'
import { bringUpToDate } from '#server/serving/upgrade.ts'

export const apiRoot = '/salesapi/api'

interface AppOptions {
  /** Answers beside the counter what reads for long; without it everything is answered in turn. */
  read?: ReturnType<typeof startReader>
  /** The certificate and its key; without them the server speaks plain http. */
  https?: { cert: Buffer, key: Buffer }
  /** The reverse proxies whose word counts for where a request comes from. */
  trustProxy?: string
}

/** Where a shop's own proxy stands: on the machine itself, or in a network that the internet doesn't reach. */
const privateNetwork = /^(127|10|192\.168|172\.(1[6-9]|2\d|3[01]))\./

const frameworkErrorReply = ({ statusCode }: FastifyError) =>
  statusCode === 413 ? refusal('内容太多，请分几次提交', -400) : refusal('提交的内容有误，请检查后重试', -400)

/** The store server: every reply is JSON with a numeric \`ret\`, whatever happened. */
export const buildApp = (db: Db, services: Services, { https, trustProxy, read }: AppOptions = {}) => {
  bringUpToDate(db)

  const app = Fastify({
    rewriteUrl: moveTokenOutOfUrl,
    routerOptions: { caseSensitive: false, ignoreTrailingSlash: true, maxParamLength: 500 },
    bodyLimit: maxPublicBodySize,
    https: https ?? null,
    trustProxy: trustProxy ?? false,
    requestTimeout: maxRequestTime,
    connectionTimeout: maxIdleTime,
    frameworkErrors: (error, _request, reply: FastifyReply) => { reply.code(200).send(frameworkErrorReply(error)) },
    // No line holds an address: some carry a password's digest.
    logger: { level: process.env.LOG_LEVEL ?? 'warn', serializers: { req: ({ method }) => ({ method }) } },
  })

  // All phones behind a proxy come from its address.
  if (!trustProxy) limitConnections(app.server, maxConnectionsPerIP)

  app.removeAllContentTypeParsers()
  app.register(multipart)
  // Lists of thousands of goods shrink to a fifteenth.
  app.register(compress, { encodings: ['gzip'], threshold: 4096 })
  // As it came: a large text takes a while to read, for which its sender waits until it is his turn.
  app.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) => done(null, body))

  // Limits against strangers would take all phones behind it for one. Who asked a proxy that is named stands in `ips` behind it.
  // Anybody may call himself a proxy.
  let isProxyReported = false
  app.addHook('onRequest', async ({ headers, ip, ips = [], log }) => {
    if (isProxyReported || !headers['x-forwarded-for'] || ips.length > 1 || !privateNetwork.test(ip)) return
    isProxyReported = true
    log.warn(`Phones come through a proxy: with TRUST_PROXY=${ip} each of them counts for itself`)
  })

  // Phone shells ask from addresses of their own. Any page may: who is signed in stands in the request itself, never in a cookie.
  app.addHook('onRequest', async (request, reply) => {
    reply.headers({ 'cache-control': 'no-store', 'referrer-policy': 'no-referrer', 'x-content-type-options': 'nosniff' })
    reply.headers({ 'access-control-allow-origin': '*', 'access-control-expose-headers': 'time' })
    if (request.method === 'OPTIONS') {
      return reply.headers({
        'access-control-allow-methods': 'GET, POST, PUT, DELETE',
        'access-control-allow-headers': 'content-type, request-id, phone, store, book, sent, until, try, given-up',
        'access-control-max-age': '7200',
      }).send()
    }
  })

  const handlersFor = createRouteHandlers(db, services, read)
  // Phones go by the server's clock: they book on its day, and say until when they wait.
  app.addHook('onSend', async (_request, reply) => { reply.header('time', Date.now()) })

  // A plugin of their own, so that compression is there before them.
  app.register(async api => {
    for (const route of domains.flatMap(domain => domain.routes)) {
      api.route({ method: route.method, url: apiRoot + route.path, ...handlersFor(route) })
    }
  })

  // Phones read the answer, whoever watches the server its status.
  app.get('/salesapi/server.html', async (_request, reply) => {
    const isAway = services.maintenance()
    // What keeps the time writes once a minute, and so tries the disk.
    steadyTime(db)
    reply.code(isAway || db.isFull() ? 503 : 200)
    return { ret: isAway ? 1 : 0 }
  })
  app.setNotFoundHandler(async ({ url }, reply): Promise<Reply> => {
    // A file of the app that isn't there any more is none: phones would keep the answer in its place.
    reply.code(url.startsWith('/assets/') ? 404 : 200)
    return { ret: 404, Msg: '这项功能还没有开放' }
  })
  app.setErrorHandler<FastifyError>(async (error, request, reply): Promise<Reply> => {
    // What a stranger got wrong is no news for the terminal.
    request.log[error.statusCode && error.statusCode < 500 ? 'info' : 'error'](error)
    reply.code(200)
    return frameworkErrorReply(error)
  })

  return app
}
