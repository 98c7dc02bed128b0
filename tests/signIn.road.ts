import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startRoad, top } from './road.ts'

let road: Awaited<ReturnType<typeof startRoad>>
let closed = false
beforeAll(async () => { road = await startRoad({ maintenance: () => closed }) })
afterAll(() => road.stop())

const screen = (page: Page) => {
  const onTop = page.locator(top)
  return {
    type: (placeholder: string, text: string) => onTop.getByPlaceholder(placeholder, { exact: true }).fill(text),
    button: (name: string) => onTop.getByRole('button', { name, exact: true }),
    tap: (name: string) => onTop.getByRole('button', { name, exact: true }).tap(),
    tick: () => onTop.getByRole('checkbox').check(),
    reads: (text: string) => onTop.getByText(text).waitFor(),
    route: (path: string) => page.locator(`${top}[data-route="${path}"]`).waitFor(),
  }
}

/** The code that the last picture shows. */
const pictureCode = () => road.db.get<{ Code: string }>("select Code from imagecode where Code <> '' order by Created desc")?.Code ?? ''

test('a newcomer registers, signs in and opens one store, however often the button is tapped', async () => {
  const page = await road.phone()
  const { type, tap, tick, reads, route, button } = screen(page)
  await page.goto(road.url)
  await tap('立即登录')
  await tap('免费注册')

  await type('请输入手机号', '13900000001')
  await page.locator(`${top} img[src^="data:image/jpg"]`).waitFor()
  await type('请输入图形验证码', pictureCode())
  await tap('获取短信验证码')
  await reads('验证码已发送')
  await type('请输入短信验证码', /码是(\d+)/.exec(road.sms.at(-1)?.Text ?? '')?.[1] ?? '')
  await type('请输入密码', 'abc123')
  await type('请确认密码', 'abc123')
  await reads('短信验证码验证成功')
  await page.locator(top).getByText('请选择来源').tap()
  await page.getByRole('option', { name: '朋友介绍' }).tap()
  await tick()
  await tap('免费注册')

  await route('pages/login/login')
  expect(road.db.all('select Mobile, Source from user')).toEqual([{ Mobile: '13900000001', Source: '朋友介绍' }])
  expect(await page.locator(top).getByPlaceholder('请输入手机号').inputValue()).toBe('13900000001')
  await type('请输入密码', 'abc123')
  await tick()
  await tap('登录')

  await route('pages/store/store')
  await type('请输入您的店铺名称', '晨光百货')
  await button('确定').dblclick()
  await route('pages/index/index')
  await reads('晨光百货')
  expect(road.db.all('select ShopName from store')).toEqual([{ ShopName: '晨光百货' }])
})

test('every trouble of the server is told, and the next try works', async () => {
  const page = await road.phone()
  const { type, tap, tick, reads, route, button } = screen(page)
  const away = () => page.route('**/server.html', call => call.abort())
  const back = () => page.unroute('**/server.html')

  await page.goto(road.url)
  await tap('立即登录')
  await type('请输入手机号', '13900000001')
  await type('请输入密码', 'abc123')
  await tick()

  closed = true
  await tap('登录')
  await page.getByText('系统维护中').waitFor()
  closed = false

  await away()
  await tap('登录')
  await page.getByText('无法连接服务器').waitFor()
  await back()

  await page.route('**/applet/login/**', call => call.abort(), { times: 1 })
  await tap('登录')
  await reads('网络异常，请稍后再试')

  await type('请输入密码', 'abc124')
  await tap('登录')
  await reads('用户名或密码错误')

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
  await page.getByText('登录中').waitFor()
  await button('登录').dispatchEvent('click')
  answer()
  await route('pages/index/index')
  expect(asked).toBe(1)
})
