import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type BrowserContextOptions, type Locator, type Page, type Route } from 'playwright-core'
import { afterAll, afterEach, expect, inject, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import type { AppSettings } from '#model/appSettings.ts'
import { openDb } from '#server/data/db.ts'
import type { Services } from '#server/requests/services.ts'
import { buildApp } from '#server/serving/app.ts'
import { serveWeb } from '#server/serving/web.ts'
import { createTestServices } from '#server/testing/testStore.ts'
import { launchOptions } from './browser.ts'
import { removeNewFeatures } from './olderPhone.ts'

/** An address like those in the shop's own network: to it, the browser is less open than to the machine itself. */
export const shopHost = 'shop.test'

/** Starts a store server and a browser for the tests of one file, and stops them afterwards. */
export const startTestSite = async (overrides: Partial<Services> = {}, settings: Partial<AppSettings> = {}, dist = inject('dist')) => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-e2e-'))
  const { sms, services } = createTestServices({ uploads: folder, ...overrides })
  const db = openDb(join(folder, 'store.db'))
  const server = buildApp(db, services)
  serveWeb(server, dist, folder, { AppKey: services.appKey, ...settings })
  const url = await server.listen({ port: 0, host: '127.0.0.1' })
  const browser = await chromium.launch({ ...launchOptions, args: [`--host-resolver-rules=MAP ${shopHost} 127.0.0.1`] })
  const uncaughtErrors: string[] = []
  /** The phones that the present test has opened. */
  const phones: Page[] = []
  afterEach(async ({ task }) => {
    vi.useRealTimers()
    for (const [index, page] of phones.splice(0).entries()) {
      if (task.result?.state !== 'fail' || page.isClosed()) continue
      const path = `.cache/e2e/${task.name.replace(/[^\p{L}\d]+/gu, '-')}-${index + 1}.png`
      await page.screenshot({ path })
      console.error(`Where it failed, phone ${index + 1} showed ${path}`)
    }
  })
  afterAll(async () => {
    await browser.close()
    await server.close()
    db.close()
    rmSync(folder, { recursive: true })
    expect(uncaughtErrors, 'errors that no page caught').toEqual([])
  })

  return {
    url,
    insecureUrl: url.replace('127.0.0.1', shopHost),
    db,
    server,
    /** Messages that the store has sent. */
    sms,
    /**
     * A phone of its own: storage and sign-in are not shared.
     * It keeps no files for a start without a network, which no test could hold back.
     */
    openPhone: async (options: BrowserContextOptions = {}) => {
      const context = await browser.newContext({
        viewport: { width: 375, height: 667 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true,
        locale: 'zh-CN', serviceWorkers: 'block', ...options,
      })
      context.setDefaultTimeout(30_000)
      await context.addInitScript(removeNewFeatures)
      await context.addInitScript(recordNotices)
      await context.addInitScript(delayTapsOnNewContent)
      if (!process.env.CHROMIUM) await context.addInitScript(imitateIPhoneTaps)
      const page = await context.newPage()
      phones.push(page)
      page.on('pageerror', error => { uncaughtErrors.push(error.stack ?? error.message) })
      // What goes wrong while a page is drawn, or a tap handled, is only written down. The browser's own remarks hold no values.
      page.on('console', message => { if (message.type() === 'error' && message.args().length) uncaughtErrors.push(message.text()) })
      return page
    },
  }
}

/** It is another day in the shop until the test ends, and time stands still: the phone goes by the server's clock. */
export const setTime = async (page: Page, time: string) => {
  vi.setSystemTime(time)
  await page.clock.setFixedTime(time)
}

/** The page on top: those below it stay alive, out of sight. */
export const topPage = '.page:visible'

/** Taps a button. One on a page that just then goes out of sight is looked for anew, on the page that came. */
export const tapWithRetry = (button: Locator) => button.tap({ timeout: 5000 }).catch(() => button.tap())

declare global {
  interface Window {
    /** The texts of the short notices that a page has shown. */
    notices: string[]
  }
}

/**
 * Taps as on iPhones: one on a button leaves the cursor in its field, and one into a field puts it there, whatever was marked as it came.
 * The older browser has ordinary taps.
 */
const imitateIPhoneTaps = () => {
  addEventListener('mousedown', event => {
    const isField = event.target instanceof Element && event.target.matches('input, textarea, select')
    if (!isField) event.preventDefault()
  }, { capture: true })
  addEventListener('mouseup', ({ target, defaultPrevented }) => {
    if (!defaultPrevented && target instanceof HTMLInputElement && target.selectionEnd !== null) {
      target.setSelectionRange(target.selectionEnd, target.selectionEnd)
    }
  })
}

/**
 * The app ignores a tap on something that has just appeared under the thumb. People look first and then tap; this makes the browser's
 * clicks wait in the same way. Taps through `touchscreen` don't wait.
 */
const delayTapsOnNewContent = () => {
  const thumb = document.createElement('i')
  thumb.id = 'resting-thumb'
  // Its very edge may still take a tap that was clear of it: that one is for what lies beneath.
  thumb.addEventListener('click', ({ clientX, clientY }) => {
    thumb.remove()
    document.elementFromPoint(clientX, clientY)?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  })
  let spot: [number, number] = [-1, -1]
  const findElementBelow = () => document.elementsFromPoint(...spot).find(part => part !== thumb)
  let lastElementBelow: Element | undefined
  let removalTimer = 0
  addEventListener('click', ({ target, detail, clientX, clientY }) => {
    if (!detail || target === thumb) return
    thumb.remove()
    clearTimeout(removalTimer)
    spot = [clientX, clientY]
    lastElementBelow = findElementBelow()
    thumb.style.cssText = `position: fixed; z-index: 9999; top: ${clientY - 30}px; left: ${clientX - 30}px; width: 60px; height: 60px; border-radius: 50%`
  }, { capture: true })
  new MutationObserver(() => {
    const now = findElementBelow()
    if (now === lastElementBelow) return
    lastElementBelow = now
    clearTimeout(removalTimer)
    document.body.append(thumb)
    removalTimer = window.setTimeout(() => thumb.remove(), 550)
  }).observe(document, { childList: true, subtree: true, attributes: true, attributeFilter: ['class', 'style'] })
}

/**
 * Short notices are gone before a busy machine looks: the phone keeps what it has shown. Nobody acts on one before the frame that draws
 * it, with which the page takes taps and keys again.
 */
const recordNotices = () => {
  const noticeSelector = '.page-toast, .van-toast'
  window.notices = []
  const keep = (text: string) => requestAnimationFrame(() => { if (window.notices.at(-1) !== text) window.notices.push(text) })
  new MutationObserver(changes => {
    for (const { target } of changes) {
      const changed = target instanceof Element ? target : target.parentElement
      const noticeElement = changed?.closest(noticeSelector)
      for (const { textContent } of noticeElement ? [noticeElement] : changed?.querySelectorAll(noticeSelector) ?? []) {
        if (textContent) keep(textContent)
      }
    }
  }).observe(document, { childList: true, subtree: true, characterData: true })
}

/** Waits until a short notice said something; each is heard once. */
export const expectNotice = async (page: Page, text: string) => {
  await page.waitForFunction(said => {
    const at = window.notices.findIndex(notice => notice.includes(said))
    return at >= 0 && window.notices.splice(0, at + 1).length > 0
  }, text)
}

/** The person goes back as soon as a notice says something. */
export const goBackOnNotice = (page: Page, notice: string) => page.evaluate(text => {
  new MutationObserver((_, observer) => {
    if (!document.body.textContent.includes(text)) return
    observer.disconnect()
    history.back()
  }).observe(document.body, { childList: true, subtree: true, characterData: true })
}, notice)

/** The server does what it is asked, but its answer gets lost on the way. */
export const loseReply = (page: Page, path: string) => page.route(path, async call => {
  await call.fetch()
  await call.abort()
}, { times: 1 })

/** The line holds back what the phone sends until that has given up. Answers how it gets to the server after all. */
export const holdBackRequest = async (page: Page, path: string) => {
  const heldRoute = Promise.withResolvers<Route>()
  await page.route(path, async call => {
    heldRoute.resolve(call)
    await call.abort()
  }, { times: 1 })
  return async () => {
    const request = (await heldRoute.promise).request()
    const answer = await fetch(request.url(), { method: request.method(), headers: await request.allHeaders(), body: request.postData() })
    const reply: Reply = await answer.json()
    return reply
  }
}

/** The code of the SMS that went out last. */
export const readLastSmsCode = ({ sms }: Pick<Awaited<ReturnType<typeof startTestSite>>, 'sms'>) => /码是(\d+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? ''

/** Types a number and the code that the picture shows, and asks for the SMS. */
export const requestSmsCode = async (site: Pick<Awaited<ReturnType<typeof startTestSite>>, 'db'>, page: Page, mobile: string) => {
  const inputs = page.locator(`${topPage} input`)
  await inputs.nth(0).fill(mobile)
  await page.locator(`${topPage} img[src^="data:image/jpg"]`).waitFor()
  await inputs.nth(1).fill(
    site.db.get<{ Code: string }>("select Code from imagecode where Code <> '' order by Created desc, rowid desc")?.Code ?? '',
  )
  await page.locator(topPage).getByRole('button', { name: '获取短信验证码' }).tap()
}

/** Proves a number by the code that the SMS brings. */
export const verifyMobile = async (site: Pick<Awaited<ReturnType<typeof startTestSite>>, 'db' | 'sms'>, page: Page, mobile: string) => {
  await requestSmsCode(site, page, mobile)
  await expectNotice(page, '验证码已发送')
  await page.locator(`${topPage} input`).nth(2).fill(readLastSmsCode(site))
}

/** Proves the owner's number in the dialog that takes down a store, or its data. Answers the button that does it. */
export const fillDeletionDialog = async (site: Pick<Awaited<ReturnType<typeof startTestSite>>, 'db' | 'sms'>, page: Page) => {
  // A number gets one SMS a minute.
  site.db.run('delete from attempt')
  const dialog = page.getByRole('dialog', { name: '确认删除' })
  const type = (name: string, text: string) => dialog.getByRole('textbox', { name }).fill(text)
  await type('手机号码', '13800000001')
  const imageCode = dialog.locator('img[src^="data:image/jpg"]')
  await imageCode.waitFor()
  await expect.poll(async () => {
    await type(
      '输入图形验证码',
      site.db.get<{ Code: string }>("select Code from imagecode where Code <> '' order by Created desc, rowid desc")?.Code ?? '',
    )
    return dialog.getByRole('textbox', { name: '输入图形验证码' }).inputValue()
  }).not.toBe('')
  await dialog.getByRole('button', { name: '获取验证码' }).tap()
  await expectNotice(page, '验证码已发送')
  await dialog.getByRole('button', { name: /^\(\d+s\)获取验证码/ }).waitFor()
  await type('输入短信验证码', readLastSmsCode(site))
  return dialog.getByRole('button', { name: '删除', exact: true })
}
