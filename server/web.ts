import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import fastifyStatic from '@fastify/static'
import type { FastifyInstance } from 'fastify'
import type { AppSettings } from '#model/settings.ts'

/** Writes the installation's settings into the page that starts the app. */
export const withSettings = (html: string, settings: Partial<AppSettings>) =>
  html.replace(/(<script id="settings"[^>]*>)\{\}/, (_all, tag: string) => tag + JSON.stringify(settings).replaceAll('<', '\\u003c'))

/** Serves the built app and the pictures that people have sent. */
export const serveWeb = (app: FastifyInstance, folder: string, uploads: string, settings: Partial<AppSettings>) => {
  const assets = join(folder, 'assets')
  // While developing, the app comes from elsewhere.
  if (existsSync(assets)) app.register(fastifyStatic, {
    root: assets,
    prefix: '/assets/',
    cacheControl: false,
    // A file's name changes with its contents.
    setHeaders: reply => reply.header('cache-control', 'public, max-age=31536000, immutable'),
  })
  app.register(fastifyStatic, {
    root: uploads,
    prefix: '/salesapi/uploadfile/',
    decorateReply: false,
    cacheControl: false,
    setHeaders: reply => reply.headers({ 'cache-control': 'public, max-age=31536000, immutable', 'x-content-type-options': 'nosniff' }),
  })
  const start = join(folder, 'index.html')
  app.get('/', async (_request, reply) => {
    if (!existsSync(start)) return reply.code(503).type('text/plain').send('The app is not built yet: npm start builds it.')
    return reply.type('text/html').send(withSettings(readFileSync(start, 'utf8'), settings))
  })
}
