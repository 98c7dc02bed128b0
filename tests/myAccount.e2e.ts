/*
 * Tests the account pages end to end: the actions run on phones in a browser, against a server and
 * database that start once for the whole file. Data from one test is still there in the next, so
 * each account created with `addStoreOwner` has its own mobile number. `openAccountPage` then
 * signs that user in and returns the actions for the page it ends on. The last three tests skip
 * the sign-in form and open their page with `store.openPage`. Most results are read from the page,
 * but deletion and WeChat unlinking are also checked in the database.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hashPassword } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/createStore.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, fillMobileAndCodes, readLastSmsCode, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite({ weChatIdentity: async OpenID => ({ OpenID, NickName: '小明' }) })
const store = createTestStore(site)
const personal = '/pages/personal/pages/personal/personal'

/** Adds a user with a store of their own, who can sign in with a mobile number and a password. */
const addStoreOwner = async (Mobile: string, password: string) => {
  // The mobile number is also the user name. The password is hashed with MD5 before
  // `hashPassword`, so the stored hash belongs to the digest; without that step, signing in
  // through the page would fail if it sends the digest.
  const UserID = addUser(site.db, { UserName: Mobile, Mobile, PasswordHash: await hashPassword(hexMD5(password)) })
  // The store name starts with the mobile number, for example 13900000004的店. The deletion test
  // relies on this to look for the store.
  createStore(site.db, UserID, { ShopName: `${Mobile}的店`, IndustryID: 1 })
}

/** Signs in on a new phone, and opens the page with the user's account. */
const openAccountPage = async (mobile: string, password: string) => {
  // Every call opens another phone, so calling this twice for one user gives two independent
  // sign-ins, as the password test needs.
  const page = await site.openPhone()
  await page.goto(site.url)
  const actions = phoneActions(page)
  await actions.signIn(mobile, password)
  await actions.expectPage('index/index')
  await actions.tap('我的')
  await actions.tap('账户与安全')
  return actions
}

const tapInDialog = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).tap()

test('after changing their mobile number, users sign in with the new one, and the old one can be registered again', async () => {
  await addStoreOwner('13900000001', 'abc123')
  const { page, type, tap, expectText, expectPage, button } = await openAccountPage('13900000001', 'abc123')
  await page.locator(topPage).getByRole('button', { name: '手机' }).tap()
  await tap('更换手机号码')
  await type('输入新手机号', '13900000002')
  await tap('获取验证码')
  await expectNotice(page, '验证码已发送')
  // The code is read after the notice has appeared. Earlier, the server might not have sent it
  // yet.
  await type('请输入验证码', readLastSmsCode(site))

  await type('输入当前账号密码', 'abc124')
  await tap('完成')
  await expectNotice(page, '密码错误')
  await type('输入当前账号密码', 'abc123')
  // The server changes the number, but its reply gets lost.
  await loseNextReply(page, '**/user/mobile/**')
  await tap('完成')
  await expectNotice(page, '网络异常')
  // The server has already stored the new number, so this repeats a finished change, possibly
  // twice because of the double click. The user must see it succeed, not an error about a number
  // that is taken.
  await button('完成').dblclick()
  await expectNotice(page, '绑定成功')
  await expectPage('personal/pages/personal/security/mobile/mobile')
  await expectText('13900000002')

  // At its next start the phone signs in automatically, with the new number.
  await page.goto(`${site.url}?again`)
  await expectPage('index/index')

  // The first phone is still signed in to the account, so the old number has to be tried on a
  // separate one.
  const otherPhone = await site.openPhone()
  await otherPhone.goto(site.url)
  const otherActions = phoneActions(otherPhone)
  await otherActions.signIn('13900000001', 'abc123')
  await expectNotice(otherPhone, '用户名或密码错误')
  await otherActions.tap('免费注册')
  await fillMobileAndCodes(site, otherPhone, '13900000001')
})

test('if the first verification code has expired, the user can request another one and still change their mobile number', async () => {
  await addStoreOwner('13900000005', 'abc123')
  const { page, type, tap } = await openAccountPage('13900000005', 'abc123')
  const requestCode = async () => {
    await tap('获取验证码')
    await expectNotice(page, '验证码已发送')
    await type('请输入验证码', readLastSmsCode(site))
  }
  await page.locator(topPage).getByRole('button', { name: '手机' }).tap()
  await tap('更换手机号码')
  await type('输入新手机号', '13900000006')
  await requestCode()
  await type('输入当前账号密码', 'abc124')
  await tap('完成')
  await expectNotice(page, '密码错误')
  await type('输入当前账号密码', 'abc123')

  // Both statements change the whole table, not just this user's rows. They run after the attempt
  // with the wrong password, so the server has already handled the first code when its record is
  // changed.
  site.db.run('delete from attempt')
  site.db.run("update proof set Created = ''")
  // Only the page sees this time, 61 seconds ahead. Its Date then stands still while timers keep
  // running, and the server keeps its own clock.
  await page.clock.setFixedTime(Date.now() + 61_000)
  await requestCode()
  await tap('完成')
  await expectNotice(page, '绑定成功')
})

test('after a password change, the phone that made it stays signed in, and all others have to sign in again', async () => {
  await addStoreOwner('13900000003', 'abc123')
  // The two sign-ins run one after the other, because the second `await` starts when the first is
  // done. Both phones are then signed in to the same account.
  const [first, second] = [await openAccountPage('13900000003', 'abc123'), await openAccountPage('13900000003', 'abc123')]
  await first.tap('修改密码')
  await first.type('请输入旧密码', 'wrong1')
  await first.type('请输入新密码 (6-16个字符)', 'new123')
  await first.type('请确认新密码', 'new123')
  await first.tap('重置密码')
  await expectNotice(first.page, '密码错误')
  await first.type('请输入旧密码', 'abc123')
  // After the first click the old password in the form is out of date, so a repeated request could
  // be refused. The double click must still lead to the success notice.
  await first.button('重置密码').dblclick()
  await expectNotice(first.page, '修改成功')
  await tapInDialog(first.page, '取消')
  await first.page.goto(`${site.url}?again`)
  await first.expectPage('index/index')

  // This phone still shows its account page, as nothing has been requested from it since the
  // change. Saving the name sends the request that ends its sign-in.
  await second.page.locator(topPage).getByRole('button', { name: '姓名' }).tap()
  await second.tap('完成')
  await second.page.getByText('登录已过期，请重新登录').waitFor()
  await tapInDialog(second.page, '确定')
  await second.expectPage('login/login')
})

test('deleting an account frees its mobile number, and removes its data from the phone', async () => {
  await addStoreOwner('13900000004', 'abc123')
  const { page, type, tap, expectPage, button } = await openAccountPage('13900000004', 'abc123')
  await page.locator(topPage).getByRole('button', { name: '注销账号' }).tap()
  await fillMobileAndCodes(site, page, '13900000004')
  await tap('下一步')
  await type('请输入您的账号密码', 'abc124')
  await tap('确认注销')
  await expectNotice(page, '密码错误')
  await type('请输入您的账号密码', 'abc123')
  await button('确认注销').dblclick()
  await expectNotice(page, '注销成功')
  await expectPage('login/login')
  expect(await page.evaluate(() => ['token', 'loginInfo', 'storeInfo'].filter(key => localStorage.getItem(`vantrel.${key}`)))).toEqual([])
  expect(site.db.all("select 1 from user where Mobile = '13900000004' union select 1 from store where ShopName like '13900000004%'"))
    .toEqual([])
})

test('an account can be linked to WeChat and unlinked again', async () => {
  await addStoreOwner('13900000007', 'abc123')
  const { page, tap, expectText, expectPage } = await openAccountPage('13900000007', 'abc123')
  // The script takes effect when a document is next loaded, so the page is reloaded before
  // linking. Going back within the app does not run it.
  await page.addInitScript(() => {
    globalThis.vantrelDevice = {
      wechat: {
        isAvailable: async () => true,
        signInCode: async () => 'ming',
        profile: async () => undefined,
        openSupport: async () => false,
      },
    }
  })
  await page.goBack()
  await expectPage('personal/pages/personal/personal')
  await page.reload()
  await tap('绑定')
  await tapInDialog(page, '允许')
  await expectNotice(page, '微信绑定成功')
  await expectText('小明')
  await tap('解绑')
  await tapInDialog(page, '解除绑定')
  await expectNotice(page, '解除绑定成功')
  expect(site.db.all("select WxAppOpenID from user where Mobile = '13900000007'")).toEqual([{ WxAppOpenID: '' }])
})

test('a new profile picture appears on all pages that show it, and a new language applies to the whole app immediately', async () => {
  const page = await store.openPage(personal)
  const { tap, expectText, expectPage } = phoneActions(page)
  const fileChooser = page.waitForEvent('filechooser')
  await tap('修改头像')
  await (await fileChooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await expectNotice(page, '设置头像成功')
  // The locator is evaluated again at each use, so the same one finds the picture on the personal
  // page and later on the security page.
  const portrait = page.locator(`${topPage} .picture img`)
  await portrait.waitFor()
  await tap('账户与安全')
  await expectPage('personal/pages/personal/security/security')
  await portrait.waitFor()
  await tap('返回')

  await tap('系统设置')
  await page.locator(topPage).getByRole('button', { name: '语言切换' }).tap()
  await page.getByRole('radio', { name: 'English' }).tap()
  await expectText('Language')
  await page.goBack()
  await expectText('Current: English')
  await page.goBack()
  await tap('Account and Security')
})

test('in Vietnamese, a delivery address can be saved without a Chinese province', async () => {
  const page = await store.openPage('/pages/personal/pages/personal/security/security', { ...store.owner, Language: 'vi_VN' })
  const { tap, type, expectText } = phoneActions(page)
  // Matches the start of the label, because the button may also contain the address.
  await tap(/^Địa chỉ nhận hàng/)
  await type('Số nhà, tên đường', '12 Nguyễn Huệ, Phường Bến Nghé, Quận 1, TP. Hồ Chí Minh')
  await tap('Lưu')
  await expectNotice(page, 'Lưu thành công')
  await expectText('12 Nguyễn Huệ, Phường Bến Nghé, Quận 1, TP. Hồ Chí Minh')
})

test('on the personal page, only the owner and managers see staff and text messages; a user without a store can create one there', async () => {
  const readRoleAndLinks = async (userID: number) => {
    const page = await store.openPage(personal, store.signIn(userID))
    const role = await page.locator(`${topPage} .tag`).innerText()
    const texts = await page.locator(`${topPage} .page-body`).innerText()
    // The links come out in the order of this list, whatever their order on the page. `toEqual`
    // therefore fails for a missing link as well as for one that the role should not see.
    return [role, ...['跟进记录', '员工管理', '短信设置', '模板管理'].filter(text => texts.includes(text))]
  }
  expect(await readRoleAndLinks(store.owner.userId)).toEqual(['老板', '跟进记录', '员工管理', '短信设置', '模板管理'])
  // The second argument selects the role: 1 is shown as 店长 and 5 as 仓库管理员. The returned user ID is
  // used to sign the employee in.
  expect(await readRoleAndLinks(store.addEmployee('小刘', 1))).toEqual(['店长', '跟进记录', '员工管理', '短信设置', '模板管理'])
  expect(await readRoleAndLinks(store.addEmployee('小杨', 5))).toEqual(['仓库管理员', '模板管理'])

  const { loginInfo, ...newcomer } = store.signIn(addUser(site.db, { UserName: '新来的' }))
  const page = await store.openPage(personal, { ...newcomer, loginInfo: { ...loginInfo, StoreID: 0, ShopName: '' } })
  await phoneActions(page).tap('创建店铺')
  await phoneActions(page).expectPage('store/store')
})
