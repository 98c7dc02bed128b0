import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { SalesOrderInfo } from '#model/sales.ts'
import { bars } from './codes.ts'
import { composingKeyboard } from './composing.ts'
import { hands } from './hands.ts'
import { startRoad } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad()
const store = openStore(road)
road.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
const shelf = { 可乐: 3, 啤酒: 4.5, 大米: 62, 盐: 3.2, 牛奶: 12 }
type Goods = keyof typeof shelf
const codes: Partial<Record<string, string>> = {}
const goodsIDs: Partial<Record<string, number>> = {}
for (const [place, [ProductName, RetailPrice]] of Object.entries(shelf).entries()) {
  const BarCode = ProductName === '盐' ? '6908901' : `690123456700${place}`
  codes[ProductName] = BarCode
  goodsIDs[ProductName] = (await store.addGoods({ ProductName, RetailPrice, BarCode, InitialStock: 100, Amount: 100 })).ProductID
}
const unknown = '6909999999999'

const wait = (time: number) => new Promise(done => setTimeout(done, time))

/** A till with a scanner, whose server takes its time. */
const openTill = async (url = '/pages/index/billing/billing?hover=0&saleButtonTag=1') => {
  const till = hands(await store.phone(url))
  const { page, screen, button } = till
  await button(/扫码|退货/).waitFor()
  await page.route('**/salesapi/api/**', async call => {
    await wait(300 + Math.random() * 300)
    await call.continue()
  })
  return {
    ...till,
    /** All keys at once, as fast as a scanner also on a busy machine. */
    scan: (...read: (Goods | typeof unknown)[]) =>
      Promise.all(read.flatMap(each => [...codes[each] ?? each, 'Enter']).map(key => page.keyboard.press(key))),
    /** A finger that doesn't wait until a button can be pressed. */
    poke: async (name: string) => {
      const place = await button(name).boundingBox()
      if (place) await page.touchscreen.tap(place.x + place.width / 2, place.y + place.height / 2)
    },
    /** What the notice says that waits to be tapped away. */
    named: async () => {
      const notice = page.locator('.van-dialog')
      await notice.waitFor()
      const text = await notice.textContent()
      await till.confirm()
      await notice.waitFor({ state: 'hidden' })
      return text
    },
    total: (sum: string) => screen.getByText(`总计金额￥${sum}`).waitFor(),
    /** Nothing goes on the bill for as long as the server needs to answer. */
    isHeld: async () => {
      const total = screen.getByText('总计金额￥')
      const before = await total.textContent()
      await wait(1500)
      expect(await total.textContent()).toBe(before)
    },
  }
}

const lastSales = async (count: number) => {
  const sales = road.db.all<{ OrderID: number }>('select OrderID from salesorder order by OrderID desc limit ?', count)
  return Promise.all(sales.reverse().map(async ({ OrderID }) => {
    const { SaleOrderProducts } = await store.ask<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)
    return Object.fromEntries(SaleOrderProducts.map(({ ProductName, Price }) => [ProductName, Price]))
  }))
}

/** The request for the next code gets no answer. */
const loseNext = (page: Page) => page.route('**/productbybarcode/*', call => call.abort(), { times: 1 })

test('a press at once saves all that was scanned before it, and what is scanned after it goes on the next bill', async () => {
  const { poke, scan, total } = await openTill()
  await scan('可乐')
  await total('3.00')
  await scan('啤酒', '大米')
  await poke('再记一笔')
  await scan('牛奶')
  await total('12.00')
  await scan('可乐')
  await poke('确认保存')
  await scan('盐')
  await total('3.20')
  expect(await lastSales(2)).toEqual([{ 可乐: 3, 啤酒: 4.5, 大米: 62 }, { 牛奶: 12, 可乐: 3 }])
})

test('what nobody knows, and what got no answer, is named until it is tapped away; what was scanned behind it waits, and nothing is saved without it', async () => {
  const { page, poke, scan, named, total, isHeld, tap } = await openTill()
  await scan('可乐')
  await total('3.00')
  await scan(unknown, '啤酒')
  await poke('再记一笔')
  expect(await named()).toContain(unknown)
  await total('7.50')
  await loseNext(page)
  await scan('大米', '盐')
  expect(await named()).toContain(codes.大米)
  await total('10.70')
  // A sheet holds codes too.
  await tap(/^可乐/)
  const editor = page.getByRole('dialog', { name: '可乐' })
  await editor.getByRole('textbox', { name: '数量' }).fill('2')
  await scan('盐')
  await scan('牛奶')
  await isHeld()
  await editor.getByRole('button', { name: '保存' }).tap()
  await total('28.90')
})

test('goods are billed at the price that their customer was promised, or not at all', async () => {
  const CustomerID = await store.ask<number>('POST', '/customer', { Name: '隔壁饭店', CustomerType: 0 })
  await store.ask('POST', '/customer/offer', { ProductID: goodsIDs.啤酒, TargetID: CustomerID, WholesalePrice: 4, Desc: '' })
  const { page, screen, button, answer, poke, scan, named, total, tap, at } = await openTill()
  await scan('啤酒')
  await total('4.50')
  await tap(/^客户/)
  let bring = () => {}
  const brought = new Promise<void>(done => { bring = done })
  await page.route('**/offersgetbycustomerid/**', async call => {
    await brought
    await call.abort()
  }, { times: 1 })
  await screen.locator('.entry', { hasText: '隔壁饭店' }).getByRole('button').tap()
  await at('index/billing/billing')
  await expect(button('再记一笔').tap({ timeout: 2000 }), 'his prices are on their way').rejects.toThrow()
  bring()
  await answer('重试')
  await total('4.00')
  await tap('再记一笔')
  await scan('啤酒')
  await screen.getByText('总计金额').waitFor()
  await poke('再记一笔')
  await page.route('**/offersgetbycustomerid/**', call => call.abort(), { times: 1 })
  await scan('啤酒')
  expect(await named()).toContain('啤酒')
  await scan('啤酒')
  await total('4.00')
  expect(await lastSales(1)).toEqual([{ 啤酒: 4 }])
  await poke('确认保存')
  await scan('啤酒')
  await total('4.50')
})

test('the first customer is scanned on the home screen, whatever else is open there', async () => {
  const { page, scan, tap, total, at } = await openTill('/pages/index/index')
  await tap('货品扫码')
  await page.getByText('当前设备无法使用相机扫码').waitFor()
  await scan('可乐', '啤酒', '盐')
  await at('index/billing/billing')
  await total('10.70')
})

test('without https, the code on a photo goes on the bill', async () => {
  const { page, total, tap } = await openTill()
  // Browsers have it on phones only.
  await page.addInitScript(() => { HTMLInputElement.prototype.capture = '' })
  await page.goto(`${road.plainUrl}/#/pages/index/billing/billing?hover=0&saleButtonTag=1`)
  const photo = await road.phone()
  const photograph = async (scene: string, openCamera: () => Promise<void>) => {
    await photo.setContent(`<meta name="viewport" content="width=device-width">${scene}`)
    const camera = page.waitForEvent('filechooser')
    await openCamera()
    await (await camera).setFiles({ name: 'photo.png', mimeType: 'image/png', buffer: await photo.screenshot() })
  }
  await photograph('No code', () => tap('扫码'))
  await page.getByText('照片上没有读到条码').waitFor()
  await photograph(bars(codes.盐 ?? '', 'CODE128'), () => page.getByRole('button', { name: '拍照' }).tap())
  await total('3.20')
})

test('a short code is neither an amount nor a remark; a figure that was typed before it is no part of it', async () => {
  const { page, screen, scan, total, field, tap } = await openTill()
  /** Its speed tells such a code: a busy machine may take longer for each key. */
  const scanQuickly = async (goods: Goods) => {
    await page.evaluate(() => {
      let time = performance.now()
      Object.defineProperty(KeyboardEvent.prototype, 'timeStamp', { configurable: true, get: () => time += 5 })
    })
    await scan(goods)
    await page.evaluate(() => Reflect.deleteProperty(KeyboardEvent.prototype, 'timeStamp'))
  }
  await scan('大米')
  await total('62.00')
  await field('折后应收').fill('60')
  await scanQuickly('盐')
  await total('65.20')
  await screen.getByRole('textbox', { name: '备注' }).fill('送到后门')
  await scanQuickly('盐')
  await total('68.40')
  expect(await screen.getByRole('textbox', { name: '备注' }).inputValue()).toBe('送到后门')
  await tap(/^大米/)
  await page.getByRole('dialog', { name: '大米' }).getByRole('textbox', { name: '数量' }).pressSequentially('12')
  await page.getByRole('dialog', { name: '大米' }).getByRole('button', { name: '保存' }).tap()
  await scan('可乐')
  await total('753.40')
  // A page moves the focus in the middle of a code.
  await page.evaluate(code => [...code, 'Enter'].forEach((key, at) => {
    const place = at < 3 ? document.querySelector('button') : document.body
    place?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  }), codes.可乐 ?? '')
  await total('756.40')
})

test('a code is goods too where a keyboard composes Chinese: its field keeps what stood there, and takes what is typed next', async () => {
  const { page, screen, scan, total, field, tap, at } = await openTill()
  const { compose, choose, scans } = await composingKeyboard(page)
  await scan('盐')
  await total('3.20')
  await field('备注').fill('送到Anna')
  await field('现金收入').fill('3')
  let cokes = 0
  for (const place of [field('备注'), field('现金收入'), field('折扣率')]) {
    const before = await place.inputValue()
    for (const scanCode of scans) {
      await place.focus()
      await scanCode(codes.可乐 ?? '')
      await total((3.2 + 3 * ++cokes).toFixed(2))
      expect(await place.inputValue()).toBe(before)
    }
  }
  // Without a field, such a keyboard tells no more than where its keys lie.
  await page.evaluate(code => [...[...code].map(digit => `Digit${digit}`), 'Enter'].forEach(key => {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Process', code: key, bubbles: true }))
  }), codes.可乐 ?? '')
  await total('33.20')
  await tap('添加')
  await at('index/billing/selectGoods/selectGoods')
  for (const scanCode of scans) {
    await screen.getByRole('searchbox').focus()
    await scanCode(codes.牛奶 ?? '')
    await screen.getByText(`￥${(33.2 + 12 * (scans.indexOf(scanCode) + 1)).toFixed(2)}`).waitFor()
  }
  await tap('选好了')
  await total('69.20')
  // A word that was chosen comes as fast as a code.
  await field('现金收入').fill('69.2')
  await field('备注').press('End')
  await Promise.all([compose('houmenxiexie'), choose('后门，谢谢'), choose('\n')])
  await tap('确认保存')
  await expect.poll(() => road.db.get('select "Desc" from salesorder order by OrderID desc')).toEqual({ Desc: '送到Anna后门，谢谢\n' })
})

test('a code is neither a debt nor a balance', async () => {
  for (const [page, name] of [['index/guest/crud/add', '应收款'], ['personal/pages/personal/account/add?status=add', '当前余额']] as const) {
    const { page: phone, field, confirm } = hands(await store.phone(`/pages/${page}`))
    await field(name).focus()
    await Promise.all([...unknown, 'Enter'].map(key => phone.keyboard.press(key)))
    await phone.getByRole('dialog').getByText(unknown).waitFor()
    await confirm()
    expect(Number(await field(name).inputValue())).toBe(0)
  }
})

test('a code whose page was left is named', async () => {
  const { page, scan, named, at } = await openTill('/pages/index/index')
  await page.evaluate(() => { location.hash = '#/pages/index/billing/billing' })
  await at('index/billing/billing')
  await scan('可乐')
  await page.goBack()
  expect(await named()).toContain(codes.可乐)
})

test('where the app has to start anew for a page, what was scanned before is billed first', async () => {
  const { page, scan, total, tap, at, reads } = await openTill()
  await page.route('**/assets/selectGuest-*', file => file.abort())
  const isAnew = page.waitForEvent('load')
  await scan('可乐')
  await tap(/^客户/)
  await isAnew
  await at('index/billing/selectGuest/selectGuest')
  await reads('网络异常，请稍后再试')
  await page.goBack()
  await total('3.00')
})

test('what is being looked up, or waits for it, when the app starts anew is billed once it is there', async () => {
  const { page, scan, total } = await openTill()
  await scan('可乐')
  await total('3.00')
  await scan('啤酒', '盐')
  await page.reload()
  await total('10.70')
})

test('what is scanned while the app starts anew on a slow line is picked once the goods are there', async () => {
  const { page, scan, tap, at, reads } = await openTill()
  const isThere = Promise.withResolvers<void>()
  const start = (url: URL) => url.pathname === '/'
  await page.route('**/assets/selectGoods-*', file => file.abort())
  await page.route(start, async file => {
    if (!file.request().isNavigationRequest()) return file.continue()
    await page.unroute('**/assets/selectGoods-*')
    await isThere.promise
    await file.continue()
  })
  const isAnew = page.waitForRequest(request => request.isNavigationRequest())
  await tap('选择货品')
  await isAnew
  await scan('可乐', '啤酒')
  await wait(2000)
  isThere.resolve()
  await at('index/billing/selectGoods/selectGoods')
  await reads('￥7.50')
  await tap('选好了')
  await reads('总计金额￥7.50')
})

test('goods that come back are scanned, as far as they were sold', async () => {
  const [one, two] = ['可乐', '啤酒'].map((name, place) => ({
    ProductID: goodsIDs[name], Amount: place + 1, Price: 5, TotalPrice: 5 * place + 5, TotalPriceFinal: 5 * place + 5,
  }))
  const orderID = await store.ask<number>('POST', '/salesorderinfo', {
    SalesOrder: { SettleAccountID: 1, TotalPrice: 15, TotalPriceFinal: 15, Pay: 15 },
    SaleOrderProducts: [one, two],
  })
  const { scan, named, total, tap, at } = await openTill(`/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`)
  await tap('退货')
  await at('index/billing/billing')
  await scan('啤酒')
  await total('5.00')
  await scan('啤酒')
  await total('10.00')
  await scan('啤酒', '可乐')
  expect(await named()).toContain('啤酒')
  await total('15.00')
})

test('what is scanned into a saved sale stays there, though the phone was still looking whether others have changed it', async () => {
  const orderID = await store.sell({ ProductID: goodsIDs.可乐 ?? 0 }, 1, 3)
  const { page, scan, total, tap } = await openTill(`/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`)
  await total('3.00')
  const scanned = Promise.withResolvers<void>()
  await page.route('**/ProductPrice/*', async call => {
    await scanned.promise
    await call.continue()
  })
  await page.route('**/productbybarcode/*', async call => {
    scanned.resolve()
    await page.waitForResponse('**/ProductPrice/*')
    await call.fallback()
  })
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await tap('修改')
  await page.waitForRequest('**/ProductPrice/*')
  await scan('啤酒')
  await total('7.50')
  await tap('确认保存')
  await expect.poll(() => lastSales(1)).toEqual([{ 可乐: 3, 啤酒: 4.5 }])
})

test('the goods picker takes codes before its goods are there, and closes only with them', async () => {
  const { poke, scan, named, total, tap, at } = await openTill()
  await tap('选择货品')
  await at('index/billing/selectGoods/selectGoods')
  await scan('可乐', '盐')
  await poke('选好了')
  await total('6.20')
  await tap('添加')
  await at('index/billing/selectGoods/selectGoods')
  await scan(unknown, '啤酒')
  expect(await named()).toContain(unknown)
  await tap('选好了')
  await total('10.70')
})

test('what is scanned while a question is open goes on the bill that its answer leaves', async () => {
  const { screen, scan, answer, reads, tap } = await openTill('/pages/index/billing/billing?hover=1&purchaseButtonTag=1')
  await scan('可乐')
  await reads('可乐')
  // Bought for nothing: the page asks.
  await tap('再记一笔')
  await scan('啤酒')
  await answer('取消')
  await reads('啤酒')
  await tap('再记一笔')
  await scan('牛奶')
  await answer('确定')
  await reads('牛奶')
  expect(await screen.getByText('可乐').count()).toBe(0)
})
