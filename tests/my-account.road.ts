/*
 * Walks through the account pages in a browser and checks what the person reads there, and in two
 * tests what is left in the database. One server with one database starts when the file loads and
 * serves all the tests, so those that sign in with a password take a number of their own. They put
 * a user in with `register`, then `signIn` brings a new phone to the account page. The later tests
 * open their page directly with `store.phone`.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { hashPassword } from '#server/accounts/passwords.ts'
import { addUser } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/newStore.ts'
import { hexMD5 } from '#src/utils/digest.ts'
import { hands } from './hands.ts'
import { hears, loseAnswer, proveNumber, smsCode, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

/**
 * Gives back the OpenID it was handed, with a fixed nickname. The WeChat test waits for that
 * nickname on the page once the account is tied.
 */
const road = await startRoad({ weChatIdentity: async OpenID => ({ OpenID, NickName: '小明' }) })
const store = openStore(road)
const personal = '/pages/personal/pages/personal/personal'

/** The owner of a shop, who signs in with a number and a password. */
const register = async (Mobile: string, password: string) => {
  // The hash is made from the MD5 digest, not from the password as typed. A hash of the bare
  // 'abc123' would not fit a sign-in that compares digests.
  const UserID = addUser(road.db, { UserName: Mobile, Mobile, PasswordHash: await hashPassword(hexMD5(password)) })
  createStore(road.db, UserID, { ShopName: `${Mobile}的店`, IndustryID: 1 })
}

/** A phone on which somebody has just signed in, and looks at his account. */
const signIn = async (mobile: string, password: string) => {
  const page = await road.phone()
  await page.goto(road.url)
  const on = hands(page)
  await on.signIn(mobile, password)
  await on.at('index/index')
  await on.tap('我的')
  await on.tap('账户与安全')
  return on
}

/**
 * Looks inside the dialog alone, since the page beneath may have a button of the same name.
 * Without `exact`, a longer name that contains this one would match too.
 */
const answer = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).tap()

test('an account moves to another number, which signs in from then on, and the old one is free', async () => {
  await register('13900000001', 'abc123')
  const { page, type, tap, reads, at, button } = await signIn('13900000001', 'abc123')
  await page.locator(top).getByRole('button', { name: '手机' }).tap()
  await tap('更换手机号码')
  await type('输入新手机号', '13900000002')
  await tap('获取验证码')
  await hears(page, '验证码已发送')
  await type('请输入验证码', smsCode(road))

  // Only the password is wrong here. The code stays in its field and goes along with the next
  // attempts, so a refused password must not use it up.
  await type('输入当前账号密码', 'abc124')
  await tap('完成')
  await hears(page, '密码错误')
  await type('输入当前账号密码', 'abc123')
  // Done, but the answer is lost.
  await loseAnswer(page, '**/user/mobile/**')
  await tap('完成')
  await hears(page, '网络异常')
  // The number has moved already, so this asks for a change that is done. That request, and a
  // second click right behind it, must end in success and not in an error.
  await button('完成').dblclick()
  await hears(page, '绑定成功')
  await at('personal/pages/personal/security/mobile/mobile')
  await reads('13900000002')

  // The next start signs in by itself, with the new number.
  await page.goto(`${road.url}?again`)
  await at('index/index')

  const other = await road.phone()
  await other.goto(road.url)
  const there = hands(other)
  await there.signIn('13900000001', 'abc123')
  await hears(other, '用户名或密码错误')
  await there.tap('免费注册')
  await proveNumber(road, other, '13900000001')
})

test('whoever asks for the code once more moves to his new number with it, though what it proved before has run out', async () => {
  await register('13900000005', 'abc123')
  const { page, type, tap } = await signIn('13900000005', 'abc123')
  const askForCode = async () => {
    await tap('获取验证码')
    await hears(page, '验证码已发送')
    await type('请输入验证码', smsCode(road))
  }
  await page.locator(top).getByRole('button', { name: '手机' }).tap()
  await tap('更换手机号码')
  await type('输入新手机号', '13900000006')
  await askForCode()
  await type('输入当前账号密码', 'abc124')
  await tap('完成')
  await hears(page, '密码错误')
  await type('输入当前账号密码', 'abc123')

  // Neither statement names a number, so both touch the rows of everybody. The tests of a file run
  // one after another by default, so no other test is halfway through at this point.
  road.db.run('delete from attempt')
  road.db.run("update proof set Created = ''")
  // Sets the clock of the page alone 61 seconds ahead. The server does not notice, which is why
  // its rows are changed directly in the database above.
  await page.clock.setFixedTime(Date.now() + 61_000)
  await askForCode()
  await tap('完成')
  await hears(page, '绑定成功')
})

test('a new password puts every other phone out with its next request; the one that changed it goes on', async () => {
  await register('13900000003', 'abc123')
  const [first, second] = [await signIn('13900000003', 'abc123'), await signIn('13900000003', 'abc123')]
  await first.tap('修改密码')
  await first.type('请输入旧密码', 'wrong1')
  await first.type('请输入新密码 (6-16个字符)', 'new123')
  await first.type('请确认新密码', 'new123')
  await first.tap('重置密码')
  await hears(first.page, '密码错误')
  await first.type('请输入旧密码', 'abc123')
  // The first click turns 'abc123' into the former password, so a second request with the same
  // fields would no longer fit. The person must still read that it worked.
  await first.button('重置密码').dblclick()
  await hears(first.page, '修改成功')
  await answer(first.page, '取消')
  await first.page.goto(`${road.url}?again`)
  await first.at('index/index')

  await second.page.locator(top).getByRole('button', { name: '姓名' }).tap()
  await second.tap('完成')
  await second.page.getByText('登录已过期，请重新登录').waitFor()
  await answer(second.page, '确定')
  await second.at('login/login')
})

test('a cancelled account leaves its number free, and nothing on the phone', async () => {
  await register('13900000004', 'abc123')
  const { page, type, tap, at, button } = await signIn('13900000004', 'abc123')
  await page.locator(top).getByRole('button', { name: '注销账号' }).tap()
  await proveNumber(road, page, '13900000004')
  await tap('下一步')
  await type('请输入您的账号密码', 'abc124')
  await tap('确认注销')
  await hears(page, '密码错误')
  await type('请输入您的账号密码', 'abc123')
  await button('确认注销').dblclick()
  await hears(page, '注销成功')
  await at('login/login')
  expect(await page.evaluate(() => ['token', 'loginInfo', 'storeInfo'].filter(key => localStorage.getItem(`vantrel.${key}`)))).toEqual([])
  // The union yields a row if either the user or the shop is left. `createStore` was given the
  // name 13900000004的店, so the shop is found by how its name begins.
  expect(road.db.all("select 1 from user where Mobile = '13900000004' union select 1 from store where ShopName like '13900000004%'"))
    .toEqual([])
})

test('an account is tied to the WeChat of its person, and let go again', async () => {
  await register('13900000007', 'abc123')
  const { page, tap, reads, at } = await signIn('13900000007', 'abc123')
  // An init script runs when a document loads, not in the one already open. The device object
  // therefore exists only after the reload below; going back within the app does not bring it.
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
  await at('personal/pages/personal/personal')
  await page.reload()
  await tap('绑定')
  await answer(page, '允许')
  await hears(page, '微信绑定成功')
  await reads('小明')
  await tap('解绑')
  await answer(page, '解除绑定')
  await hears(page, '解除绑定成功')
  expect(road.db.all("select WxAppOpenID from user where Mobile = '13900000007'")).toEqual([{ WxAppOpenID: '' }])
})

test('the whole app speaks another language at once, and a portrait is seen wherever its person is', async () => {
  const page = await store.phone(personal)
  const { tap, reads, at } = hands(page)
  // Starts to wait before the tap that opens the chooser, and is awaited after it. Awaited here,
  // it would block the tap it depends on.
  const chooser = page.waitForEvent('filechooser')
  await tap('修改头像')
  await (await chooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await hears(page, '设置头像成功')
  const portrait = page.locator(`${top} .picture img`)
  await portrait.waitFor()
  await tap('账户与安全')
  await at('personal/pages/personal/security/security')
  await portrait.waitFor()
  await tap('返回')

  await tap('系统设置')
  await page.locator(top).getByRole('button', { name: '语言切换' }).tap()
  await page.getByRole('radio', { name: 'English' }).tap()
  await reads('Language')
  await page.goBack()
  await reads('Current: English')
  await page.goBack()
  await tap('Account and Security')
})

test('in Vietnam goods are delivered to an address without a province of China', async () => {
  const page = await store.phone('/pages/personal/pages/personal/security/security', { ...store.owner, Language: 'vi_VN' })
  const { tap, type, reads } = hands(page)
  await tap(/^Địa chỉ nhận hàng/)
  await type('Số nhà, tên đường', '12 Nguyễn Huệ, Phường Bến Nghé, Quận 1, TP. Hồ Chí Minh')
  await tap('Lưu')
  await hears(page, 'Lưu thành công')
  await reads('12 Nguyễn Huệ, Phường Bến Nghé, Quận 1, TP. Hồ Chí Minh')
})

test('everybody finds the ways that are his: owner and masters the staff, others none of it, and who has no store makes one', async () => {
  const ways = async (userID: number) => {
    const page = await store.phone(personal, store.signIn(userID))
    const role = await page.locator(`${top} .tag`).innerText()
    const texts = await page.locator(`${top} .page-body`).innerText()
    // The filter keeps the order of this list, so comparing the whole array also proves what is
    // absent. For the warehouse keeper ['仓库管理员', '模板管理'] means that the other three texts are
    // nowhere in the page body.
    return [role, ...['跟进记录', '员工管理', '短信设置', '模板管理'].filter(text => texts.includes(text))]
  }
  expect(await ways(store.owner.userId)).toEqual(['老板', '跟进记录', '员工管理', '短信设置', '模板管理'])
  expect(await ways(store.employ('小刘', 1))).toEqual(['店长', '跟进记录', '员工管理', '短信设置', '模板管理'])
  expect(await ways(store.employ('小杨', 5))).toEqual(['仓库管理员', '模板管理'])

  // This user gets no store in the database, and the sign-in on the phone has to say the same,
  // hence StoreID 0 and no shop name.
  const { loginInfo, ...newcomer } = store.signIn(addUser(road.db, { UserName: '新来的' }))
  const page = await store.phone(personal, { ...newcomer, loginInfo: { ...loginInfo, StoreID: 0, ShopName: '' } })
  await hands(page).tap('创建店铺')
  await hands(page).at('store/store')
})
