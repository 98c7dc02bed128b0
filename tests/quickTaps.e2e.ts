/*
 * Sends taps at exact intervals to pages of the app, and checks that quick deliberate taps count
 * while accidental second taps do no harm. One site and one store, created once at the top, serve
 * the whole run. That is why later tests compare the number of sales with a count taken
 * beforehand, while the first test needs an empty sales table. `open` returns a page with a
 * `thumb`, which keeps its own clock and the spot of the last tap, so `thumb.tap` has to come
 * before `thumb.tapAgain`.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { phoneActions } from './phoneActions.ts'
import { startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const soap = await store.addGoods({ ProductName: '香皂', RetailPrice: 5, InitialStock: 100, Amount: 100 })
const tea = await store.addGoods({ ProductName: '花茶', RetailPrice: 9, InitialStock: 100, Amount: 100 })
/**
 * Reads the database directly, so a sale counts once the server has stored it, whatever the page
 * shows.
 */
const countSales = () => site.db.get<{ count: number }>('select count(*) as count from salesorder')?.count

/** Taps with exact pauses, even on a busy machine, because each tap carries its own time. */
const createQuickThumb = async (page: Page) => {
  await page.addStyleTag({ content: '#resting-thumb { display: none }' })
  // Playwright's own tap takes no timestamp, so the touches go through the DevTools protocol,
  // whose touch events accept one. Such a session exists only in Chromium-based browsers.
  const phone = await page.context().newCDPSession(page)
  // Start of the last tap in seconds, the unit of the protocol, while pauses are given in
  // milliseconds. It advances by the requested pause and not by the real clock: a tap due at 10.3
  // s that is sent at 10.45 s still says 10.3.
  let time = Date.now() / 1000
  // Middle of the last tapped button in the viewport. `tapAgain` doesn't look the button up again,
  // so it hits whatever is at this spot by then.
  let lastSpot = { x: 0, y: 0 }
  /**
   * Taps the same spot again, `pause` milliseconds after the last tap. With `slides`, the finger moves that many pixels
   * below the spot before it lifts.
   */
  const tapAgain = async (pause: number, ...slides: number[]) => {
    time += pause / 1000
    // Waits for the rest of the pause. If the test is already late, the difference is negative and
    // the tap goes out immediately.
    await page.waitForTimeout(Math.max(0, time * 1000 - Date.now()))
    await phone.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [lastSpot], timestamp: time })
    // Distances count from the spot, not from the previous move: 20 and 8 mean 20 pixels down,
    // then back up to 8.
    for (const distance of slides) {
      await phone.send('Input.dispatchTouchEvent', {
        type: 'touchMove', touchPoints: [{ ...lastSpot, y: lastSpot.y + distance }], timestamp: time + 0.03,
      })
    }
    // The finger lifts 50 ms after it touched, but `time` stays at the start of the tap. With a
    // pause of 100, the next touch therefore begins 50 ms after this one ends.
    await phone.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp: time + 0.05 })
  }
  return {
    tapAgain,
    /** Counts the next pause from now, not from the last tap. */
    restartTimer: () => { time = Date.now() / 1000 },
    tap: async (button: Locator, pause = 300) => {
      // Taps as soon as the button is drawn, even if it accepts no taps yet. A placeholder can vanish together with its
      // buttons before their position is read: then look again.
      let box
      do {
        // An error here means that the button has just gone. It is ignored because the box read
        // next decides whether to try again.
        await button.scrollIntoViewIfNeeded().catch(() => {})
        box = await button.boundingBox()
      } while (!box)
      lastSpot = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
      // Looking for the button is part of the pause: if that took 200 ms, 100 of the default 300
      // ms are left to wait.
      await tapAgain(pause)
    },
  }
}

const open = async (url: string, options = {}) => {
  const actions = phoneActions(await store.openPage(url, store.owner, options))
  // Waits for a button with a name, so that the page is drawn before the thumb's clock starts.
  await actions.button(/./).waitFor()
  return { ...actions, thumb: await createQuickThumb(actions.page) }
}

test('ten sales can be entered with a tap every 300 ms, and each is saved once', async () => {
  const { button, thumb, expectText } = await open('/pages/index/index')
  await thumb.tap(button('开单'))
  await thumb.tap(button('出货'))
  for (let sale = 1; sale <= 10; sale++) {
    for (const name of ['选择货品', '增加 香皂', '选好了', '再记一笔']) await thumb.tap(button(name))
    // Waiting here doesn't advance the thumb's clock, so the next tap still carries a time 300 ms
    // after the last one.
    await expect.poll(countSales).toBe(sale)
  }
  await expectText('选择货品')
  // Ten sales of one soap leave 100 - 10 = 90. A sale that was saved twice would leave less.
  expect((await store.callApi<{ Amount: number }>('GET', `/product/${soap.ProductID}`)).Amount).toBe(90)
})

test('the second tap of an accidental double tap doesn\'t save a sale, move the focus or close anything', async () => {
  const { page, screen, button, thumb, expectPage } = await open('/pages/index/index')
  const tapTwice = async (button: Locator) => {
    await thumb.tap(button)
    await thumb.tapAgain(100)
  }
  const before = countSales() ?? 0
  await tapTwice(button('开单'))
  await tapTwice(button('出货'))
  await tapTwice(button('选择货品'))
  for (const { ProductName } of [soap, tea]) await thumb.tap(button(`增加 ${ProductName}`))
  // Where these buttons are, the page behind them has another button or field, which the second tap must not reach.
  await tapTwice(button('选好了'))
  await tapTwice(button(/^花茶/))
  const editor = page.getByRole('dialog', { name: '花茶' })
  // The focus has to be in the quantity field even though the second tap landed somewhere on this
  // dialog or its backdrop.
  await expect.poll(() => editor.getByRole('textbox', { name: '数量' }).evaluate(field => field === document.activeElement)).toBe(true)
  await tapTwice(editor.getByRole('button', { name: '保存' }))
  await editor.waitFor({ state: 'hidden' })
  await expectPage('index/billing/billing')
  // One soap for 5 and one tea for 9 make 14, so the double taps changed neither the lines nor
  // their quantities.
  await screen.getByText('￥14.00').first().waitFor()
  expect(countSales()).toBe(before)
  // The waits above took an unknown time. Without a restart, the 600 ms would count from the last
  // double tap, and the next tap could carry a time that has long passed.
  thumb.restartTimer()
  await thumb.tap(button('确认保存'), 600)
  await expect.poll(countSales).toBe(before + 1)
})

test('if the second tap of an accidental double tap slides down a little, the page doesn\'t move', async () => {
  const { page, screen, button, thumb, expectPage } = await open('/pages/index/index')
  await thumb.tap(button('资金账户'))
  await expectPage('personal/pages/personal/account/account')
  // The page change may take longer than 250 ms to show, but the touch still reports that pause.
  await thumb.tapAgain(250, 20, 8)
  await page.waitForTimeout(500)
  // Vant's pull-to-refresh moves this track with an inline transform while the page is pulled down
  // or refreshing.
  expect(await screen.locator('.van-pull-refresh__track').evaluate(track => track.style.transform)).toBe('')
})

test('if the phone freezes after a tap on "done" in the product picker, a second tap doesn\'t save the sale', async () => {
  const { page, button, thumb, expectPage } = await open(
    '/pages/index/billing/billing?hover=0&saleButtonTag=1',
    { viewport: { width: 360, height: 640 } },
  )
  const before = countSales()
  await thumb.tap(button('选择货品'))
  await thumb.tap(button('增加 香皂'))
  await page.waitForLoadState('networkidle')
  await page.evaluate(() => {
    // A listener on the window runs after the button's own handler, because clicks bubble up. The
    // busy loop then blocks the page for 800 ms, so a second tap made after 600 ms waits in the
    // queue until the freeze ends.
    addEventListener('click', () => {
      const end = performance.now() + 800
      while (performance.now() < end);
    }, { once: true })
  })
  await thumb.tap(button('选好了'))
  await thumb.tapAgain(600)
  await expectPage('index/billing/billing')
  // A wrong save needs time to reach the database. Comparing the counts right away would succeed
  // too early.
  await page.waitForTimeout(1500)
  expect(countSales()).toBe(before)
})

/**
 * Taps the spot of a button as soon as another one appears there. With `isTouchingBefore`, the finger already touches the
 * screen before that.
 */
const tapWhenReplaced = (button: Locator, isTouchingBefore: boolean) => button.evaluate(async (tapped, isTouchingBefore) => {
  // The spot has to be measured now, while the button still exists.
  const { left, width, top, height } = tapped.getBoundingClientRect()
  const spot = { clientX: left + width / 2, clientY: top + height / 2 }
  // A timeout set within an animation frame usually runs after that frame was painted, so each
  // check sees what the user sees.
  const nextFrame = () => new Promise(done => requestAnimationFrame(() => setTimeout(done)))
  const findButtonAtSpot = () => document.elementFromPoint(spot.clientX, spot.clientY)?.closest('button')
  const dispatch = (kind: string) => document.elementFromPoint(spot.clientX, spot.clientY)
    ?.dispatchEvent(new PointerEvent(kind, { bubbles: true, cancelable: true, detail: 1, ...spot }))
  while (tapped.checkVisibility()) await nextFrame()
  // The element under the finger is looked up again for each event. Here the press goes to what is
  // shown while loading, but the later click goes to the new button.
  if (isTouchingBefore) dispatch('pointerdown')
  // Without any button at the spot this would go on until the test times out.
  while (!findButtonAtSpot()) await nextFrame()
  if (!isTouchingBefore) dispatch('pointerdown')
  dispatch('click')
}, isTouchingBefore)

test('a tap at the very moment when a slowly loaded page appears presses none of its buttons', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '周建华' })
  // Adds 19 suppliers, so that the list is long enough to have a button where the tapped one was.
  for (let count = 1; count < 20; count++) await store.callApi('POST', '/supplier', { SupplierName: `茶厂${count}` })
  const before = countSales()
  const sums = { TotalPrice: 10, TotalPriceFinal: 10 }
  const order = await store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID, SettleAccountID: 1, EarnestMoney: 10, OrderDate: '2026-05-01', DeliveryDate: '2026-05-02' },
    ReserveOrderProducts: [{ ProductID: tea.ProductID, Amount: 1, Price: 10, ...sums }],
  })
  // The first case holds back the script of the next page and the second one the suppliers it
  // shows. They also differ in whether the finger is down before the new buttons appear.
  for (const [url, name, delayedRequests, route, isTouchingBefore] of [
    [
      `/pages/index/orderList/crud/orderInfo?id=${order}`, '发货',
      '**/sendGoods*.js', 'index/orderList/sendGoods/sendGoods', true,
    ],
    [
      '/pages/index/billing/billing?hover=1&purchaseButtonTag=1', /^供应商/,
      '**/supplier*/**', 'index/billing/selectSupplier/selectSupplier', false,
    ],
  ] as const) {
    const { page, button, thumb, expectPage } = await open(url)
    await button(name).waitFor()
    await page.waitForLoadState('networkidle')
    // Set up once the network is quiet, so the delay affects what the tap requests and not the
    // loading of the first page.
    await page.route(delayedRequests, async call => {
      await new Promise(done => setTimeout(done, 1200))
      await call.continue()
    })
    // Has to start before the tap, because it measures the button that the tap removes. It is
    // awaited afterwards.
    const secondTap = tapWhenReplaced(button(name), isTouchingBefore)
    await thumb.tap(button(name))
    await secondTap
    await page.waitForTimeout(1000)
    await expectPage(route)
  }
  expect(countSales()).toBe(before)
})

test('an accidental double tap on "edit" opens a saved sale for editing, but doesn\'t save it', async () => {
  const { page, button, thumb } = await open(`/pages/detail/sales/saleOrder/saleOrder?orderID=${await store.sell(soap, 2, 5)}`)
  await thumb.tap(button('修改'))
  await thumb.tapAgain(100)
  // The editor of a line opens only if the sale is in editing mode, so this proves that the first
  // tap had its effect.
  await thumb.tap(button(/^香皂/), 600)
  await page.getByRole('dialog', { name: '香皂' }).waitFor()
  await page.waitForTimeout(1000)
  // A count of sales wouldn't reveal a wrong save here, because saving an edit changes an existing
  // sale.
  expect(await page.evaluate(() => window.notices)).not.toContain('保存单据成功')
})

test('two taps on "back" 300 ms apart go back two pages, 100 ms apart only one', async () => {
  const { button, thumb, expectPage } = await open('/pages/index/index')
  // The order matters: the first round ends on the start page, where the second one begins.
  for (const [pause, route] of [[300, 'index/index'], [100, 'index/billing/billing']] as const) {
    for (const name of ['开单', '出货', '选择货品']) await thumb.tap(button(name))
    await expectPage('index/billing/selectGoods/selectGoods')
    await thumb.tap(button('返回'))
    await expectPage('index/billing/billing')
    await thumb.tapAgain(pause)
    await expectPage(route)
  }
})

test('a document gets the year in the middle of the date picker, even if its wheel is still turning; after "cancel" the picker starts with the document\'s date again', async () => {
  const { page, button } = await open('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const finger = await page.context().newCDPSession(page)
  const sheet = page.getByRole('dialog', { name: '日期' })
  const readYear = async () => /\d{4}/.exec(await button(/^日期/).textContent() ?? '')?.[0]
  /**
   * Flicks the wheel with the years, and presses a button of the sheet `delay` milliseconds later. Returns the year that was
   * in the middle of the wheel at that moment.
   */
  const flickYearAndPress = async (name: string, distance: number, delay: number) => {
    await button(/^日期/).tap()
    const pressed = sheet.getByRole('button', { name, exact: true })
    // A trial tap presses nothing, but waits until the button has stopped moving. Only then is the
    // sheet in its final place and the box below correct.
    await pressed.tap({ trial: true })
    const { x, y, width, height } = await sheet.locator('.van-picker-column').first().boundingBox() ?? expect.fail()
    const touch = (type: 'touchStart' | 'touchMove', moved: number) => finger.send('Input.dispatchTouchEvent', {
      type, touchPoints: [{ x: x + width / 2, y: y + height / 2 + moved }],
    })
    await touch('touchStart', 0)
    // The moves follow each other without a pause, so the wheel still has speed when the finger
    // lifts. For 70 pixels they end at 17.5, 35, 52.5 and 70.
    for (const part of [0.25, 0.5, 0.75, 1]) await touch('touchMove', part * distance)
    await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
    await page.waitForTimeout(delay)
    // Reads the year and presses the button in one script call, so the wheel can't turn any
    // further in between.
    const yearInMiddle = await pressed.evaluate((element: HTMLElement) => {
      const frame = document.querySelector('.van-picker__frame')?.getBoundingClientRect() ?? new DOMRect()
      // The entries are in order from top to bottom, so the first one whose lower edge is below
      // the middle of the frame is the one that covers the middle.
      const middle = [...document.querySelectorAll('.van-picker-column:first-child li')]
        .find(entry => entry.getBoundingClientRect().bottom > frame.y + frame.height / 2)
      element.click()
      return middle?.textContent
    })
    await sheet.waitFor({ state: 'hidden' })
    return yearInMiddle
  }
  for (const delay of [0, 150, 500]) {
    const before = await readYear()
    const yearInMiddle = await flickYearAndPress('确定', 70, delay)
    expect(yearInMiddle).not.toBe(before)
    expect(await readYear()).toBe(yearInMiddle)
  }
  const before = await readYear()
  await flickYearAndPress('取消', -70, 150)
  expect(await readYear()).toBe(before)
  // Without any movement, "confirm" returns the year with which the picker opened. It would differ
  // if the cancelled flick had been kept.
  expect(await flickYearAndPress('确定', 0, 0)).toBe(before)
})

test('an enlarged payment code stays open after an accidental double tap, and one "back" closes it, even if it was tapped again while loading', async () => {
  const QRCode = 'data:image/svg+xml,%3Csvg xmlns="http://www.w3.org/2000/svg" width="9" height="9"%3E%3Crect width="9" height="9"/%3E%3C/svg%3E'
  site.db.update('settleaccount', { UseQRCode: 1, QRCode }, { StoreID: store.StoreID, SettleAccountID: 1 })
  const { page, button, thumb, expectPage } = await open('/pages/index/index')
  await thumb.tap(button('开单'))
  await thumb.tap(button('收款'))
  const enlargedCode = page.locator('.van-image-preview')
  const closeCode = async () => {
    await page.goBack()
    await enlargedCode.waitFor({ state: 'hidden' })
  }
  // Keeps the enlarged view loading for at least 1.5 seconds, so the tap after 700 ms arrives
  // before it is open.
  await page.route('**/*preview*', async call => {
    await page.waitForTimeout(1500)
    await call.continue()
  })
  await thumb.tap(button('收款码'))
  await thumb.tapAgain(700)
  await enlargedCode.waitFor()
  await closeCode()
  await thumb.tap(button('收款码'), 1000)
  await thumb.tapAgain(150)
  await page.waitForTimeout(600)
  expect(await enlargedCode.isVisible()).toBe(true)
  await closeCode()
  // Had a second tap added another step to the history, this would not lead back to the start
  // page.
  await page.goBack()
  await expectPage('index/index')
})
