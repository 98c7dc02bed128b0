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
import { removeNewBrowserFeatures } from './olderPhone.ts'

/** A host name as in a shop's own network. Without https, browsers allow its pages less than those of 127.0.0.1. */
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
  /** Phones that the current test has opened. */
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
    /** Text messages that the server has sent. */
    sms,
    /** Opens a phone with its own storage and sign-in. Service workers are blocked, because tests can't intercept their requests. */
    openPhone: async (options: BrowserContextOptions = {}) => {
      const context = await browser.newContext({
        viewport: { width: 375, height: 667 }, deviceScaleFactor: 2, hasTouch: true, isMobile: true,
        locale: 'zh-CN', serviceWorkers: 'block', ...options,
      })
      context.setDefaultTimeout(30_000)
      await context.addInitScript(removeNewBrowserFeatures)
      await context.addInitScript(recordNotices)
      await context.addInitScript(delayPlaywrightTapsOnNewContent)
      if (!process.env.CHROMIUM) await context.addInitScript(imitateIPhoneTaps)
      const page = await context.newPage()
      phones.push(page)
      page.on('pageerror', error => { uncaughtErrors.push(error.stack ?? error.message) })
      // Vue only logs errors from rendering and from event handlers. The browser's own messages have no arguments, and don't count.
      page.on('console', message => { if (message.type() === 'error' && message.args().length) uncaughtErrors.push(message.text()) })
      return page
    },
  }
}

/**
 * Stops the clocks of the server and the phone at `time` until the test ends. The phone needs both, since it follows the
 * server's clock. `phoneTime` is for a phone whose clock is wrong.
 */
export const freezeAllClocks = async (page: Page, time: string, phoneTime = time) => {
  // Playwright reads the server's clock when it sets the phone's. If the server's clock is weeks behind by then, the phone's
  // timers may stand still after a reload.
  vi.useRealTimers()
  await page.clock.setFixedTime(phoneTime)
  vi.setSystemTime(time)
}

/** Pages below the top one stay in the document, but are hidden. */
export const topPage = '.page:visible'

/** Taps a button. If its page is being replaced at that moment, the second try finds the button on the new page. */
export const tapWithRetry = (button: Locator) => button.tap({ timeout: 5000 }).catch(() => button.tap())

declare global {
  interface Window {
    /** The texts of the short notices that a page has shown. */
    notices: string[]
  }
}

/**
 * Imitates taps on iPhones: a tap on a button leaves the focus in the text field, and a tap into a field removes the selection
 * that the app has made there. The older browser runs without this, so that ordinary taps are tested too.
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
 * The app ignores a tap on something that has just appeared under the thumb. People look first and then tap. To make
 * Playwright's taps wait too, this covers the last tapped spot for a moment when its content changes. Taps through
 * `touchscreen` don't wait.
 */
const delayPlaywrightTapsOnNewContent = () => {
  const thumb = document.createElement('i')
  thumb.id = 'resting-thumb'
  // The thumb also covers the edges of elements beside the tapped spot: pass taps on these to the element below.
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
    const elementBelow = findElementBelow()
    if (elementBelow === lastElementBelow) return
    lastElementBelow = elementBelow
    clearTimeout(removalTimer)
    document.body.append(thumb)
    removalTimer = window.setTimeout(() => thumb.remove(), 550)
  }).observe(document, { childList: true, subtree: true, attributes: true, attributeFilter: ['class', 'style'] })
}

/**
 * Records short notices, because on a busy machine they vanish before the test looks. Each is recorded one frame later, when
 * the page accepts taps and keys again.
 */
const recordNotices = () => {
  const noticeSelector = '.page-toast, .van-toast'
  window.notices = []
  const record = (text: string) => requestAnimationFrame(() => { if (window.notices.at(-1) !== text) window.notices.push(text) })
  new MutationObserver(changes => {
    for (const { target } of changes) {
      const changed = target instanceof Element ? target : target.parentElement
      const noticeElement = changed?.closest(noticeSelector)
      for (const { textContent } of noticeElement ? [noticeElement] : changed?.querySelectorAll(noticeSelector) ?? []) {
        if (textContent) record(textContent)
      }
    }
  }).observe(document, { childList: true, subtree: true, characterData: true })
}

/**
 * Waits for a short notice with this text. The notice and all earlier ones are then forgotten, so that the next call waits
 * for a new one.
 */
export const expectNotice = async (page: Page, text: string) => {
  await page.waitForFunction(expectedText => {
    const at = window.notices.findIndex(notice => notice.includes(expectedText))
    return at >= 0 && window.notices.splice(0, at + 1).length > 0
  }, text)
}

/** Goes back as soon as the page contains the text of `notice`. */
export const goBackOnNotice = (page: Page, notice: string) => page.evaluate(text => {
  new MutationObserver((_, observer) => {
    if (!document.body.textContent.includes(text)) return
    observer.disconnect()
    history.back()
  }).observe(document.body, { childList: true, subtree: true, characterData: true })
}, notice)

/** The server handles the next request to `path`, but its reply never reaches the phone. */
export const loseNextReply = (page: Page, path: string) => page.route(path, async call => {
  await call.fetch()
  await call.abort()
}, { times: 1 })

/** The next request to `path` fails on the phone. The returned function delivers it to the server late. */
export const failNextRequestAndDeliverLater = async (page: Page, path: string) => {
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

export const readLastSmsCode = ({ sms }: Pick<Awaited<ReturnType<typeof startTestSite>>, 'sms'>) => /码是(\d+)/.exec(sms.at(-1)?.Text ?? '')?.[1] ?? ''

/** Fills in the mobile number and the image code, and requests the text message. Doesn't wait for the reply. */
export const fillMobileAndRequestSms = async (site: Pick<Awaited<ReturnType<typeof startTestSite>>, 'db'>, page: Page, mobile: string) => {
  const inputs = page.locator(`${topPage} input`)
  await inputs.nth(0).fill(mobile)
  await page.locator(`${topPage} img[src^="data:image/jpg"]`).waitFor()
  await inputs.nth(1).fill(
    site.db.get<{ Code: string }>("select Code from imagecode where Code <> '' order by Created desc, rowid desc")?.Code ?? '',
  )
  await page.locator(topPage).getByRole('button', { name: '获取短信验证码' }).tap()
}

/** Fills in the mobile number, the image code and the code from the text message. */
export const fillMobileAndCodes = async (site: Pick<Awaited<ReturnType<typeof startTestSite>>, 'db' | 'sms'>, page: Page, mobile: string) => {
  await fillMobileAndRequestSms(site, page, mobile)
  await expectNotice(page, '验证码已发送')
  await page.locator(`${topPage} input`).nth(2).fill(readLastSmsCode(site))
}

/** Fills in all codes in the dialog that deletes a store or its data. Returns the delete button. */
export const fillStoreDeletionDialog = async (site: Pick<Awaited<ReturnType<typeof startTestSite>>, 'db' | 'sms'>, page: Page) => {
  // Forget the last text message, because the server sends only one a minute to the same mobile number.
  site.db.run('delete from attempt')
  const dialog = page.getByRole('dialog', { name: '确认删除' })
  const type = (name: string, text: string) => dialog.getByRole('textbox', { name }).fill(text)
  await type('手机号码', '13800000001')
  // The dialog first shows the picture of the page, and then loads its own.
  await dialog.locator('img[src^="data:image/jpg"]').waitFor()
  await page.waitForTimeout(300)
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
