import compress from '@fastify/compress'
import multipart from '@fastify/multipart'
import Fastify, { type FastifyError, type FastifyReply } from 'fastify'
import type { Reply } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'
import { steadyTime } from '#server/data/steadyTime.ts'
import { refusal } from '#server/requests/replies.ts'
import { maxConnectionsPerIP, maxIdleTime, maxRequestTime, maxPublicBodySize } from '#server/requests/limits.ts'
import type { Services } from '#server/requests/services.ts'
import { createRouteHandlerFactory, rewriteUrlWithoutToken } from '#server/serving/routeHandlers.ts'
import { limitConnections } from '#server/serving/connections.ts'
import { domains } from '#server/serving/domains.ts'
import type { createSlowReadRunner } from '#server/serving/reader.ts'
import { upgradeDatabase } from '#server/serving/upgrade.ts'

export const apiRoot = '/salesapi/api'

interface AppOptions {
  /** Runs slow reads in a separate process. Without it they wait in turn with all other requests. */
  read?: ReturnType<typeof createSlowReadRunner>
  /** The certificate and its key; without them the server speaks plain http. */
  https?: { cert: Buffer, key: Buffer }
  /** The reverse proxies that may say from which IP address a request comes. */
  trustProxy?: string
}

/** The addresses that a shop's own proxy can have: the machine itself, or a network that can't be reached from the internet. */
const privateNetwork = /^(127|10|192\.168|172\.(1[6-9]|2\d|3[01]))\./

const frameworkErrorReply = ({ statusCode }: FastifyError) =>
  statusCode === 413 ? refusal('内容太多，请分几次提交', -400) : refusal('提交的内容有误，请检查后重试', -400)

/** The store server. Every reply is JSON with a numeric `ret`, even after an error. */
export const buildApp = (db: Db, services: Services, { https, trustProxy, read }: AppOptions = {}) => {
  upgradeDatabase(db)

  const app = Fastify({
    rewriteUrl: rewriteUrlWithoutToken,
    routerOptions: { caseSensitive: false, ignoreTrailingSlash: true, maxParamLength: 500 },
    bodyLimit: maxPublicBodySize,
    https: https ?? null,
    trustProxy: trustProxy ?? false,
    requestTimeout: maxRequestTime,
    connectionTimeout: maxIdleTime,
    frameworkErrors: (error, _request, reply: FastifyReply) => { reply.code(200).send(frameworkErrorReply(error)) },
    // URLs aren't logged, because some contain the digest of a password.
    logger: { level: process.env.LOG_LEVEL ?? 'warn', serializers: { req: ({ method }) => ({ method }) } },
  })

  // Behind a proxy all connections have its IP address, so they can't be limited by address.
  if (!trustProxy) limitConnections(app.server, maxConnectionsPerIP)

  app.removeAllContentTypeParsers()
  app.register(multipart)
  // Gzip shrinks lists with thousands of products to a fifteenth. Requests are never unpacked: a small one could fill the memory.
  app.register(compress, { encodings: ['gzip'], threshold: 4096, globalDecompression: false })
  // Reading a large text as JSON takes a while, so the body stays a buffer until it is its sender's turn.
  app.addContentTypeParser('*', { parseAs: 'buffer' }, (_request, body, done) => done(null, body))

  // Warns once if phones come through a proxy that TRUST_PROXY doesn't name: limits on callers without a sign-in would count
  // all its phones as one. With a trusted proxy, `ips` has more than one address. Anybody can send this header, so only
  // proxies in private networks are reported.
  let isProxyReported = false
  app.addHook('onRequest', async ({ headers, ip, ips = [], log }) => {
    if (isProxyReported || !headers['x-forwarded-for'] || ips.length > 1 || !privateNetwork.test(ip)) return
    isProxyReported = true
    log.warn(`Phones come through a proxy: with TRUST_PROXY=${ip} each of them counts for itself`)
  })

  // Phone apps call from other origins, so any page may send requests. This is safe because the sign-in token is in the
  // request itself, never in a cookie.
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

  const handlersFor = createRouteHandlerFactory(db, services, read)
  // The app goes by the server's clock, for the date of new documents and for the time until which it waits for a reply.
  app.addHook('onSend', async (_request, reply) => { reply.header('time', Date.now()) })

  // The routes are added in a plugin, because plugins load in order: `compress` applies only to routes that are added after it.
  app.register(async api => {
    for (const route of domains.flatMap(domain => domain.routes)) {
      api.route({ method: route.method, url: apiRoot + route.path, ...handlersFor(route) })
    }
  })

  // The app reads the reply; programs that monitor the server read the status.
  app.get('/salesapi/server.html', async (_request, reply) => {
    const isInMaintenance = services.maintenance()
    // `steadyTime` writes to the database once a minute, so `isFull` below notices a full disk.
    steadyTime(db)
    reply.code(isInMaintenance || db.isFull() ? 503 : 200)
    return { ret: isInMaintenance ? 1 : 0 }
  })
  app.setNotFoundHandler(async ({ url }, reply): Promise<Reply> => {
    // Other replies have status 200 even if they refuse something. With it, phones that ask for a file of an older release would
    // store this JSON as the file.
    reply.code(url.startsWith('/assets/') ? 404 : 200)
    return { ret: 404, Msg: '这项功能还没有开放' }
  })
  app.setErrorHandler<FastifyError>(async (error, request, reply): Promise<Reply> => {
    // Mistakes in requests are logged as `info`, which the terminal doesn't show by default.
    request.log[error.statusCode && error.statusCode < 500 ? 'info' : 'error'](error)
    reply.code(200)
    return frameworkErrorReply(error)
  })

  return app
}
