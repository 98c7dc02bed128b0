import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hashPassword } from '#server/accounts/passwords.ts'
import { createStore } from '#server/stores/createStore.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

/** In these tests several tabs are open on the same phone. */
const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const tea = await store.addGoods({ ProductName: '龙井', RetailPrice: 10, InitialStock: 50, Amount: 50 })
const PasswordHash = await hashPassword(hexMD5('abc123'))
const owner = '13800000001'
site.db.update('user', { PasswordHash, DefaultStoreID: store.StoreID }, { UserID: store.owner.userId })
const colleague = '13900000002'
site.db.update('user', { PasswordHash, Mobile: colleague, Maker: store.owner.userId }, { UserID: store.addEmployee('小李', 4) })

const signIn = async (page: Page, mobile: string) => {
  await phoneActions(page).expectPage('login/login')
  await phoneActions(page).signIn(mobile, 'abc123')
}

const openSignedInPhone = async (mobile: string) => {
  const page = await site.openPhone()
  await page.goto(site.url)
  await signIn(page, mobile)
  await phoneActions(page).expectPage('index/index')
  return page
}

/** Opens a new tab on the same phone, which is signed in there too. */
const openTab = async (page: Page) => {
  const tab = await page.context().newPage()
  await tab.goto(site.url)
  await phoneActions(tab).expectPage('index/index')
  return tab
}

const signOut = async (page: Page) => {
  await page.bringToFront()
  await phoneActions(page).tap('我的')
  await phoneActions(page).tap('退出')
  await phoneActions(page).confirm()
}

const beginSale = async (page: Page) => {
  const saleForm = documentActions(page)
  await saleForm.tap('开单')
  await saleForm.tap('出货')
  await saleForm.pickGoods('龙井', '2')
  return saleForm
}

const countSales = (StoreID = store.StoreID) => site.db.all('select 1 from salesorder where StoreID = ?', StoreID).length

test('a sale is stored only once if another tab signs out while it is being saved', async () => {
  const page = await openSignedInPhone(owner)
  const till = await beginSale(page)
  const tab = await openTab(page)
  const before = countSales()
  const signedOut = Promise.withResolvers<void>()
  await page.route('**/salesorderinfo/*', async call => {
    const response = await call.fetch()
    await signedOut.promise
    await call.fulfill({ response })
  }, { times: 1 })
  await page.bringToFront()
  await till.tap('确认保存')
  await expect.poll(() => countSales()).toBe(before + 1)
  await signOut(tab)
  await page.bringToFront()
  await till.expectPage('login/login')
  signedOut.resolve()
  await signIn(page, owner)
  await till.expectPage('index/billing/billing')
  await till.tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(countSales()).toBe(before + 1)
})

test('if two users take turns in two tabs of a phone, each sees only their own unfinished form', async () => {
  const page = await openSignedInPhone(owner)
  const stockCheck = phoneActions(page)
  await page.goto(`${site.url}/#/pages/goods/crud/detail?id=${tea.ProductID}`)
  await stockCheck.tap('盘点')
  await stockCheck.tap(/^龙井/)
  await page.getByRole('dialog').getByRole('textbox', { name: '实存数量' }).fill('30')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  await stockCheck.expectText('实存数：30')

  const tab = await openTab(page)
  await signOut(tab)
  await signIn(tab, colleague)
  await page.bringToFront()
  await stockCheck.expectPage('index/index')
  expect(await page.getByText('龙井').count()).toBe(0)
  await tab.bringToFront()
  const till = await beginSale(tab)

  await signOut(page)
  await signIn(page, owner)
  await stockCheck.expectText('实存数：30')
  await stockCheck.tap('保存')
  await expectNotice(page, '保存成功')
  await tab.bringToFront()
  await till.expectPage('index/index')

  await signOut(page)
  await signIn(page, colleague)
  await tab.bringToFront()
  await till.expectText('龙井')
  await till.tap('确认保存')
  await expectNotice(tab, '保存单据成功')
}, 120_000)

test('if a second tab switches to another store, the first tab asks for the store again, and its unfinished sale is saved in its own store', async () => {
  const secondStoreID = createStore(site.db, store.owner.userId, { ShopName: '晨光二店', IndustryID: 3 })
  const page = await openSignedInPhone(owner)
  const till = await beginSale(page)
  const tab = await openTab(page)
  const before = countSales()
  await phoneActions(tab).tap('切换门店')
  await phoneActions(tab).tap(/^晨光二店/)
  await tab.getByRole('heading', { name: '晨光二店' }).waitFor()

  const chooseStoreAgain = async (browserTab: Page, name: RegExp) => {
    await browserTab.getByRole('dialog').getByText('门店已切换，请重新选择门店').waitFor()
    await phoneActions(browserTab).confirm()
    await phoneActions(browserTab).expectPage('personal/pages/personal/storeList/storeList')
    await phoneActions(browserTab).tap(name)
  }
  await page.bringToFront()
  await till.tap('确认保存')
  await chooseStoreAgain(page, /^晨光百货/)
  await till.expectText('龙井')
  await till.tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect([countSales(), countSales(secondStoreID)]).toEqual([before + 1, 0])

  await tab.bringToFront()
  await tab.reload()
  await chooseStoreAgain(tab, /^晨光二店/)
  await tab.getByRole('heading', { name: '晨光二店' }).waitFor()
})
