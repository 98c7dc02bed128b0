/*
 * Checks that tabs of one phone, which share their stored login, cope when another tab signs out,
 * signs in as somebody else or switches stores. Work that was begun must survive the change,
 * reappear for its owner and be booked once, in the right store. The helpers sign in, open a
 * second tab and begin a sale, and the tests then move back and forth between the tabs in a fixed
 * order. They share one database, so sales are compared with a count taken beforehand.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hashPassword } from '#server/accounts/passwords.ts'
import { createStore } from '#server/stores/newStore.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { hands, handsAtTill } from './hands.ts'
import { hears, startRoad } from './road.ts'
import { openStore } from './store.ts'

/** One phone, on which several tabs are open at the same time. */
const road = await startRoad()
const store = openStore(road)
road.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const tea = await store.addGoods({ ProductName: '龙井', RetailPrice: 10, InitialStock: 50, Amount: 50 })
const PasswordHash = await hashPassword(hexMD5('abc123'))
const owner = '13800000001'
// The owner needs a password for the sign-in form, and a default store because start expects the
// index page straight after signing in, also once a second store exists.
road.db.update('user', { PasswordHash, DefaultStoreID: store.StoreID }, { UserID: store.owner.userId })
const colleague = '13900000002'
// The colleague gets the same password and a phone number of his own, so both can sign in through
// the form in turns.
road.db.update('user', { PasswordHash, Mobile: colleague, Maker: store.owner.userId }, { UserID: store.employ('小李', 4) })

const signIn = async (page: Page, mobile: string) => {
  await hands(page).at('login/login')
  await hands(page).signIn(mobile, 'abc123')
}

const start = async (mobile: string) => {
  const page = await road.phone()
  await page.goto(road.url)
  await signIn(page, mobile)
  await hands(page).at('index/index')
  return page
}

/** Another tab of the same phone: it signs in by itself. */
const openTab = async (page: Page) => {
  const tab = await page.context().newPage()
  await tab.goto(road.url)
  await hands(tab).at('index/index')
  return tab
}

const signOut = async (page: Page) => {
  // The tests often leave another tab in front, so the one that is to sign out is brought forward
  // first.
  await page.bringToFront()
  await hands(page).tap('我的')
  await hands(page).tap('退出')
  await hands(page).confirm()
}

/**
 * Leaves the sale unsaved and returns the actions for it, so a test can interrupt it before
 * tapping 确认保存.
 */
const beginSale = async (page: Page) => {
  const till = handsAtTill(page)
  await till.tap('开单')
  await till.tap('出货')
  await till.pick('龙井', '2')
  return till
}

const sales = (StoreID = store.StoreID) => road.db.all('select 1 from salesorder where StoreID = ?', StoreID).length

test('a sale that is being saved while another tab signs out is booked once', async () => {
  const page = await start(owner)
  const till = await beginSale(page)
  const tab = await openTab(page)
  const before = sales()
  // Holds back the reply to the first save until the test has signed out in the other tab.
  const isOut = Promise.withResolvers<void>()
  await page.route('**/salesorderinfo/*', async call => {
    // The server books the sale here, while the page goes on waiting for an answer.
    const response = await call.fetch()
    await isOut.promise
    await call.fulfill({ response })
  }, { times: 1 })
  await page.bringToFront()
  await till.tap('确认保存')
  // Signing out before the server has booked the sale would test a different case, so this waits
  // for the new row first.
  await expect.poll(() => sales()).toBe(before + 1)
  await signOut(tab)
  await page.bringToFront()
  await till.at('login/login')
  // The reply now arrives at a tab that already shows the sign-in page. It must not make the app
  // forget or repeat the sale.
  isOut.resolve()
  await signIn(page, owner)
  await till.at('index/billing/billing')
  await till.tap('确认保存')
  await hears(page, '保存单据成功')
  // Starting from 0 sales, the first save makes 1 and the second must leave it at 1, although it
  // reports success as well.
  expect(sales()).toBe(before + 1)
})

test('two people take turns in two tabs: what each has begun waits for him there, and the other one doesn\'t see it', async () => {
  const page = await start(owner)
  const counting = hands(page)
  await page.goto(`${road.url}/#/pages/goods/crud/detail?id=${tea.ProductID}`)
  await counting.tap('盘点')
  await counting.tap(/^龙井/)
  await page.getByRole('dialog').getByRole('textbox', { name: '实存数量' }).fill('30')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  // The count of 30 is now entered but not saved, which is the unfinished work that has to wait
  // for the owner.
  await counting.reads('实存数：30')

  const tab = await openTab(page)
  await signOut(tab)
  await signIn(tab, colleague)
  await page.bringToFront()
  // The first tab follows the change of user by itself: it shows the colleague's start page,
  // without the product that the owner was counting.
  await counting.at('index/index')
  expect(await page.getByText('龙井').count()).toBe(0)
  await tab.bringToFront()
  const till = await beginSale(tab)

  // The colleague's sale is still open in the other tab. Signing out here interrupts it, just as
  // the owner's count was interrupted before.
  await signOut(page)
  await signIn(page, owner)
  await counting.reads('实存数：30')
  await counting.tap('保存')
  await hears(page, '保存成功')
  await tab.bringToFront()
  await till.at('index/index')

  await signOut(page)
  await signIn(page, colleague)
  await tab.bringToFront()
  // The sale was begun before the owner's turn and comes back in the tab where it was entered.
  await till.reads('龙井')
  await till.tap('确认保存')
  await hears(tab, '保存单据成功')
}, 120_000)

test('who opens his other store in a second tab chooses anew in the first one, and sells there what he had begun', async () => {
  const second = createStore(road.db, store.owner.userId, { ShopName: '晨光二店', IndustryID: 3 })
  const page = await start(owner)
  const till = await beginSale(page)
  const tab = await openTab(page)
  const before = sales()
  await hands(tab).tap('切换门店')
  await hands(tab).tap(/^晨光二店/)
  await tab.getByRole('heading', { name: '晨光二店' }).waitFor()

  // Goes through the notice that the store has changed and picks a store from the list that
  // follows. The patterns are anchored at the start because a button's name may go on after the
  // store's name.
  const choose = async (on: Page, name: RegExp) => {
    await on.getByRole('dialog').getByText('门店已切换，请重新选择门店').waitFor()
    await hands(on).confirm()
    await hands(on).at('personal/pages/personal/storeList/storeList')
    await hands(on).tap(name)
  }
  await page.bringToFront()
  // This first attempt must not book anything, since the other tab has switched the shared login
  // to the second store.
  await till.tap('确认保存')
  await choose(page, /^晨光百货/)
  await till.reads('龙井')
  await till.tap('确认保存')
  await hears(page, '保存单据成功')
  // The sale was begun in the first store and has to be booked there once, with nothing in the
  // second.
  expect([sales(), sales(second)]).toEqual([before + 1, 0])

  await tab.bringToFront()
  // The choice in the first tab has changed the store for this tab too, so after a reload it has
  // to ask in the same way.
  await tab.reload()
  await choose(tab, /^晨光二店/)
  await tab.getByRole('heading', { name: '晨光二店' }).waitFor()
})
