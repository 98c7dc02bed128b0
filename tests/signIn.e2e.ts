import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import { createStore } from '#server/stores/createStore.ts'
import { phoneActions } from './phoneActions.ts'
import { fillMobileAndRequestSms, expectNotice, loseNextReply, fillMobileAndCodes, readLastSmsCode, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

let isClosed = false
const site = await startTestSite({
  maintenance: () => isClosed,
  weChatIdentity: async code => code === 'good' || code === 'new' ? { OpenID: code, NickName: code === 'new' ? '陈小姐' : '晨光' } : undefined,
})
const siteWithoutSms = await startTestSite({}, { HasSmsGateway: false })

test('the language can be selected before signing in, and stays after a reload', async () => {
  const page = await site.openPhone()
  await page.goto(site.url)
  await phoneActions(page).tap('语言切换')
  await page.getByRole('option', { name: 'ئۇيغۇر تىلى' }).tap()
  await page.locator('html[lang=ug]').waitFor()
  await page.reload()
  await page.locator('html[lang=ug]').waitFor()
})

test('a new user can follow a link, register, sign in and create a store; a double tap creates only one', async () => {
  const page = await site.openPhone()
  const { type, tap, tickCheckbox, expectText, expectPage, button } = phoneActions(page)
  await page.goto(`${site.url}#/pages/ads/referrer?referrerId=7&referrerStoreId=3`)
  await tap('立即使用')
  await tap('立即登录')
  await tap('免费注册')

  await fillMobileAndCodes(site, page, '13900000001')
  await type('请输入密码', 'abc123')
  await type('请确认密码', 'abc123')
  await expectText('短信验证码验证成功')
  await page.locator(topPage).getByText('请选择来源').tap()
  await page.getByRole('option', { name: '朋友介绍' }).tap()
  await tickCheckbox()
  await tap('免费注册')

  await expectPage('login/login')
  expect(site.db.all('select Mobile, Source, Referrer from user')).toEqual([{ Mobile: '13900000001', Source: '朋友介绍', Referrer: 7 }])
  expect(await page.locator(topPage).getByPlaceholder('请输入手机号').inputValue()).toBe('13900000001')
  await type('请输入密码', 'abc123')
  await tickCheckbox()
  await tap('登录')

  await expectPage('store/store')
  await type('请输入您的店铺名称', '晨光百货')
  await button('确定').dblclick()
  await expectPage('index/index')
  await expectText('晨光百货')
  expect(site.db.all('select ShopName from store')).toEqual([{ ShopName: '晨光百货' }])
})

test('if signing in fails because of maintenance, the network or a wrong password, the app says so, and the next try works', async () => {
  const page = await site.openPhone()
  const { type, tap, tickCheckbox, expectPage, button } = phoneActions(page)
  const blockServer = () => page.route('**/server.html', call => call.abort())
  const unblockServer = () => page.unroute('**/server.html')

  await page.goto(site.url)
  await tap('立即登录')
  await type('请输入手机号', '13900000001')
  await type('请输入密码', 'abc123')
  await tickCheckbox()

  isClosed = true
  await tap('登录')
  await expectNotice(page, '系统维护中')
  isClosed = false

  await blockServer()
  await tap('登录')
  await expectNotice(page, '无法连接服务器')
  await unblockServer()

  await page.route('**/applet/login/**', call => call.abort(), { times: 1 })
  await tap('登录')
  await expectNotice(page, '网络异常，请稍后再试')
  // The next notice replaces this one immediately. By itself it would stay for four seconds.
  await page.getByText('无法连接服务器').waitFor({ state: 'hidden', timeout: 2500 })

  await type('请输入密码', 'abc124')
  await tap('登录')
  await expectNotice(page, '用户名或密码错误')

  // While the server is slow to reply, more taps must not send more requests.
  await type('请输入密码', 'abc123')
  let requestCount = 0
  let releaseReply = () => {}
  const replyReleased = new Promise<void>(resolve => { releaseReply = resolve })
  await page.route('**/applet/login/**', async call => {
    requestCount++
    await replyReleased
    await call.continue()
  })
  await tap('登录')
  await page.getByText('登录中').last().waitFor()
  await button('登录').dispatchEvent('click')
  // The home page accepts taps from the frame in which it is drawn, not before.
  const takesTaps = page.evaluate(() => new Promise<boolean[]>(done => {
    const isPageInFront = () => document.elementFromPoint(innerWidth / 2, innerHeight * 3 / 4)?.closest('.page') !== null
    new MutationObserver((_, changes) => {
      if (!document.querySelector('[data-route="pages/index/index"]')) return
      changes.disconnect()
      const beforeDrawing = isPageInFront()
      requestAnimationFrame(() => setTimeout(() => done([beforeDrawing, isPageInFront()])))
    }).observe(document, { childList: true, subtree: true })
  }))
  releaseReply()
  expect(await takesTaps).toEqual([false, true])
  await expectPage('index/index')
  expect(requestCount).toBe(1)
})

test('a user who has forgotten their password can set a new one and sign in with it', async () => {
  // Forget the text message of the registration, because the server sends only one a minute to the same mobile number.
  site.db.run('delete from attempt')
  const page = await site.openPhone()
  const { type, tap, expectPage, signIn } = phoneActions(page)
  await page.goto(site.url)
  await tap('立即登录')
  await tap('忘记密码')
  await fillMobileAndCodes(site, page, '13900000001')
  await tap('下一步')
  await type('请输入新密码', 'abc12345')
  await type('请确认新密码', 'abc12345')
  await tap('重置密码')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()

  await signIn('13900000001', 'abc12345')
  await expectPage('index/index')
})

test('a verification code still works if the reply to its request got lost and a second request was refused', async () => {
  const page = await site.openPhone()
  const { tap, type } = phoneActions(page)
  const requestCode = async () => {
    await tap('忘记密码')
    await fillMobileAndRequestSms(site, page, '13900000001')
  }
  site.db.run('delete from attempt')
  await page.goto(site.url)
  await tap('立即登录')
  await loseNextReply(page, '**/verifycode/sms/**')
  await requestCode()
  await expectNotice(page, '网络异常')
  await page.goBack()
  await requestCode()
  await expectNotice(page, '请求太频繁')
  await type('请输入图形验证码', '1')
  await type('请输入短信验证码', readLastSmsCode(site))
  await tap('下一步')
  await expectNotice(page, '短信验证码验证成功')
})

test('outside WeChat, a link that is meant for WeChat users opens its page after a sign-in with a mobile number', async () => {
  const page = await site.openPhone()
  const { tap, expectPage, signIn } = phoneActions(page)
  await page.goto(`${site.url}#/pages/goods/goodsDirectTrain`)
  await tap('去登录')
  await signIn('13900000001', 'abc12345')
  await expectPage('goods/goodsDirectTrain')
  await page.locator(topPage).getByText('无货品记录').waitFor()
})

/** Opens a phone with WeChat. `code` is what WeChat returns for a sign-in; without it, the user has refused. */
const openWeChatPhone = async (code?: string) => {
  const page = await site.openPhone()
  await page.context().addInitScript(signInCode => {
    globalThis.vantrelDevice = {
      wechat: {
        isAvailable: async () => true,
        signInCode: async () => signInCode,
        profile: async () => undefined,
        openSupport: async () => false,
      },
    }
  }, code)
  return page
}

const signInWithWeChat = async () => {
  const page = await openWeChatPhone('good')
  const { tap, tickCheckbox } = phoneActions(page)
  await page.goto(site.url)
  await tap('立即登录')
  await tickCheckbox()
  await tap('微信登录')
  await tap('允许')
  return page
}

test('once WeChat is linked to an account, it signs in without a password, and automatically at the next start', async () => {
  const first = await signInWithWeChat()
  const { type, tap, expectPage } = phoneActions(first)
  await expectPage('login/wxLoginCheck')
  await type('输入已注册的手机号码', '13900000001')
  await type('输入登录密码', 'abc12345')
  await tap('绑定账号')
  await expectPage('index/index')

  const second = await signInWithWeChat()
  await phoneActions(second).expectPage('index/index')
  const nextStart = await second.context().newPage()
  await nextStart.goto(site.url)
  await phoneActions(nextStart).expectPage('index/index')
})

const openAndSignIn = async (page: Page, mobile: string, password: string, url = site.url) => {
  await page.goto(url)
  await phoneActions(page).signIn(mobile, password)
}

test('an invited employee without a role is told so, and can sign in once they have one', async () => {
  const callInvitationApi = (path: string) => fetch(`${site.url}/salesapi/api/storeuser/${path}`)
  const readFromSms = (pattern: RegExp) => pattern.exec(site.sms.at(-1)?.Text ?? '')?.[1] ?? ''
  const owner = site.db.get<{ Creator: number }>('select Creator from store')?.Creator
  await callInvitationApi(`acceptinvite/${owner}/13900000005`)
  await callInvitationApi(`checkacceptinvitecodev1/${owner}/13900000005/${readFromSms(/码是(\d+)/)}`)

  const page = await site.openPhone()
  await openAndSignIn(page, '+86 139 0000 0005', readFromSms(/密码是(\w+)/))
  await expectNotice(page, '老板还没有给您分配权限')
  site.db.run('update storeuser set RoleID = 4 where RoleID = 0')
  await phoneActions(page).tap('登录')
  await phoneActions(page).expectPage('index/index')
})

test('the sign-in page uses the stored password only for the number that it belongs to', async () => {
  const phone = await site.openPhone()
  await openAndSignIn(phone, '13900000001', 'abc12345')
  await phoneActions(phone).expectPage('index/index')
  await phone.evaluate(() => localStorage.setItem('vantrel.autoLogin', 'false'))
  const page = await phone.context().newPage()
  const { type, tap, expectPage, screen } = phoneActions(page)
  const offersStoredPassword = async () => await screen.locator('input[type=password]').getAttribute('placeholder') !== '请输入密码'
  await page.goto(site.url)
  await tap('立即登录')
  expect(await offersStoredPassword()).toBe(true)
  await type('请输入手机号', '13900000009')
  expect(await offersStoredPassword()).toBe(false)
  await tap(/^登录$/)
  await expectNotice(page, '请输入密码')
  await type('请输入手机号', '+86 139 0000 0001')
  expect(await offersStoredPassword()).toBe(true)
  await tap(/^登录$/)
  await expectPage('index/index')
})

test('the home page doesn\'t repeat requests that the sign-in has already made', async () => {
  const page = await site.openPhone()
  const requestedPaths: string[] = []
  page.on('request', request => { if (request.url().includes('/salesapi/api/')) requestedPaths.push(new URL(request.url()).pathname) })
  await openAndSignIn(page, '13900000001', 'abc12345')
  await phoneActions(page).expectPage('index/index')
  await page.waitForLoadState('networkidle')
  expect(requestedPaths.length).toBeGreaterThan(10)
  expect(requestedPaths.filter((path, index) => requestedPaths.indexOf(path) !== index)).toEqual([])
})

test('an owner can switch between stores without losing the frequently chosen products', async () => {
  const Creator = site.db.get<{ Creator: number }>('select Creator from store')?.Creator ?? 0
  createStore(site.db, Creator, { ShopName: '晨光二店', IndustryID: 1 })
  const page = await site.openPhone()
  const { tap, expectText, expectPage } = phoneActions(page)
  const chooseStore = (name: string) => page.locator(topPage).getByRole('button', { name }).tap()

  await openAndSignIn(page, '13900000001', 'abc12345')
  await chooseStore('晨光二店')
  await expectPage('index/index')
  await page.evaluate(() => localStorage.setItem('vantrel.oftenGoods', '{"sales_sale_1":[61]}'))
  await tap('切换门店')
  await chooseStore('晨光百货')
  await expectPage('index/index')
  await expectText('晨光百货')

  const nextStart = await page.context().newPage()
  await nextStart.goto(site.url)
  await phoneActions(nextStart).expectPage('index/index')
  await phoneActions(nextStart).expectText('晨光百货')
  expect(await nextStart.evaluate(() => localStorage.getItem('vantrel.oftenGoods'))).toBe('{"sales_sale_1":[61]}')
})

test.each([
  ['a phone that has stored the password', site.url],
  ['a phone without https, which can\'t store the password,', site.insecureUrl],
])('%s signs in again automatically to the store that was open there, until the user signs out or gets another password', async (_name, url) => {
  const [phone, other] = [await site.openPhone(), await site.openPhone()]
  const startApp = async () => {
    const page = await phone.context().newPage()
    await page.goto(url)
    return phoneActions(page)
  }
  site.db.run("update user set DefaultStoreID = (select StoreID from store where ShopName = '晨光百货') where Mobile = '13900000001'")
  await openAndSignIn(phone, '13900000001', 'abc12345', url)
  await phoneActions(phone).expectText('晨光百货')
  await openAndSignIn(other, '13900000001', 'abc12345', url)
  await phoneActions(other).tap('切换门店')
  await other.locator(topPage).getByRole('button', { name: '晨光二店' }).tap()
  await phoneActions(other).expectText('晨光二店')
  await (await startApp()).expectText('晨光百货')

  // The user's password is changed, which ends all sessions.
  const UserID = site.db.get<{ UserID: number }>("select UserID from user where Mobile = '13900000001'")?.UserID
  const { PasswordHash } = site.db.get<{ PasswordHash: string }>('select PasswordHash from user where UserID = ?', UserID) ?? {}
  site.db.run('delete from session')
  site.db.update('user', { PasswordHash: await hashPassword(digestOf('new12345')) }, { UserID })
  const signedOutPhone = await startApp()
  await expectNotice(signedOutPhone.page, url === site.url ? '用户名或密码错误' : '登录已过期，请重新登录')
  await signedOutPhone.type('请输入密码', 'new12345')
  await signedOutPhone.tap('登录')
  await signedOutPhone.expectText('晨光二店')
  site.db.update('user', { PasswordHash }, { UserID })

  await signedOutPhone.tap('我的')
  await signedOutPhone.tap('退出')
  await signedOutPhone.confirm()
  await expectNotice(signedOutPhone.page, '退出中')
  await signedOutPhone.expectPage('login/login')
  // Signing out applies to all tabs of the phone.
  await phoneActions(phone).expectPage('login/login')
  await (await startApp()).tap('立即登录')
})

test('in a browser that can\'t store data, the app says so once, but still works', async () => {
  const page = await site.openPhone()
  await page.addInitScript(() => {
    for (const storage of ['localStorage', 'sessionStorage', 'indexedDB']) {
      Object.defineProperty(window, storage, { get: () => { throw new DOMException('refused', 'SecurityError') } })
    }
  })
  await page.goto(site.url)
  const { tap, expectPage, expectText, confirm, signIn } = phoneActions(page)
  await page.getByText('浏览器不能保存数据').waitFor()
  await confirm()
  await signIn('13900000001', 'abc12345')
  await expectPage('index/index')
  await tap('切换门店')
  await page.locator(topPage).getByRole('button', { name: '晨光二店' }).tap()
  await expectText('晨光二店')
  expect(await page.getByText('浏览器不能保存数据').isVisible()).toBe(false)
})

test('a new WeChat user who follows a link to the customers gets a store, and finds the same one when they follow it again', async () => {
  const followLink = async (code?: string) => {
    const page = await openWeChatPhone(code)
    await page.goto(`${site.url}#/pages/index/guest/guestDirectTrain`)
    return phoneActions(page)
  }
  const findStores = () => site.db.all("select ShopName from store where ShopName like '陈小姐%'")

  await (await followLink()).expectText('请授权后再使用')
  expect(findStores()).toEqual([])
  await (await followLink('new')).expectText('无客户记录')
  await (await followLink('new')).expectText('无客户记录')
  expect(findStores()).toEqual([{ ShopName: '陈小姐的店铺' }])
})

test('without a service for text messages, users are told that the code is on the server', async () => {
  const page = await siteWithoutSms.openPhone()
  await page.goto(`${siteWithoutSms.url}/#/pages/login/register`)
  await fillMobileAndRequestSms(siteWithoutSms, page, '13900000077')
  await expectNotice(page, '短信保存在服务器上')
  await phoneActions(page).tap('没有收到验证码')
  await phoneActions(page).expectText('短信保存在服务器上')
})

test('without a service for text messages, a new employee is told that the password is on the server', async () => {
  const { owner, StoreID } = createTestStore(siteWithoutSms)
  const page = await siteWithoutSms.openPhone()
  const { type, tap, expectText } = phoneActions(page)
  const folder = `${siteWithoutSms.url}/#/pages/personal/pages/personal`
  await page.goto(`${folder}/wxInvite/wxInvite?userId=${owner.userId}&storeID=${StoreID}&storeName=ABC&mobile=0900000000`)
  await type('请输入您的手机号码', '13900000078')
  await tap('接受邀请')
  await expectText('短信保存在服务器上')
  await type('请输入验证码', readLastSmsCode(siteWithoutSms))
  await tap('加入')
  await page.getByText('加入成功，密码在服务器上的短信里').waitFor()
})
