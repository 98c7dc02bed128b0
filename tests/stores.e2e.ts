/*
 * Drives the app in a browser against a test server, and checks what happens when stores are
 * edited, added, switched, disabled and deleted. The tests share one site, one database and one
 * owner, and later tests build on what earlier ones left behind, so they have to run in the
 * written order: the first renames 晨光百货 to 晨光粮油, the third creates 晨光二店, and the last but one
 * deletes both. The screens are operated through phoneActions, while site.db prepares and checks
 * the rows behind them. Lost or delayed replies are simulated by intercepting requests with
 * page.route.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hashPassword } from '#server/accounts/passwords.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, fillStoreDeletionDialog, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
// createTestStore adds the owner without a password, so the tests that go through the sign-in form
// need this one. The stored hash is made from the MD5 hex digest of the password, not from the
// text that is typed.
site.db.update('user', { PasswordHash: await hashPassword(hexMD5('abc123')) }, { UserID: store.owner.userId })

const home = '/pages/index/index'
const storePage = '/pages/personal/pages/personal/security/stort/stort'

/**
 * Waits for the sign-in page before typing, because several tests call this right after a
 * deletion, while the app is still on its way there.
 */
const signIn = async (page: Page) => {
  const owner = phoneActions(page)
  await owner.expectPage('login/login')
  await owner.signIn('13800000001', 'abc123')
}

test('after a store\'s name, trade and address were edited, the other pages show its new name', async () => {
  const page = await store.openPage(home)
  const { screen, tap, field, expectText, expectPage } = phoneActions(page)
  await tap('我的')
  await tap('晨光百货')
  // The full-width comma makes this name invalid. The form has to stay open after the notice,
  // since the next step corrects the name in the same field.
  await field('店铺名称').fill('晨光，粮油')
  await tap('完成')
  await expectNotice(page, '不能输入特殊字符')
  await field('店铺名称').fill('晨光粮油')
  await tap('行业范围')
  await screen.getByRole('radio', { name: '食品酒水' }).tap()
  await tap('经营方式')
  await screen.getByRole('radio', { name: '批零兼营' }).tap()
  await tap('店铺地址')
  const dialog = page.getByRole('dialog', { name: '编辑地址' })
  await dialog.getByRole('textbox').fill('幸福路3号')
  await dialog.getByRole('button', { name: '保存' }).tap()
  await tap('完成')
  await expectPage('personal/pages/personal/personal')
  await expectText('晨光粮油')
  // Going back doesn't load the app again, so the home page has to pick up the new name by itself.
  await page.goBack()
  await screen.getByRole('heading', { name: '晨光粮油' }).waitFor()
})

test('an employee sees no button to delete the store, and the store\'s record can\'t be saved if it couldn\'t be loaded', async () => {
  const seller = store.addEmployee('小李', 4)
  // Opens a different page first, so that the user is signed in and the two routes below are in
  // place before the store page sends its requests.
  const page = await store.openPage('/pages/login/userProtocol/secret', store.signIn(seller))
  // The last segment of an API path is the session token, hence the star. This route keeps failing
  // until it is removed below, whereas the one for the trades fails once and then lets the retry
  // through.
  await page.route(`**/api/store/${store.StoreID}/*`, call => call.abort())
  await page.route('**/industrys/*', call => call.abort(), { times: 1 })
  await page.goto(`${site.url}/#${storePage}`)
  const { button, expectText, tap } = phoneActions(page)
  await expectText('网络异常，请稍后再试')
  // count() doesn't wait, so the error text must have appeared before the missing button means
  // anything. Without a loaded record there must be nothing to save.
  expect(await button('完成').count()).toBe(0)
  await page.unroute(`**/api/store/${store.StoreID}/*`)
  await tap('重试')
  await expectText('食品酒水')
  await button('完成').waitFor()
  // The save button has been waited for, so the form is complete by now and a delete button would
  // be there if the employee could have one.
  expect(await button(/删除/).count()).toBe(0)
})

/**
 * Gives 0 if no store has this name, which is how the deletion test recognizes that a store is
 * gone.
 */
const findStoreID = (name: string) => site.db.get<{ StoreID: number }>('select StoreID from store where ShopName = ?', name)?.StoreID ?? 0

test('a second store joins the brand of the first one, and has none of its products', async () => {
  // Gives the first store a product and a stock of 5, so that the empty list and the quantity 0 in
  // the second store show that the two are kept apart.
  await store.addGoods({ ProductName: '花生油', RetailPrice: 60, InitialStock: 5, Amount: 5 })
  // Uses a new session instead of store.owner, whose token callApi sends with its requests.
  const page = await store.openPage(home, store.signIn(store.owner.userId))
  const { screen, button, tap, field, expectText, expectPage } = phoneActions(page)
  const expectStoreName = (name: string) => screen.getByRole('heading', { name }).waitFor()
  await tap('货品查询')
  await expectText('花生油')
  await page.goBack()
  await tap('切换门店')
  await tap('添加')
  await expectPage('personal/pages/personal/storeList/creatBrand/creatBrand')
  await tap('确认')
  await expectNotice(page, '请输入品牌名称')
  await field('品牌名称').fill('晨光')
  // The double tap must not create two brands, and the one on the next form must not create two
  // stores. The exact list of rows below would show a duplicate of either.
  await button('确认').dblclick()
  await expectNotice(page, '创建成功')
  await screen.getByPlaceholder('请输入您的店铺名称').fill('晨光二店')
  await button('确定').dblclick()
  await expectPage('personal/pages/personal/storeList/storeList')
  await expectText('晨光二店')
  expect(site.db.all('select ShopName, GroupName from store join storegroup using (GroupID)')).toEqual([
    { ShopName: '晨光粮油', GroupName: '晨光' }, { ShopName: '晨光二店', GroupName: '晨光' },
  ])

  await tap('晨光二店')
  await expectStoreName('晨光二店')
  // The first digit after 数量 has to be 0, so a quantity of 5 or 50 doesn't match.
  await button(/^货品.*数量\D*0/).waitFor()
  await tap('货品查询')
  await expectText('无记录')
  // Looks for the first store's product and name only after the empty list has appeared, because
  // count() takes the page as it is at that moment.
  expect(await page.getByText(/花生油|晨光粮油/).count()).toBe(0)
  await page.goBack()
  await tap('切换门店')
  await tap('晨光粮油')
  await expectStoreName('晨光粮油')
})

/** Waits for the notice that the server has a different store open from the phone, and for the list of stores that follows. */
const expectStoreSwitched = async (page: Page) => {
  await page.getByRole('dialog').getByText('门店已切换，请重新选择门店').waitFor()
  await phoneActions(page).confirm()
  await phoneActions(page).expectPage('personal/pages/personal/storeList/storeList')
}

test('if the reply to a switch between stores gets lost, the phone saves nothing in the wrong store', async () => {
  const page = await store.openPage(home, store.signIn(store.owner.userId))
  const { screen, tap, field } = phoneActions(page)
  await page.route('**/store/login/*', async call => {
    // Fetching passes the request on to the server, which carries out the switch. Aborting
    // afterwards hides the reply, so the phone still believes that it is in the first store.
    await call.fetch()
    await call.abort()
  }, { times: 1 })
  await tap('切换门店')
  await tap('晨光二店')
  await expectNotice(page, '网络异常，请稍后再试')
  await page.goto(`${site.url}/#/pages/goods/crud/add`)
  // The address above differs only after the #, so goto alone doesn't load the app again. The
  // reload does, and the script from openPage then writes the first store's login data back to
  // localStorage.
  await page.reload()
  await field('货品名称').fill('走错门的货')
  await tap('保存')
  await expectStoreSwitched(page)
  // The refused product must not have reached the store that the server had switched to.
  expect(site.db.all('select ProductName from product where StoreID = ?', findStoreID('晨光二店'))).toEqual([])
  await tap('晨光二店')
  await screen.getByRole('heading', { name: '晨光二店' }).waitFor()
})

test('if the user presses "back" while the app switches to another store, the switch is still completed', async () => {
  const page = await store.openPage(home, store.signIn(store.owner.userId))
  const { screen, tap } = phoneActions(page)
  await page.route('**/store/login/*', async call => {
    // Goes back while the request is held, so the page that started the switch has been left
    // before the server even receives it.
    await page.evaluate(() => history.back())
    await call.continue()
  }, { times: 1 })
  await tap('切换门店')
  await tap('晨光二店')
  await screen.getByRole('heading', { name: '晨光二店' }).waitFor()
  await tap('货品查询')
  // The second store has had no products so far, so an empty list confirms that the data shown
  // belong to it too, and not just the heading.
  await phoneActions(page).expectText('无记录')
})

test('if "back" has closed a sheet, a reload doesn\'t ask again for the store that was chosen at sign-in', async () => {
  // Without a default store, the owner has to choose one after signing in. A later test sets the
  // default again.
  site.db.update('user', { DefaultStoreID: 0 }, { UserID: store.owner.userId })
  // A phone from openPage would write its login data again at each load. This one starts with
  // nothing stored, so what the reload finds is what the app itself has kept.
  const page = await site.openPhone()
  await page.goto(site.url)
  const { screen, tap, expectPage } = phoneActions(page)
  await signIn(page)
  await tap('晨光二店')
  await screen.getByRole('heading', { name: '晨光二店' }).waitFor()
  await tap('开单')
  const sheet = page.getByRole('button', { name: '出货' })
  await sheet.waitFor()
  await page.goBack()
  // The reload has to wait until the sheet is gone, since the test is about the state that closing
  // it with "back" leaves in the history.
  await sheet.waitFor({ state: 'hidden' })
  await page.reload()
  await expectPage('index/index')
})

test('an owner who works in somebody else\'s store has to switch to their own store before they can add another one', async () => {
  const userId = store.addEmployee('老周', 4)
  // The user now owns a store, but signIn opens the session for the shared store, where he is an
  // employee.
  createStore(site.db, userId, { ShopName: '老周小店', IndustryID: 3 })
  const page = await store.openPage('/pages/personal/pages/personal/storeList/storeList', store.signIn(userId))
  await phoneActions(page).expectText('老周小店')
  await phoneActions(page).tap('添加')
  await expectNotice(page, '请先进入自己的店铺')
})

test('if another tab has switched to a second store, a product entered in the first tab isn\'t saved in the second store', async () => {
  const first = await store.openPage('/pages/goods/crud/add', store.signIn(store.owner.userId))
  const { tap, field } = phoneActions(first)
  await field('货品名称').fill('一店的货')
  // A page of the same context shares localStorage with the first tab, so it is signed in without
  // further setup. The script that openPage added belongs to the first page and doesn't run here.
  const second = await first.context().newPage()
  await second.goto(`${site.url}/#${home}`)
  await phoneActions(second).tap('切换门店')
  await phoneActions(second).tap('晨光二店')
  await second.getByRole('heading', { name: '晨光二店' }).waitFor()
  await tap('保存')
  await expectStoreSwitched(first)
  // Searches without a StoreID, so the product must be missing from both stores, not just from the
  // second one.
  expect(site.db.all("select StoreID from product where ProductName = '一店的货'")).toEqual([])
})

test('after the owner has deleted a store\'s data with a verification code, its staff are still there, and it can sell immediately', async () => {
  // With a default store, signing in after the deletion leads straight to the home page instead of
  // a choice between the two stores.
  site.db.update('user', { DefaultStoreID: store.StoreID }, { UserID: store.owner.userId })
  const findStaff = () => site.db.all('select UserID, RoleID from storeuser where StoreID = ?', store.StoreID)
  // Taken before the deletion and compared with the rows afterwards. It includes the employees
  // that earlier tests have added.
  const before = findStaff()
  const page = await store.openPage(storePage, store.signIn(store.owner.userId))
  const { screen, tap } = phoneActions(page)
  await tap('删除数据')
  // Backing out of the dialog must leave the data alone and allow it to be opened again.
  await page.getByRole('dialog').getByRole('button', { name: '点错了' }).tap()
  await tap('删除数据')
  // Fills in the dialog but leaves the button untapped, so the route that loses the reply can be
  // installed before the request is sent.
  const deleteButton = await fillStoreDeletionDialog(site, page)
  // The reply gets lost after the data were deleted. The second tap must still succeed.
  await page.route('**/data/clear/**', async call => {
    await call.fetch()
    await call.abort()
  }, { times: 1 })
  await deleteButton.tap()
  await expectNotice(page, '网络异常，请稍后再试')
  // Proves that the first attempt did delete the data although the phone reported a network error.
  // The second tap therefore works on a store that is already empty.
  expect(site.db.get('select 1 from product where StoreID = ?', store.StoreID)).toBeUndefined()
  await deleteButton.tap()
  await expectNotice(page, '删除成功')
  expect(findStaff()).toEqual(before)

  await signIn(page)
  await screen.getByRole('heading', { name: '晨光粮油' }).waitFor()
  // Opens a session after the deletion and sends the request directly, because addGoods would use
  // the owner's older token.
  const { token } = store.signIn(store.owner.userId)
  const added = await site.server.inject({
    method: 'POST',
    url: `${apiRoot}/product/${token}`,
    payload: { ProductName: '新米', RetailPrice: 30, InitialStock: 5, Amount: 5, Status: true },
  })
  expect(added.json()).toMatchObject({ ret: 201 })
  await tap('开单')
  await tap('出货')
  await tap('选择货品')
  await screen.locator('.entry', { hasText: '新米' }).getByRole('button', { name: '增加' }).tap()
  await tap('选好了')
  await tap('保存')
  // Neither a customer nor an account was set up after the deletion, so this sale depends on what
  // the store still has or was given again.
  await expectNotice(page, '保存单据成功')
})

test('an owner who deletes a store continues in their other one, and creates a new one after deleting the last', async () => {
  const page = await store.openPage(storePage, store.signIn(store.owner.userId))
  const { screen, tap, expectPage } = phoneActions(page)
  // Signs in on another phone before anything is deleted, so its session dates from when both
  // stores existed.
  const second = phoneActions(await site.openPhone())
  await second.page.goto(site.url)
  await second.signIn('13800000001', 'abc123')
  const deleteStore = async () => {
    await tap('删除店铺')
    await (await fillStoreDeletionDialog(site, page)).tap()
    await expectNotice(page, '删除成功')
    // Deleting a store signs the owner out, so each deletion ends with a new sign-in, and the page
    // that follows shows where the owner ends up.
    await signIn(page)
  }
  await deleteStore()
  await screen.getByRole('heading', { name: '晨光二店' }).waitFor()
  expect(findStoreID('晨光粮油')).toBe(0)
  await tap('我的')
  await tap('晨光二店')
  await deleteStore()
  await expectPage('store/store')
  // The owner has no store left, so their other phone must offer to create one, and not say that they were removed from a store.
  await second.page.goto(site.url)
  await second.expectPage('store/store')
  // expectPage has already waited for the page, so the text is read when the message would be
  // visible.
  expect(await second.screen.innerText()).not.toContain('您已不在门店')
})

test('every page of a disabled store says so, and users can switch to another store', async () => {
  const userId = addUser(site.db, { UserName: '李老板' })
  // map keeps the order of the names, so first is 一店 and second is 二店. The defaults of 0 are there
  // for the type checker, as an array element could be undefined.
  const [first = 0, second = 0] = ['一店', '二店'].map(ShopName => createStore(site.db, userId, { ShopName, IndustryID: 3 }))
  // Builds the login data by hand because store.signIn opens sessions for the shared store, not
  // for this user's own.
  const page = await store.openPage(home, {
    token: openSession(site.db, userId, first),
    loginInfo: userRecord(site.db, userId, first),
    userId,
  })
  const { tap, expectText, expectPage } = phoneActions(page)
  // The home page has to work before the store is disabled, so that the message after the reload
  // is due to the change of Status.
  await expectText('今日销售')
  site.db.update('store', { Status: 0 }, { StoreID: first })
  const disabled = '该门店已被禁用，请联系管理员'
  await page.reload()
  await expectText(disabled)
  await tap('单据')
  await expectText(disabled)
  await page.goBack()
  await tap('切换门店')
  await tap(/^二店/)
  await expectPage('index/index')
  // Polls because the home page may appear before the new store has been written to the user's
  // row.
  await expect.poll(() => site.db.get('select LastStoreID from user where UserID = ?', userId)).toEqual({ LastStoreID: second })
  await tap('单据')
  await expectText('无记录')
})
