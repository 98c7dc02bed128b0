import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import { createStore } from '#server/stores/newStore.ts'
import { hands } from './hands.ts'
import { askForSms, hears, loseAnswer, proveNumber, smsCode, startRoad, top } from './road.ts'

let closed = false
const road = await startRoad({
  maintenance: () => closed,
  weChatIdentity: async code => code === 'good' || code === 'new' ? { OpenID: code, NickName: code === 'new' ? '陈小姐' : '晨光' } : undefined,
})

test('the language is chosen before anybody signs in, and stays', async () => {
  const page = await road.phone()
  await page.goto(road.url)
  await hands(page).tap('语言切换')
  await page.getByRole('option', { name: 'ئۇيغۇر تىلى' }).tap()
  await page.locator('html[lang=ug]').waitFor()
  await page.reload()
  await page.locator('html[lang=ug]').waitFor()
})

test('a newcomer follows a link, registers, signs in and opens one store, however often the button is tapped', async () => {
  const page = await road.phone()
  const { type, tap, tick, reads, at, button } = hands(page)
  await page.goto(`${road.url}#/pages/ads/referrer?referrerId=7&referrerStoreId=3`)
  await tap('立即使用')
  await tap('立即登录')
  await tap('免费注册')

  await proveNumber(road, page, '13900000001')
  await type('请输入密码', 'abc123')
  await type('请确认密码', 'abc123')
  await reads('短信验证码验证成功')
  await page.locator(top).getByText('请选择来源').tap()
  await page.getByRole('option', { name: '朋友介绍' }).tap()
  await tick()
  await tap('免费注册')

  await at('login/login')
  expect(road.db.all('select Mobile, Source, Referrer from user')).toEqual([{ Mobile: '13900000001', Source: '朋友介绍', Referrer: 7 }])
  expect(await page.locator(top).getByPlaceholder('请输入手机号').inputValue()).toBe('13900000001')
  await type('请输入密码', 'abc123')
  await tick()
  await tap('登录')

  await at('store/store')
  await type('请输入您的店铺名称', '晨光百货')
  await button('确定').dblclick()
  await at('index/index')
  await reads('晨光百货')
  expect(road.db.all('select ShopName from store')).toEqual([{ ShopName: '晨光百货' }])
})

test('every trouble of the server is told, and the next try works', async () => {
  const page = await road.phone()
  const { type, tap, tick, at, button } = hands(page)
  const away = () => page.route('**/server.html', call => call.abort())
  const back = () => page.unroute('**/server.html')

  await page.goto(road.url)
  await tap('立即登录')
  await type('请输入手机号', '13900000001')
  await type('请输入密码', 'abc123')
  await tick()

  closed = true
  await tap('登录')
  await hears(page, '系统维护中')
  closed = false

  await away()
  await tap('登录')
  await hears(page, '无法连接服务器')
  await back()

  await page.route('**/applet/login/**', call => call.abort(), { times: 1 })
  await tap('登录')
  await hears(page, '网络异常，请稍后再试')
  // Long before its four seconds are over.
  await page.getByText('无法连接服务器').waitFor({ state: 'hidden', timeout: 2500 })

  await type('请输入密码', 'abc124')
  await tap('登录')
  await hears(page, '用户名或密码错误')

  // A slow answer: taps meanwhile ask nothing more.
  await type('请输入密码', 'abc123')
  let asked = 0
  let answer = () => {}
  const slow = new Promise<void>(resolve => { answer = resolve })
  await page.route('**/applet/login/**', async call => {
    asked++
    await slow
    await call.continue()
  })
  await tap('登录')
  await page.getByText('登录中').last().waitFor()
  await button('登录').dispatchEvent('click')
  // The shop takes taps with the frame that shows it, and none before.
  const takesTaps = page.evaluate(() => new Promise<boolean[]>(done => {
    const look = () => document.elementFromPoint(innerWidth / 2, innerHeight * 3 / 4)?.closest('.page') !== null
    new MutationObserver((_, changes) => {
      if (!document.querySelector('[data-route="pages/index/index"]')) return
      changes.disconnect()
      const unseen = look()
      requestAnimationFrame(() => setTimeout(() => done([unseen, look()])))
    }).observe(document, { childList: true, subtree: true })
  }))
  answer()
  expect(await takesTaps).toEqual([false, true])
  await at('index/index')
  expect(asked).toBe(1)
})

test('a forgotten password gives way to a new one', async () => {
  // A number gets one SMS a minute, and registering took one.
  road.db.run('delete from attempt')
  const page = await road.phone()
  const { type, tap, at, signIn } = hands(page)
  await page.goto(road.url)
  await tap('立即登录')
  await tap('忘记密码')
  await proveNumber(road, page, '13900000001')
  await tap('下一步')
  await type('请输入新密码', 'abc12345')
  await type('请确认新密码', 'abc12345')
  await tap('重置密码')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()

  await signIn('13900000001', 'abc12345')
  await at('index/index')
})

test('the code that came by SMS stays good where its answer got lost, and where another one is refused', async () => {
  const page = await road.phone()
  const { tap, type } = hands(page)
  const askAgain = async () => {
    await tap('忘记密码')
    await askForSms(road, page, '13900000001')
  }
  road.db.run('delete from attempt')
  await page.goto(road.url)
  await tap('立即登录')
  await loseAnswer(page, '**/verifycode/sms/**')
  await askAgain()
  await hears(page, '网络异常')
  await page.goBack()
  await askAgain()
  await hears(page, '请求太频繁')
  await type('请输入图形验证码', '1')
  await type('请输入短信验证码', smsCode(road))
  await tap('下一步')
  await hears(page, '短信验证码验证成功')
})

test('outside WeChat the link leads on after a sign-in with a number', async () => {
  const page = await road.phone()
  const { tap, at, signIn } = hands(page)
  await page.goto(`${road.url}#/pages/goods/goodsDirectTrain`)
  await tap('去登录')
  await signIn('13900000001', 'abc12345')
  await at('goods/goodsDirectTrain')
  await page.locator(top).getByText('无货品记录').waitFor()
})

/** A phone on which WeChat vouches for its owner. */
const weChatPhone = async (code?: string) => {
  const page = await road.phone()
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
  const page = await weChatPhone('good')
  const { tap, tick } = hands(page)
  await page.goto(road.url)
  await tap('立即登录')
  await tick()
  await tap('微信登录')
  await tap('允许')
  return page
}

test('WeChat is bound to a number once, then signs in alone, also by itself at the next start', async () => {
  const first = await signInWithWeChat()
  const { type, tap, at } = hands(first)
  await at('login/wxLoginCheck')
  await type('输入已注册的手机号码', '13900000001')
  await type('输入登录密码', 'abc12345')
  await tap('绑定账号')
  await at('index/index')

  const second = await signInWithWeChat()
  await hands(second).at('index/index')
  const nextStart = await second.context().newPage()
  await nextStart.goto(road.url)
  await hands(nextStart).at('index/index')
})

/** Opens the app, and signs in. */
const enter = async (page: Page, mobile: string, password: string, url = road.url) => {
  await page.goto(url)
  await hands(page).signIn(mobile, password)
}

test('whoever joined by invitation hears that a role is missing, and comes in once there is one', async () => {
  const ask = (path: string) => fetch(`${road.url}/salesapi/api/storeuser/${path}`)
  const word = (form: RegExp) => form.exec(road.sms.at(-1)?.Text ?? '')?.[1] ?? ''
  const owner = road.db.get<{ Creator: number }>('select Creator from store')?.Creator
  await ask(`acceptinvite/${owner}/13900000005`)
  await ask(`checkacceptinvitecodev1/${owner}/13900000005/${word(/码是(\d+)/)}`)

  const page = await road.phone()
  await enter(page, '+86 139 0000 0005', word(/密码是(\w+)/))
  await hears(page, '老板还没有给您分配权限')
  road.db.run('update storeuser set RoleID = 4 where RoleID = 0')
  await hands(page).tap('登录')
  await hands(page).at('index/index')
})

test('a phone shows the password that it remembers for the number that signed in last, and asks for that of any other', async () => {
  const phone = await road.phone()
  await enter(phone, '13900000001', 'abc12345')
  await hands(phone).at('index/index')
  await phone.evaluate(() => localStorage.setItem('vantrel.autoLogin', 'false'))
  const page = await phone.context().newPage()
  const { type, tap, at, screen } = hands(page)
  const isKept = async () => await screen.locator('input[type=password]').getAttribute('placeholder') !== '请输入密码'
  await page.goto(road.url)
  await tap('立即登录')
  expect(await isKept()).toBe(true)
  await type('请输入手机号', '13900000009')
  expect(await isKept()).toBe(false)
  await tap(/^登录$/)
  await hears(page, '请输入密码')
  await type('请输入手机号', '+86 139 0000 0001')
  expect(await isKept()).toBe(true)
  await tap(/^登录$/)
  await at('index/index')
})

test('the home screen asks for nothing that the sign-in has read already', async () => {
  const page = await road.phone()
  const asked: string[] = []
  page.on('request', request => { if (request.url().includes('/salesapi/api/')) asked.push(new URL(request.url()).pathname) })
  await enter(page, '13900000001', 'abc12345')
  await hands(page).at('index/index')
  await page.waitForLoadState('networkidle')
  expect(asked.length).toBeGreaterThan(10)
  expect(asked.filter((path, place) => asked.indexOf(path) !== place)).toEqual([])
})

test('an owner goes from store to store, and finds his everyday goods and customers again', async () => {
  const Creator = road.db.get<{ Creator: number }>('select Creator from store')?.Creator ?? 0
  createStore(road.db, Creator, { ShopName: '晨光二店', IndustryID: 1 })
  const page = await road.phone()
  const { tap, reads, at } = hands(page)
  const row = (name: string) => page.locator(top).getByRole('button', { name }).tap()

  await enter(page, '13900000001', 'abc12345')
  await row('晨光二店')
  await at('index/index')
  await page.evaluate(() => localStorage.setItem('vantrel.oftenGoods', '{"sales_sale_1":[61]}'))
  await tap('切换门店')
  await row('晨光百货')
  await at('index/index')
  await reads('晨光百货')

  const nextStart = await page.context().newPage()
  await nextStart.goto(road.url)
  await hands(nextStart).at('index/index')
  await hands(nextStart).reads('晨光百货')
  expect(await nextStart.evaluate(() => localStorage.getItem('vantrel.oftenGoods'))).toBe('{"sales_sale_1":[61]}')
})

test.each([
  ['a phone that keeps passwords', road.url],
  ['a phone in the shop\'s own network', road.plainUrl],
])('%s goes back by itself into the shop that it had open, until its person signs out or has another password', async (_name, url) => {
  const [phone, other] = [await road.phone(), await road.phone()]
  const start = async () => {
    const page = await phone.context().newPage()
    await page.goto(url)
    return hands(page)
  }
  road.db.run("update user set DefaultStoreID = (select StoreID from store where ShopName = '晨光百货') where Mobile = '13900000001'")
  await enter(phone, '13900000001', 'abc12345', url)
  await hands(phone).reads('晨光百货')
  await enter(other, '13900000001', 'abc12345', url)
  await hands(other).tap('切换门店')
  await other.locator(top).getByRole('button', { name: '晨光二店' }).tap()
  await hands(other).reads('晨光二店')
  await (await start()).reads('晨光百货')

  // What a new password does to all other phones.
  const UserID = road.db.get<{ UserID: number }>("select UserID from user where Mobile = '13900000001'")?.UserID
  const { PasswordHash } = road.db.get<{ PasswordHash: string }>('select PasswordHash from user where UserID = ?', UserID) ?? {}
  road.db.run('delete from session')
  road.db.update('user', { PasswordHash: await hashPassword(digestOf('new12345')) }, { UserID })
  const out = await start()
  await hears(out.page, url === road.url ? '用户名或密码错误' : '登录已过期，请重新登录')
  await out.type('请输入密码', 'new12345')
  await out.tap('登录')
  await out.reads('晨光二店')
  road.db.update('user', { PasswordHash }, { UserID })

  await out.tap('我的')
  await out.tap('退出')
  await out.confirm()
  await hears(out.page, '退出中')
  await out.at('login/login')
  // In all tabs.
  await hands(phone).at('login/login')
  await (await start()).tap('立即登录')
})

test('where the browser keeps nothing, the app says so once and works', async () => {
  const page = await road.phone()
  await page.addInitScript(() => {
    for (const storage of ['localStorage', 'sessionStorage', 'indexedDB']) {
      Object.defineProperty(window, storage, { get: () => { throw new DOMException('refused', 'SecurityError') } })
    }
  })
  await page.goto(road.url)
  const { tap, at, reads, confirm, signIn } = hands(page)
  await page.getByText('浏览器不能保存数据').waitFor()
  await confirm()
  await signIn('13900000001', 'abc12345')
  await at('index/index')
  await tap('切换门店')
  await page.locator(top).getByRole('button', { name: '晨光二店' }).tap()
  await reads('晨光二店')
  expect(await page.getByText('浏览器不能保存数据').isVisible()).toBe(false)
})

test('a newcomer who follows a link to the customers has a store when he gets there, and is known the next time', async () => {
  const arrive = async (code?: string) => {
    const page = await weChatPhone(code)
    await page.goto(`${road.url}#/pages/index/guest/guestDirectTrain`)
    return hands(page)
  }
  const stores = () => road.db.all("select ShopName from store where ShopName like '陈小姐%'")

  await (await arrive()).reads('请授权后再使用')
  expect(stores()).toEqual([])
  await (await arrive('new')).reads('无客户记录')
  await (await arrive('new')).reads('无客户记录')
  expect(stores()).toEqual([{ ShopName: '陈小姐的店铺' }])
})
