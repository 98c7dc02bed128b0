import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type BrowserContextOptions } from 'playwright-core'
import { afterAll, inject } from 'vitest'
import { buildApp } from '#server/app.ts'
import { openDb } from '#server/db.ts'
import type { Services } from '#server/services.ts'
import { serveWeb } from '#server/web.ts'
import { findBrowser } from './browser.ts'

/** A store server of its own and a browser, until the tests of the file are done: what a road through real pages needs. */
export const startRoad = async (own: Partial<Services> = {}) => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-road-'))
  const sms: { To: string, Text: string }[] = []
  const db = openDb(join(folder, 'store.db'))
  const appKey = '0'.repeat(32)
  const server = buildApp(db, {
    sendSms: message => { sms.push(message) },
    weChatIdentity: async () => undefined,
    appKey,
    smsPerMonth: 100,
    uploads: folder,
    maintenance: () => false,
    ...own,
  })
  serveWeb(server, inject('dist'), folder, { AppKey: appKey })
  const url = await server.listen({ port: 0, host: '127.0.0.1' })
  const browser = await chromium.launch({ executablePath: findBrowser() })
  afterAll(async () => {
    await browser.close()
    await server.close()
    db.close()
    rmSync(folder, { recursive: true })
  })

  return {
    url,
    db,
    server,
    /** Messages that the store has sent. */
    sms,
    /** A phone of its own: storage and sign-in are not shared. */
    phone: async (options: BrowserContextOptions = {}) => {
      const context = await browser.newContext({ viewport: { width: 375, height: 667 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true, locale: 'zh-CN', ...options })
      context.setDefaultTimeout(10_000)
      const page = await context.newPage()
      page.on('pageerror', error => { console.error('page error:', error) })
      return page
    },
  }
}

/** The page on top: those below it stay alive, out of sight. */
export const top = '.page:visible'
