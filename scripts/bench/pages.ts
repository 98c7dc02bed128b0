import type { Page } from 'playwright-core'
import { median, createTimeRow, type Row } from './row.ts'
import { password, saleCount, slowdown, type SlowPhone } from './slowPhone.ts'

const rounds = 7
const home = 'pages/index/index'
const billing = 'pages/index/billing/billing'

/** The buttons to tap one after the other, and the page that each of them opens. */
const pageChanges = [
  ['首页配置', 'pages/index/functionModule/functionModule'],
  ['返回', home],
  ['开单', home],
  ['出货', billing],
  ['添加', 'pages/index/billing/selectGoods/selectGoods'],
  ['返回', billing],
  ['返回', home],
] as const

/**
 * Milliseconds from a tap until the next page is drawn and accepts taps. With `isSinceReply`, the time counts from the
 * server's last reply.
 */
const measureTap = (page: Page, name: string, route: string, isSinceReply = false) => page.evaluate(async ([name, route, isSinceReply]) => {
  const findTopPage = () => [...document.querySelectorAll<HTMLElement>('.page')].find(page => page.checkVisibility())
  const button = [...findTopPage()?.querySelectorAll('button') ?? []].find(button => [button.ariaLabel, button.innerText.trim()].includes(name))
  if (!button) throw new Error(`no button ${name}`)
  const { left, width, top, height } = button.getBoundingClientRect()
  const [x, y] = [left + width / 2, top + height / 2]
  const touch = (target: Element, clientX: number, clientY: number) => {
    for (const kind of ['pointerdown', 'click']) {
      target.dispatchEvent(new PointerEvent(kind, { bubbles: true, cancelable: true, detail: 1, clientX, clientY }))
    }
  }
  /** Tests with a tap whether the top page accepts taps yet. The tap is caught before it presses anything. */
  const reactsToTaps = () => {
    const place = [x, y > innerHeight / 2 ? innerHeight / 3 : innerHeight * 2 / 3] as const
    const target = document.elementFromPoint(...place)
    let isTaken = false
    const take = (event: Event) => {
      isTaken = true
      event.stopImmediatePropagation()
    }
    document.addEventListener('click', take, { capture: true })
    if (target && findTopPage()?.contains(target)) touch(target, ...place)
    document.removeEventListener('click', take, { capture: true })
    return isTaken
  }
  const replyTimes = () => performance.getEntriesByType('resource')
    .filter(entry => entry.name.includes('/api/'))
    .map(entry => entry.startTime + entry.duration)
  const start = performance.now()
  touch(button, x, y)
  do await nextFrame()
  while (findTopPage()?.dataset.route !== route || !findTopPage()?.querySelector('.page-body > *') || !reactsToTaps())
  const end = performance.now()
  return end - Math.max(start, ...isSinceReply ? replyTimes() : [])
}, [name, route, isSinceReply] as const)

/** Milliseconds from the server's reply to a sign-in until the home page accepts taps. */
const measureSignIn = async (page: Page) => {
  await page.getByRole('button', { name: '立即登录' }).click()
  await page.locator('input[type=password]').fill(password)
  await page.getByRole('checkbox').check()
  return measureTap(page, '登录', home, true)
}

const measureSlowestPageChange = async (page: Page) => {
  const times = pageChanges.map((): number[] => [])
  for (let round = 0; round < rounds; round++) {
    for (const [step, [name, route]] of pageChanges.entries()) {
      times[step]?.push(await measureTap(page, name, route))
      await page.waitForLoadState('networkidle')
      await page.waitForTimeout(300)
    }
  }
  return Math.max(...times.map(median))
}

/** Tabs to measure: the buttons that open them, an element that shows that they are drawn, and the reply for which they wait. */
const documentsTab = { taps: ['单据'], drawnElement: '[data-route="pages/detail/detail"] .item', replyPath: '/salesorder/statis' }
const reportTab = { taps: ['统计', '销售统计'], drawnElement: '[data-route$="saleCount"] rect', replyPath: '/stat/sales/' }

/** Milliseconds from the server's reply until the tab is drawn. */
const measureTabDrawing = (tab: typeof documentsTab) => async (page: Page) => {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) {
    times.push(await page.evaluate(async ({ taps, drawnElement, replyPath }) => {
      const tapWhenShown = async (name: string) => {
        const button = () => [...document.querySelectorAll<HTMLElement>('button')]
          .find(button => button.checkVisibility() && button.innerText.trim() === name)
        while (!button()) await nextFrame()
        button()?.click()
      }
      performance.clearResourceTimings()
      for (const name of taps) await tapWhenShown(name)
      do await nextFrame()
      while (!document.querySelector(drawnElement))
      const drawnAt = performance.now()
      const reply = performance.getEntriesByType('resource').find(({ name }) => name.includes(replyPath))
      await tapWhenShown('首页')
      do await nextFrame()
      while (document.querySelector(drawnElement))
      return drawnAt - (reply ? reply.startTime + reply.duration : 0)
    }, tab))
    await page.waitForLoadState('networkidle')
  }
  return median(times)
}

export const measurePages = async (phone: SlowPhone): Promise<Row[]> => {
  const signIns: number[] = []
  for (let round = 0; round < rounds; round++) signIns.push(await phone.measurePage('pages/login/login', '.page', measureSignIn))
  return [
    createTimeRow(`the home screen once a sign-in is answered, processor slowed ${slowdown} times`, median(signIns), 100),
    createTimeRow(`a page change until the next tap counts, the slowest of ${pageChanges.length}`, await phone.measurePage(home, '.entries', measureSlowestPageChange), 100),
    createTimeRow(`the first of ${saleCount} sales once they are answered`, await phone.measurePage(home, '.entries', measureTabDrawing(documentsTab)), 100),
    createTimeRow('a report with its chart once it is answered', await phone.measurePage(home, '.entries', measureTabDrawing(reportTab)), 100),
  ]
}
