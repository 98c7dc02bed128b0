import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, inject, test } from 'vitest'
import { hashPassword } from '#server/accounts/passwords.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { phoneActions, documentActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const folder = mkdtempSync(join(tmpdir(), 'vantrel-back-'))
afterAll(() => rmSync(folder, { recursive: true }))
const dist = join(folder, 'dist')
cpSync(inject('dist'), dist, { recursive: true })

const site = await startTestSite({}, {}, dist)
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const tea = await store.addGoods({ ProductName: '龙井', RetailPrice: 10, InitialStock: 50, Amount: 50 })
await store.callApi('POST', '/customer', { Name: '张三', CustomerType: 0 })

const PasswordHash = await hashPassword(hexMD5('abc123'))
const addEmployee = (name: string, Mobile: string, RoleID: number) => {
  const UserID = store.addEmployee(name, RoleID)
  site.db.update('user', { Mobile, PasswordHash, Maker: store.owner.userId }, { UserID })
  return { UserID, Mobile, password: 'abc123' }
}
site.db.update('user', { PasswordHash }, { UserID: store.owner.userId })
const owner = { UserID: store.owner.userId, Mobile: '13800000001', password: 'abc123' }
const seller = addEmployee('小李', '13900000002', 4)
const colleague = addEmployee('小王', '13900000003', 4)

const signIn = async (page: Page, { Mobile, password }: typeof owner) => {
  const person = phoneActions(page)
  await person.expectPage('login/login')
  await person.signIn(Mobile, password)
}

/** The file of a page that the phone loads in advance. */
const preloadedFile = '**/assets/useTemplate-*'

const openSignedInPhone = async (person: typeof owner) => {
  const page = await site.openPhone()
  // As if the phone hadn't loaded this file yet. After an update of the server the file is gone, and the app has to restart.
  await page.route(preloadedFile, call => call.abort())
  await page.goto(site.url)
  await signIn(page, person)
  await phoneActions(page).expectPage('index/index')
  return page
}

/** Signs in and begins a sale: two pieces of tea for 张三, with a remark. */
const beginSale = async (person: typeof owner) => {
  const page = await openSignedInPhone(person)
  const { tap, pickGoods, chooseParty, field } = documentActions(page)
  await tap('开单')
  await tap('出货')
  await pickGoods(tea.ProductName, '2')
  await chooseParty('张三')
  await field('备注').fill('送到后门')
  return page
}

const expectSaleKept = async (page: Page) => {
  const { screen, expectPage, expectText, field } = phoneActions(page)
  await expectPage('index/billing/billing')
  await expectText('张三')
  await screen.getByRole('button', { name: /^龙井/ }).waitFor()
  expect(await field('备注').inputValue()).toBe('送到后门')
}

/** Taps "save". Before the request arrives, the owner sets a new password for this user, which ends all their sign-ins. */
const saveWithExpiredSignIn = async (page: Page, person: typeof owner) => {
  person.password += '+'
  const url = `${apiRoot}/user/password/reset/${person.UserID}/${store.signIn(store.owner.userId).token}`
  await page.route('**/sales*orderinfo/*', async call => {
    const answer = await site.server.inject({
      method: 'PUT',
      url,
      payload: `'${hexMD5(person.password)}'`,
      headers: { 'content-type': 'application/json' },
    })
    expect(answer.json()).toMatchObject({ ret: 204 })
    await call.continue()
  }, { times: 1 })
  await phoneActions(page).tap('确认保存')
  await page.getByRole('dialog').getByText('登录已过期').waitFor()
  await phoneActions(page).confirm()
}

const findSales = (OperatorID: number) =>
  site.db.all('select Desc from salesorder where StoreID = ? and OperatorID = ?', store.StoreID, OperatorID)

test('if a user has to sign in again while saving a sale, the form is kept and the sale is stored once', async () => {
  const page = await beginSale(seller)
  const { tap } = phoneActions(page)
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '可能已保存')
  await saveWithExpiredSignIn(page, seller)
  await page.reload()
  await signIn(page, seller)
  await expectSaleKept(page)
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(findSales(seller.UserID)).toEqual([{ Desc: '送到后门' }])
})

test('a customer who is saved right after signing in again is included in the number of customers on the home page', async () => {
  const page = await openSignedInPhone(owner)
  const { tap, tapUnlessCovered, field, confirm, expectPage, screen } = phoneActions(page)
  await page.evaluate(() => { location.hash = '#/pages/index/guest/crud/add' })
  await expectPage('index/guest/crud/add')
  await field('客户名称').fill('李四')
  site.db.run('delete from session where UserID = ?', owner.UserID)
  await tapUnlessCovered('保存')
  await confirm()
  await signIn(page, owner)
  await expectPage('index/guest/crud/add')
  await tap('保存')
  await expectPage('index/index')
  const count = site.db.get<{ count: number }>('select count(*) as count from customer where StoreID = ?', store.StoreID)?.count
  await screen.getByRole('button', { name: /^客户.*数量/ }).getByText(String(count), { exact: true }).waitFor()
})

test('after a reload that failed offline, the next reload brings back the unfinished sale and the pages below it', async () => {
  const page = await beginSale(owner)
  const { tap, expectPage } = phoneActions(page)
  await page.context().setOffline(true)
  await expect(page.reload()).rejects.toThrow('ERR_INTERNET_DISCONNECTED')
  await page.context().setOffline(false)
  await page.reload()
  await expectSaleKept(page)
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  await expectPage('index/index')
})

test('after signing in again, "back" leads to the print page, which still shows its document', async () => {
  const page = await beginSale(seller)
  const { tap, expectPage, expectText, confirm } = phoneActions(page)
  await tap('打印')
  await expectPage('print/print')
  await expectText('龙井')
  site.db.run('delete from session where UserID = ?', seller.UserID)
  await page.goto(`${site.url}/#/pages/goods/goods`)
  await confirm()
  await signIn(page, seller)
  await expectPage('goods/goods')
  await page.goBack()
  await expectPage('print/print')
  await expectText('龙井')
})

test('if another user signs in, an unfinished sale is removed from the phone, and the first user is told at their next sign-in', async () => {
  const page = await beginSale(colleague)
  const { tap, confirm, expectPage, expectText } = phoneActions(page)
  await saveWithExpiredSignIn(page, colleague)
  await signIn(page, owner)
  await expectPage('index/index')
  await expectText('今日销售')
  expect(await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))).not.toMatch(/张三|送到后门/)
  await tap('我的')
  await tap('退出')
  await confirm()
  await signIn(page, colleague)
  await page.getByRole('dialog').getByText('没有保留下来').waitFor()
  await confirm()
  await expectPage('index/index')
  expect(findSales(colleague.UserID)).toEqual([])
})

test('an employee who has lost the right to sell doesn\'t see their unfinished sale, but gets it back together with the right', async () => {
  const page = await beginSale(seller)
  const { expectPage, expectText, screen } = phoneActions(page)
  await saveWithExpiredSignIn(page, seller)
  site.db.update('storeuser', { RoleID: 5 }, { UserID: seller.UserID })
  await signIn(page, seller)
  await expectPage('index/billing/billing')
  await expectText('没有相关权限')
  expect(await screen.getByText(/张三|龙井/).count()).toBe(0)
  // The owner gives the old role back.
  site.db.update('storeuser', { RoleID: 4 }, { UserID: seller.UserID })
  await page.reload()
  await expectSaleKept(page)
})

test('if another user signs in in a second tab, the first tab no longer shows the unfinished sale', async () => {
  const page = await beginSale(owner)
  const next = await page.context().newPage()
  await next.goto(site.url)
  const { tap, confirm, expectPage } = phoneActions(next)
  await tap('我的')
  await tap('退出')
  await confirm()
  await signIn(next, seller)
  await expectPage('index/index')
  await phoneActions(page).expectPage('index/index')
  expect(await page.getByText('张三').count()).toBe(0)
})

/** Gives all files of the app new names, as a new build does. */
const renameBuiltFiles = () => {
  const files = readdirSync(dist, { recursive: true, encoding: 'utf8' }).filter(file => /\.(js|css|html)$/.test(file))
  const names = files.filter(file => file.startsWith('assets')).map(file => basename(file))
  for (const file of files) {
    const path = join(dist, file)
    const text = names.reduce((before, name) => before.replaceAll(name, name.replace(/(\.\w+)$/, 'x$1')), readFileSync(path, 'utf8'))
    rmSync(path)
    writeFileSync(names.includes(basename(file)) ? path.replace(/(\.\w+)$/, 'x$1') : path, text)
  }
}

test('an unfinished sale is kept when the server gets a new build of the app, and can be saved with it', async () => {
  const page = await beginSale(owner)
  const { tap, confirm, expectPage, expectText } = phoneActions(page)
  const before = findSales(owner.UserID).length
  await loseNextReply(page, '**/salesorderinfo/*')
  await tap('确认保存')
  await expectNotice(page, '可能已保存')
  renameBuiltFiles()
  await page.unroute(preloadedFile)
  // The page's old file is gone, so the app restarts and loads the new one.
  await tap('调用模板')
  await confirm()
  await expectPage('index/billing/useTemplate/useTemplate')
  await expectText('暂无')
  await page.goBack()
  await expectSaleKept(page)
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(findSales(owner.UserID).length).toBe(before + 1)
})

test('an unfinished sale is kept for its store while the phone is used for another store', async () => {
  const page = await beginSale(owner)
  const { tap, confirm, expectPage } = phoneActions(page)
  const before = findSales(owner.UserID).length
  createStore(site.db, owner.UserID, { ShopName: '晨光二店', IndustryID: 3 })
  const next = await page.context().newPage()
  await next.goto(`${site.url}/#/pages/index/index`)
  await phoneActions(next).tap('切换门店')
  await phoneActions(next).tap(/^晨光二店/)
  await next.getByRole('heading', { name: '晨光二店' }).waitFor()

  // Some browsers ignore taps in a background tab.
  await page.bringToFront()
  await tap('确认保存')
  await page.getByRole('dialog').getByText('门店已切换，请重新选择门店').waitFor()
  await confirm()
  await tap(/^晨光二店/)
  await expectPage('index/index')
  await tap('我的')
  await tap('退出')
  await page.getByRole('dialog').getByText('已录入的内容会被清空').waitFor()
  await phoneActions(page).answerDialog('取消')
  await tap('首页')
  await page.reload()
  await tap('切换门店')
  await tap(/^晨光百货/)
  await expectSaleKept(page)
  await tap('确认保存')
  await expectNotice(page, '保存单据成功')
  expect(findSales(owner.UserID).length).toBe(before + 1)
})

test.each([
  ['expects in another format', '"shape":', '"shape":-'],
  ['fails to display', '"forms":', '"forms":0,"before":'],
])('an unfinished sale that the updated app %s is discarded, and a dialog says so', async (_name, storedText, changedText) => {
  const page = await beginSale(owner)
  const { expectPage, expectText, confirm } = phoneActions(page)
  await page.evaluate(([from, to]) => document.addEventListener('visibilitychange', () => {
    sessionStorage.setItem('vantrel.pages', (sessionStorage.getItem('vantrel.pages') ?? '').replaceAll(from, to))
  }), [storedText, changedText] as const)
  await page.reload()
  await page.getByRole('dialog').getByText('上次录入的内容没有保留下来，请重新录入').waitFor()
  await confirm()
  await expectPage('index/billing/billing')
  await expectText('选择货品')
  expect(await page.getByText('张三').count()).toBe(0)
})
