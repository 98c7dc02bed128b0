/*
 * Operates the app in a desktop-sized browser without touch, mostly with key presses and imitated
 * bar code scans. `openOnDesktop` adds `scan`, `holdKey` and `openDialogs` to the actions that the
 * phone tests use, and `pressKeys` supplies the rapid typing. The tests check that keys reach the
 * right element while dialogs open and close, that a click counts as soon as its button appears,
 * and that notices stay on top. The site and three products with prices 1, 2 and 3 are shared.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import { phoneActions } from './phoneActions.ts'
import { startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const [soap, tea, towel] = await Promise.all(['香皂', '花茶', '毛巾'].map((ProductName, index) =>
  store.addGoods({ ProductName, RetailPrice: index + 1, BarCode: `690123456700${index}`, InitialStock: 9, Amount: 9 })))

/** The store's PC, used with a keyboard and a hand scanner. */
const desktop = { viewport: { width: 1280, height: 800 }, hasTouch: false, isMobile: false }

/** Presses the keys without pauses, as a scanner does. A text of more than 5 characters is typed, a shorter one is the name of a key. */
const pressKeys = (page: Page, ...keys: string[]) =>
  Promise.all(keys.flatMap(text => text.length > 5 ? [...text] : text).map(key => page.keyboard.press(key)))

const openOnDesktop = async (route: string) => {
  const actions = phoneActions(await store.openPage(route, store.owner, desktop))
  const { page } = actions
  return {
    ...actions,
    // The code must have more than 5 characters, or `pressKeys` would take it for the name of a
    // key. `Enter` has exactly 5 and is pressed as a key.
    scan: (code: string) => pressKeys(page, code, 'Enter'),
    /** Holds a key for 0.6 seconds, so that the keyboard repeats it. */
    holdKey: async (key: string) => {
      // Pressing a key again without releasing it makes the browser report a repeated key, as it
      // does for a real one. 20 rounds of 30 ms make the 0.6 seconds.
      for (let times = 0; times < 20; times++) {
        await page.keyboard.down(key)
        await page.waitForTimeout(30)
      }
      await page.keyboard.up(key)
    },
    openDialogs: page.locator('[aria-modal=true]:visible'),
  }
}

test('a key that closes a dialog, picture or sheet doesn\'t press a button behind it, and a key that is held down doesn\'t answer a question', async () => {
  const saleForm = await openOnDesktop('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  for (const [index, goods] of [soap, tea, towel].entries()) {
    await saleForm.scan(goods?.BarCode ?? '')
    await saleForm.expectText(`总计金额￥${[1, 3, 6][index]}.00`)
  }
  await saleForm.button('删除 香皂').press('Enter')
  await saleForm.expectText('总计金额￥5.00')
  // An unknown code brings up a dialog, which the held key closes. The repeats that follow would
  // then hit whatever has the focus, so the total must still be 5, the price of the two remaining
  // products.
  for (const key of ['Enter', 'Escape']) {
    await saleForm.scan('6909999999999')
    await saleForm.openDialogs.waitFor()
    await saleForm.holdKey(key)
    await saleForm.openDialogs.waitFor({ state: 'hidden' })
  }
  await saleForm.expectText('总计金额￥5.00')

  const choosing = saleForm.page.waitForEvent('filechooser')
  await saleForm.button('添加图片').press('Enter')
  await (await choosing).setFiles('public/icon-192.png')
  await saleForm.button('查看图片').press('Enter')
  const picture = saleForm.page.locator('.van-image-preview')
  await picture.waitFor()
  await saleForm.page.keyboard.press('Enter')
  await saleForm.page.keyboard.press('Escape')
  await picture.waitFor({ state: 'hidden' })

  const productPage = await openOnDesktop(`/pages/goods/crud/detail?id=${soap?.ProductID}`)
  await productPage.button('删除').focus()
  // The first press opens the question and the repeats arrive while it is open. It must still be
  // there afterwards, and the product must still exist for the edit that follows.
  await productPage.holdKey('Enter')
  await productPage.openDialogs.getByText('确定要删除货品吗？').waitFor()
  await productPage.page.keyboard.press('Escape')
  await productPage.button('编辑').press('Enter')
  for (const minStock of ['5', '7']) {
    await productPage.button('安全库存').press('Enter')
    const field = productPage.openDialogs.getByRole('textbox', { name: '最低库存' })
    await expect.poll(() => field.evaluate(element => element === document.activeElement)).toBe(true)
    // Selects the old value, so that in the second round 7 replaces 5 instead of being added to
    // it.
    await productPage.page.keyboard.press('ControlOrMeta+a')
    await productPage.page.keyboard.press(minStock)
    await productPage.page.waitForTimeout(100)
    await productPage.holdKey('Enter')
    await productPage.openDialogs.waitFor({ state: 'hidden' })
    await productPage.expectText(`${minStock}-`)
  }
})

test.each([
  ['on the billing page', '/pages/index/billing/billing?hover=0&saleButtonTag=1', '再记一笔'],
  ['on the home page', '/pages/index/index', '确认保存'],
])('after a sale, a scan %s brings up the save button under the resting mouse, and a click on it counts immediately', async (_, route, name) => {
  const { page, button, scan, expectText } = await openOnDesktop(route)
  await page.addStyleTag({ content: '#resting-thumb { display: none }' })
  await button(/./).waitFor()
  const countSales = () => site.db.get<{ count: number }>('select count(*) as count from salesorder')?.count ?? 0
  const before = countSales()
  await scan(soap?.BarCode ?? '')
  await expectText('总计金额￥1.00')
  const { x, y, width, height } = await button(name).boundingBox() ?? expect.fail()
  const buttonCenter = { clientX: x + width / 2, clientY: y + height / 2 }
  await page.mouse.click(buttonCenter.clientX, buttonCenter.clientY)
  await expect.poll(countSales).toBe(before + 1)
  await button(name).waitFor({ state: 'detached' })
  await page.waitForTimeout(1000)
  // Not awaited, because the loop has to be running in the page before the scan makes the button
  // appear. It looks every 10 ms and presses at once, which a click sent from the test would be
  // too late for. The mouse hasn't moved since the first sale.
  const pressed = page.evaluate(async ({ name, ...place }) => {
    const findButtonThere = () => document.elementFromPoint(place.clientX, place.clientY)?.closest('button')
    while (findButtonThere()?.textContent !== name) await new Promise(done => setTimeout(done, 10))
    for (const kind of ['pointerdown', 'click']) {
      findButtonThere()?.dispatchEvent(new PointerEvent(kind, { bubbles: true, cancelable: true, detail: 1, ...place }))
    }
  }, { name, ...buttonCenter })
  await scan(soap?.BarCode ?? '')
  await pressed
  await expect.poll(countSales).toBe(before + 2)
})

test('after 1,000 sheets were opened and closed, a notice still appears above the open sheet', async () => {
  const { page, screen, button, openDialogs } = await openOnDesktop('/pages/index/index')
  await button('统计').waitFor()
  // Each sheet, notice and dialog is drawn above all earlier ones. After 1,000 sheets a notice must still be on top.
  await button('统计').evaluate(async (statistics: HTMLElement) => {
    // Each `await` lets pending microtasks run, so that the sheet can be drawn before its close
    // button is looked up, and removed before the next round. Without timers, 1,000 rounds stay
    // quick.
    for (let opened = 0; opened < 1000; opened++) {
      statistics.click()
      await Promise.resolve()
      document.querySelector<HTMLElement>('.sheet header button')?.click()
      await Promise.resolve()
    }
  })
  // Changing the hash moves to another page without reloading the document, so the effects of the
  // 1,000 sheets remain.
  await page.evaluate(() => { location.hash = '#/pages/goods/select/selectUnit' })
  await button('添加').press('Enter')
  await openDialogs.getByRole('button', { name: '保存' }).press('Enter')
  const notice = screen.locator('.page-toast')
  await notice.waitFor()
  expect(await notice.evaluate((element: HTMLElement) => {
    // `elementFromPoint` skips elements that ignore the pointer, so the notice has to accept it
    // before its centre can show what is on top.
    element.style.pointerEvents = 'auto'
    const { x, y, width, height } = element.getBoundingClientRect()
    return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })).toBe(true)
})

test('a date can be chosen with Tab, the arrow keys and Enter', async () => {
  const { page, button, openDialogs, expectText } = await openOnDesktop('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const year = Number(/\d{4}/.exec(await button(/^日期/).textContent() ?? '')?.[0])
  await button(/^日期/).press('Enter')
  // Keys go to the focused element, so they must wait until the focus is inside the sheet. Tab and
  // ArrowUp then lower the year by one.
  await expect.poll(() => openDialogs.evaluate(sheet => sheet.contains(document.activeElement))).toBe(true)
  for (const key of ['Tab', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  await openDialogs.waitFor({ state: 'hidden' })
  await expectText(`${year - 1}-`)
})

test('users can sign in with the keyboard alone, even if they type the password as fast as a scanner', async () => {
  site.db.update('user', { PasswordHash: await hashPassword(digestOf('demo1234')) }, { UserID: store.owner.userId })
  const page = await site.openPhone(desktop)
  const { button, field, expectPage } = phoneActions(page)
  await page.goto(site.url)
  await button('立即登录').press('Enter')
  await field('请输入手机号').focus()
  // The number and the password are longer than 5 characters and are typed out, while Tab and
  // Enter are pressed as keys. The Enter at the end must reach the form, which answers with the
  // dialog confirmed next.
  await pressKeys(page, '13800000001', 'Tab', 'demo1234', 'Enter')
  await page.getByRole('dialog').getByRole('button', { name: '同意', exact: true }).press('Enter')
  await button(/^登录$/).press('Enter')
  await expectPage('index/index')

  const staff = await openOnDesktop('/pages/personal/pages/personal/userManage/phoneAdd/phoneAdd')
  // With the focus on a button, rapid characters followed by Enter look just like a scan. The
  // Enter must still press the button here.
  await staff.button('显示密码').focus()
  await pressKeys(staff.page, 'demo1234', 'Enter')
  await staff.screen.getByRole('button', { name: '显示密码', pressed: true }).waitFor()
})
