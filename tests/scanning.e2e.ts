/*
 * Sends bar codes to the app in the ways a phone can receive them, and checks that the right
 * products end up in the right sale. Fast key presses stand for a hand scanner, screenshots of a
 * second phone for photos, and a simulated keyboard for composed Chinese input. Most checks rely
 * on the displayed total, since the prices of the shared products make it clear which of them were
 * added. Many tests hold back, delay or abort requests to fix the order in which scans, taps and
 * replies meet. The products are created once while the module loads, and the tests share them.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { SalesOrderInfo } from '#model/sales.ts'
import { createBarcodeSvg } from './barCodes.ts'
import { createComposingKeyboard } from './composingKeyboard.ts'
import { phoneActions } from './phoneActions.ts'
import { startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)
site.db.update('store', { IndustryID: 3 }, { StoreID: store.StoreID })
/**
 * The expected totals are sums of these prices: cola and beer give 7.50, and salt makes it 10.70.
 * Changing a price means recalculating them.
 */
const prices = { 可乐: 3, 啤酒: 4.5, 大米: 62, 盐: 3.2, 牛奶: 12 }
type Goods = keyof typeof prices
const codeByGoods: Partial<Record<string, string>> = {}
const goodsIDByName: Partial<Record<string, number>> = {}
for (const [place, [ProductName, RetailPrice]] of Object.entries(prices).entries()) {
  // Salt gets a code of 7 digits, which the tests for short codes need. The others have 13 digits
  // that end with their place in the list: cola is 6901234567000 and beer 6901234567001.
  const BarCode = ProductName === '盐' ? '6908901' : `690123456700${place}`
  codeByGoods[ProductName] = BarCode
  goodsIDByName[ProductName] = (await store.addGoods({ ProductName, RetailPrice, BarCode, InitialStock: 100, Amount: 100 })).ProductID
}
const unknownCode = '6909999999999'

const wait = (time: number) => new Promise(done => setTimeout(done, time))

/** Opens a page that is used with a hand scanner. The server is slow: it needs 300 to 600 ms for each reply. */
const openWithScanner = async (url = '/pages/index/billing/billing?hover=0&saleButtonTag=1') => {
  const actions = phoneActions(await store.openPage(url))
  const { page, screen, button } = actions
  await button(/扫码|退货/).waitFor()
  await page.route('**/salesapi/api/**', async call => {
    await wait(300 + Math.random() * 300)
    await call.continue()
  })
  return {
    ...actions,
    /** Presses all keys at once, because a busy machine would otherwise be slower than a scanner. */
    scan: (...codes: (Goods | typeof unknownCode)[]) =>
      Promise.all(codes.flatMap(code => [...codeByGoods[code] ?? code, 'Enter']).map(key => page.keyboard.press(key))),
    /** Taps without waiting until the button can be pressed. */
    tapAtOnce: async (name: string) => {
      // Reads the position and taps there, which skips Playwright's wait for an enabled button. A
      // button that isn't visible has no box, and then nothing is tapped.
      const place = await button(name).boundingBox()
      if (place) await page.touchscreen.tap(place.x + place.width / 2, place.y + place.height / 2)
    },
    /** Returns the text of the open dialog, and closes the dialog. */
    readAndCloseDialog: async () => {
      // Waits until the dialog has gone, so that a following call can't read the same dialog a
      // second time.
      const dialog = page.locator('.van-dialog')
      await dialog.waitFor()
      const text = await dialog.textContent()
      await actions.confirm()
      await dialog.waitFor({ state: 'hidden' })
      return text
    },
    // The currency sign stands directly before the sum, so 3.00 doesn't match a total of 13.00.
    expectTotal: (sum: string) => screen.getByText(`总计金额￥${sum}`).waitFor(),
    /** Waits for longer than the server needs to reply, and expects that nothing was added to the sale. */
    expectTotalUnchanged: async () => {
      const total = screen.getByText('总计金额￥')
      const before = await total.textContent()
      // Two of the slowest replies in a row take 1200 ms, so a product that was added by mistake
      // would show up within this time.
      await wait(1500)
      expect(await total.textContent()).toBe(before)
    },
  }
}

/**
 * Returns the last sales, oldest first, as objects from product name to price. Quantities aren't
 * included, and two lines with the same product would merge into one entry.
 */
const fetchLastSales = async (count: number) => {
  const sales = site.db.all<{ OrderID: number }>('select OrderID from salesorder order by OrderID desc limit ?', count)
  return Promise.all(sales.reverse().map(async ({ OrderID }) => {
    const { SaleOrderProducts } = await store.callApi<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)
    return Object.fromEntries(SaleOrderProducts.map(({ ProductName, Price }) => [ProductName, Price]))
  }))
}

/**
 * Aborts a single lookup; the ones after it reach the server again. It must be called before the
 * scan that should fail.
 */
const failNextCodeLookup = (page: Page) => page.route('**/productbybarcode/*', call => call.abort(), { times: 1 })

test('a sale that is saved right after scanning contains all products scanned before the tap; those scanned later go into the next sale', async () => {
  const { tapAtOnce, scan, expectTotal } = await openWithScanner()
  await scan('可乐')
  await expectTotal('3.00')
  // Both lookups are still running when the button is tapped. The sale must wait for them and be
  // saved with three products.
  await scan('啤酒', '大米')
  await tapAtOnce('再记一笔')
  await scan('牛奶')
  // A total of exactly 12.00 shows that the milk has started a new sale and wasn't added to the
  // one being saved.
  await expectTotal('12.00')
  await scan('可乐')
  await tapAtOnce('确认保存')
  await scan('盐')
  await expectTotal('3.20')
  // The salt isn't expected here, because its sale hasn't been saved.
  expect(await fetchLastSales(2)).toEqual([{ 可乐: 3, 啤酒: 4.5, 大米: 62 }, { 牛奶: 12, 可乐: 3 }])
})

test('a scanned code that is unknown or couldn\'t be looked up is named in a dialog, and the codes after it wait until that is closed', async () => {
  const { page, tapAtOnce, scan, readAndCloseDialog, expectTotal, expectTotalUnchanged, tap } = await openWithScanner()
  await scan('可乐')
  await expectTotal('3.00')
  // The beer comes after a code that leads to a dialog, so it has to wait. The tap on the save
  // button mustn't complete the sale either: the total of 7.50 below still includes the first
  // cola.
  await scan(unknownCode, '啤酒')
  await tapAtOnce('再记一笔')
  expect(await readAndCloseDialog()).toContain(unknownCode)
  await expectTotal('7.50')
  await failNextCodeLookup(page)
  await scan('大米', '盐')
  // The failed lookup names the rice by its code. The salt behind it is added once the dialog is
  // closed, which gives 7.50 + 3.20 = 10.70.
  expect(await readAndCloseDialog()).toContain(codeByGoods.大米)
  await expectTotal('10.70')
  // Codes that are scanned while a sheet is open are added after it was closed.
  await tap(/^可乐/)
  const editor = page.getByRole('dialog', { name: '可乐' })
  await editor.getByRole('textbox', { name: '数量' }).fill('2')
  await scan('盐')
  await scan('牛奶')
  await expectTotalUnchanged()
  await editor.getByRole('button', { name: '保存' }).tap()
  // The second cola adds 3.00, the waiting salt 3.20 and the milk 12.00 to the 10.70.
  await expectTotal('28.90')
})

test('a scanned product gets the price quoted to the customer, and isn\'t added if this price can\'t be loaded', async () => {
  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '隔壁饭店', CustomerType: 0 })
  // The customer is quoted 4.00 for the beer, whose normal price is 4.50. The total thus shows
  // which of the two was used.
  await store.callApi('POST', '/customer/offer', { ProductID: goodsIDByName.啤酒, TargetID: CustomerID, WholesalePrice: 4, Desc: '' })
  const { page, screen, button, answerDialog, tapAtOnce, scan, readAndCloseDialog, expectTotal, tap, expectPage } = await openWithScanner()
  await scan('啤酒')
  await expectTotal('4.50')
  await tap(/^客户/)
  let releasePrices = () => {}
  const pricesReleased = new Promise<void>(done => { releasePrices = done })
  // Holds the request for the customer's prices until the test releases it, and then lets it fail.
  // This gives time to check the page while the prices are loading, and the limit of one call lets
  // the retry succeed.
  await page.route('**/offersgetbycustomerid/**', async call => {
    await pricesReleased
    await call.abort()
  }, { times: 1 })
  await screen.locator('.entry', { hasText: '隔壁饭店' }).getByRole('button').tap()
  await expectPage('index/billing/billing')
  // `tap` waits for an enabled button, so its timeout shows that the sale can't be saved while its
  // prices are uncertain.
  await expect(button('再记一笔').tap({ timeout: 2000 }), 'the customer\'s prices are still loading').rejects.toThrow()
  releasePrices()
  await answerDialog('重试')
  // The beer was scanned before the customer was chosen, so the price of a line already in the
  // sale has to change as well.
  await expectTotal('4.00')
  await tap('再记一笔')
  await scan('啤酒')
  await screen.getByText('总计金额').waitFor()
  await tapAtOnce('再记一笔')
  // The prices fail to load for the next scan. The beer must then be named in a dialog instead of
  // being added at 4.50, and scanning it once more gives the quoted 4.00.
  await page.route('**/offersgetbycustomerid/**', call => call.abort(), { times: 1 })
  await scan('啤酒')
  expect(await readAndCloseDialog()).toContain('啤酒')
  await scan('啤酒')
  await expectTotal('4.00')
  expect(await fetchLastSales(1)).toEqual([{ 啤酒: 4 }])
  await tapAtOnce('确认保存')
  await scan('啤酒')
  // After this way of saving, the next sale starts without the customer, so the normal price
  // applies again. After the other save button the quoted price remained in use.
  await expectTotal('4.50')
})

test('on the home page, scanned codes start a sale, even while the camera scanner is open', async () => {
  const { page, scan, tap, expectTotal, expectPage } = await openWithScanner('/pages/index/index')
  // The test browser has no camera the app can use, so the scanner shows a message and stays open.
  // The keys must get through to the app nevertheless.
  await tap('货品扫码')
  await page.getByText('当前设备无法使用相机扫码').waitFor()
  await scan('可乐', '啤酒', '盐')
  await expectPage('index/billing/billing')
  await expectTotal('10.70')
})

/** iPhones draw nothing if the requested part of a photo reaches beyond its edge. */
const imitateIPhonePhotos = () => {
  // The original function has to be kept before it is replaced, because the replacement calls it
  // for the pictures that can be drawn.
  const { drawImage } = CanvasRenderingContext2D.prototype
  CanvasRenderingContext2D.prototype.drawImage = function (picture: CanvasImageSource, ...place: number[]) {
    // Only the long form of `drawImage`, with eight numbers after the picture, selects a part of
    // it. In the shorter forms the numbers describe the target, so zeros are used and the check
    // never applies.
    const [x = 0, y = 0, width = 0, height = 0] = place.length > 4 ? place : []
    // If a photo is 400 wide, a part that starts at 300 and is 200 wide would end at 500, so
    // nothing is drawn. A part of 100 would just fit.
    const isBeyond = picture instanceof ImageBitmap && (x < 0 || y < 0 || x + width > picture.width || y + height > picture.height)
    if (!isBeyond) Reflect.apply(drawImage, this, [picture, ...place])
  }
}

/** Opens the app without https on a phone that can take photos. */
const openWithCamera = async (firstUrl: string) => {
  const actions = phoneActions(await store.openPage('/pages/index/index'))
  // The scripts below take effect in documents loaded after them, so they have to be added before
  // the page moves to the insecure address.
  const { page } = actions
  // Only browsers on phones have `capture`, which tells the app that it can take a photo.
  await page.addInitScript(() => { HTMLInputElement.prototype.capture = '' })
  await page.addInitScript(imitateIPhonePhotos)
  const openInsecurely = (url: string) => page.goto(`${site.insecureUrl}/#${url}`)
  await openInsecurely(firstUrl)
  // A second phone acts as the camera: it shows some HTML, and its screenshot is handed to the app
  // as the photo.
  const camera = await site.openPhone()
  return {
    ...actions,
    openInsecurely,
    photograph: async (html: string, openCamera: () => Promise<void>) => {
      await camera.setContent(`<meta name="viewport" content="width=device-width">${html}`)
      // The wait for the file chooser starts before the camera is opened, since an event that
      // fires earlier would be missed.
      const chooser = page.waitForEvent('filechooser')
      await openCamera()
      await (await chooser).setFiles({ name: 'photo.png', mimeType: 'image/png', buffer: await camera.screenshot() })
    },
  }
}

test('without https, a product can be added to a sale by taking a photo of its bar code', async () => {
  const { page, photograph, tap, expectText } = await openWithCamera('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  // After a photo without a code the scanner stays open, so the next one is taken with its own
  // button rather than from the page.
  await photograph('No code', () => tap('扫码'))
  await page.getByText('照片上没有读到条码').waitFor()
  await photograph(createBarcodeSvg(codeByGoods.盐 ?? '', 'CODE128'), () => page.getByRole('button', { name: '拍照' }).tap())
  await expectText('总计金额￥3.20')
})

test('without https, no other photo can be taken until the first one has been read', async () => {
  const { page, photograph, tap } = await openWithCamera('/pages/index/index')
  const cameraButton = page.getByRole('button', { name: '拍照' })
  const readerReleased = Promise.withResolvers<void>()
  // Holding back the WebAssembly file keeps the first photo unread for as long as the test wants.
  await page.route('**/*.wasm', async file => {
    await readerReleased.promise
    await file.continue()
  })
  await photograph('No code', () => tap('扫码'))
  await page.getByText('加载中...').waitFor()
  // `isVisible` answers at once, so the loading text above has to appear first; otherwise the
  // button might be missing for another reason.
  expect(await cameraButton.isVisible()).toBe(false)
  readerReleased.resolve()
  await cameraButton.waitFor()
})

test('without https, the scanner stays open with a notice if the app can\'t load the file that reads photos', async () => {
  const { page, photograph, tap } = await openWithCamera('/pages/index/index')
  await page.route('**/*.wasm', file => file.abort())
  await photograph('No code', () => tap('扫码'))
  await page.getByRole('alert').getByText('网络异常，请稍后再试').waitFor()
})

test('without https, the code in a photo fills the search or the number field of the page', async () => {
  const { screen, openInsecurely, photograph, tap, expectPage } = await openWithCamera('/pages/index/index')
  for (const route of [
    'goods/goods', 'goods/crud/add', 'index/billing/express', 'index/billing/selectGoods/selectGoods',
    'index/billing/selectInventoryProduct/selectInventoryProduct',
  ]) {
    await openInsecurely(`/pages/${route}`)
    await expectPage(route)
    await photograph(createBarcodeSvg(codeByGoods.盐 ?? '', 'CODE128'), () => tap('扫码'))
    // Reads every input of the page, because the field has a different name on each route. It is
    // polled since reading a photo takes time, and the route is given as the message to show which
    // page failed.
    const readFields = () => screen.locator('input').evaluateAll(fields => fields.map(field => 'value' in field && field.value))
    await expect.poll(readFields, { message: route }).toContain(codeByGoods.盐)
  }
})

test('a short code scanned into an amount or a remark adds its product and leaves the text unchanged; digits typed before it aren\'t part of it', async () => {
  const { page, screen, scan, expectTotal, field, tap } = await openWithScanner()
  /** The app recognises a short code only by its speed. This sets 5 ms between the keys, because a busy machine may be slower. */
  const scanQuickly = async (goods: Goods) => {
    await page.evaluate(() => {
      // Every read of the time stamp moves the clock on by 5 ms, whatever the real speed of the
      // machine.
      let time = performance.now()
      Object.defineProperty(KeyboardEvent.prototype, 'timeStamp', { configurable: true, get: () => time += 5 })
    })
    await scan(goods)
    // The replacement sits on `KeyboardEvent.prototype`, while the real getter belongs to
    // `Event.prototype`. Deleting the replacement therefore brings the real one back, and
    // `configurable` is what permits the deletion.
    await page.evaluate(() => Reflect.deleteProperty(KeyboardEvent.prototype, 'timeStamp'))
  }
  await scan('大米')
  await expectTotal('62.00')
  // The amount field keeps the focus during the scan. The salt must raise the total to 65.20
  // without its digits being appended to the 60.
  await field('折后应收').fill('60')
  await scanQuickly('盐')
  await expectTotal('65.20')
  await screen.getByRole('textbox', { name: '备注' }).fill('送到后门')
  await scanQuickly('盐')
  await expectTotal('68.40')
  expect(await screen.getByRole('textbox', { name: '备注' }).inputValue()).toBe('送到后门')
  await tap(/^大米/)
  // The typed 12 must not become the beginning of the cola's code. The total confirms both: 12 ×
  // 62.00 + 2 × 3.20 + 3.00 = 753.40.
  await page.getByRole('dialog', { name: '大米' }).getByRole('textbox', { name: '数量' }).pressSequentially('12')
  await page.getByRole('dialog', { name: '大米' }).getByRole('button', { name: '保存' }).tap()
  await scan('可乐')
  await expectTotal('753.40')
  // The focus moves to another element in the middle of a code.
  await page.evaluate(code => [...code, 'Enter'].forEach((key, at) => {
    // The first three digits go to a button and the others, with Enter, to the body. The code must
    // be put together across both, which adds one more cola.
    const place = at < 3 ? document.querySelector('button') : document.body
    place?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  }), codeByGoods.可乐 ?? '')
  await expectTotal('756.40')
})

test('with a keyboard that composes Chinese, a code scanned into a field adds its product and leaves the text unchanged', async () => {
  const { page, screen, scan, expectTotal, field, tap, expectPage } = await openWithScanner()
  const { compose, choose, scanMethods } = await createComposingKeyboard(page)
  await scan('盐')
  await expectTotal('3.20')
  await field('备注').fill('送到Anna')
  await field('现金收入').fill('3')
  let cokeCount = 0
  // Tries each way of scanning in a text field, an amount and a rate. The value is read beforehand
  // and compared after every scan, because a composing keyboard may write into the field before
  // the app recognises the code.
  for (const textField of [field('备注'), field('现金收入'), field('折扣率')]) {
    const before = await textField.inputValue()
    for (const scanCode of scanMethods) {
      await textField.focus()
      await scanCode(codeByGoods.可乐 ?? '')
      // Starts from the salt's 3.20 and adds 3.00 per scan. Rounding to two decimals removes the
      // small errors of adding fractions.
      await expectTotal((3.2 + 3 * ++cokeCount).toFixed(2))
      expect(await textField.inputValue()).toBe(before)
    }
  }
  // Outside a field, a keyboard for Chinese only reports the position of each key (`Digit6`), not its character.
  await page.evaluate(code => [...[...code].map(digit => `Digit${digit}`), 'Enter'].forEach(key => {
    // The key is `Process` for all of them, so the app can get the digits only from `code`.
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Process', code: key, bubbles: true }))
  }), codeByGoods.可乐 ?? '')
  await expectTotal('33.20')
  await tap('添加')
  await expectPage('index/billing/selectGoods/selectGoods')
  for (const scanCode of scanMethods) {
    await screen.getByRole('searchbox').focus()
    await scanCode(codeByGoods.牛奶 ?? '')
    // The picker's sum starts at 33.20 and grows by 12.00 for each method: 45.20, 57.20 and 69.20.
    await screen.getByText(`￥${(33.2 + 12 * (scanMethods.indexOf(scanCode) + 1)).toFixed(2)}`).waitFor()
  }
  await tap('选好了')
  await expectTotal('69.20')
  // The amount received now equals the total, so the sale can be saved without a debt.
  await field('现金收入').fill('69.2')
  // Puts the cursor behind the existing text, so the composed words are added at its end.
  await field('备注').press('End')
  // A word that is selected from a keyboard's suggestions arrives as fast as a code, but isn't one.
  await Promise.all([compose('houmenxiexie'), choose('后门，谢谢'), choose('\n')])
  await tap('确认保存')
  // The composed words and the line break must be in the stored remark, which shows that fast
  // input without a code isn't taken away from the field.
  await expect.poll(() => site.db.get('select "Desc" from salesorder order by OrderID desc')).toEqual({ Desc: '送到Anna后门，谢谢\n' })
})

test('a code scanned into the field for a debt or a balance is named in a dialog, and isn\'t entered as an amount', async () => {
  for (const [page, name] of [['index/guest/crud/add', '应收款'], ['personal/pages/personal/account/add?status=add', '当前余额']] as const) {
    const { page: phone, field, confirm } = phoneActions(await store.openPage(`/pages/${page}`))
    await field(name).focus()
    // The keys are sent together to be as fast as a scanner, and end with Enter as a scan does.
    await Promise.all([...unknownCode, 'Enter'].map(key => phone.keyboard.press(key)))
    await phone.getByRole('dialog').getByText(unknownCode).waitFor()
    await confirm()
    expect(Number(await field(name).inputValue())).toBe(0)
  }
})

test('a scanned code is named in a dialog if the user leaves the page before it was looked up', async () => {
  const { page, scan, readAndCloseDialog, expectPage } = await openWithScanner('/pages/index/index')
  // Moves on within the running app, so there is a home page in the history to go back to while
  // the lookup still takes its 300 ms or more.
  await page.evaluate(() => { location.hash = '#/pages/index/billing/billing' })
  await expectPage('index/billing/billing')
  await scan('可乐')
  await page.goBack()
  expect(await readAndCloseDialog()).toContain(codeByGoods.可乐)
})

test('if the app has to restart to open a page, a product that was scanned before is still added to the sale', async () => {
  const { page, scan, expectTotal, tap, expectPage, expectText } = await openWithScanner()
  // The abort isn't limited to one call, so the page's script fails again after the restart. The
  // user then gets a notice on that page and can return to the sale.
  await page.route('**/assets/selectGuest-*', file => file.abort())
  // Set up before the tap that causes the restart, so the load event can't be missed.
  const restart = page.waitForEvent('load')
  await scan('可乐')
  await tap(/^客户/)
  await restart
  await expectPage('index/billing/selectGuest/selectGuest')
  await expectText('网络异常，请稍后再试')
  await page.goBack()
  await expectTotal('3.00')
})

test('codes that are being looked up while the page reloads are added to the sale afterwards', async () => {
  const { page, scan, expectTotal } = await openWithScanner()
  await scan('可乐')
  await expectTotal('3.00')
  await scan('啤酒', '盐')
  // Reloads while both lookups are running. The codes must have been kept outside the page's
  // memory to be looked up again.
  await page.reload()
  await expectTotal('10.70')
})

test('codes scanned while the app restarts on a slow network are added to the product picker once it has loaded', async () => {
  const { page, scan, tap, expectPage, expectText } = await openWithScanner()
  const startReleased = Promise.withResolvers<void>()
  const isStartPage = (url: URL) => url.pathname === '/'
  // The missing script makes the app restart. The route is removed during that restart, so the
  // picker can load the second time.
  await page.route('**/assets/selectGoods-*', file => file.abort())
  await page.route(isStartPage, async file => {
    // Other requests for the same path go through; only the one that loads the document is held
    // back.
    if (!file.request().isNavigationRequest()) return file.continue()
    await page.unroute('**/assets/selectGoods-*')
    await startReleased.promise
    await file.continue()
  })
  // Waits for the request and not for the load event, which can't come while the start page is
  // being held.
  const restart = page.waitForRequest(request => request.isNavigationRequest())
  await tap('选择货品')
  await restart
  await scan('可乐', '啤酒')
  // Leaves the old page time to handle the scanned codes before it is replaced. What it has
  // received by then must survive into the restarted app.
  await wait(2000)
  startReleased.resolve()
  await expectPage('index/billing/selectGoods/selectGoods')
  await expectText('￥7.50')
  await tap('选好了')
  await expectText('总计金额￥7.50')
})

test('scanning adds products to a return, but no more than were sold', async () => {
  // One cola and two beers were sold at 5.00 each. This differs from their normal prices, so the
  // totals below also show that the return uses the price of the sale.
  const [cokeLine, beerLine] = ['可乐', '啤酒'].map((name, index) => ({
    ProductID: goodsIDByName[name], Amount: index + 1, Price: 5, TotalPrice: 5 * index + 5, TotalPriceFinal: 5 * index + 5,
  }))
  const orderID = await store.callApi<number>('POST', '/salesorderinfo', {
    SalesOrder: { SettleAccountID: 1, TotalPrice: 15, TotalPriceFinal: 15, Pay: 15 },
    SaleOrderProducts: [cokeLine, beerLine],
  })
  const { scan, readAndCloseDialog, expectTotal, tap, expectPage } = await openWithScanner(`/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`)
  await tap('退货')
  await expectPage('index/billing/billing')
  await scan('啤酒')
  await expectTotal('5.00')
  await scan('啤酒')
  await expectTotal('10.00')
  // Two beers are already in the return, which is as many as were sold, so the third is refused in
  // a dialog. The cola behind it is still added and brings the total to 15.00.
  await scan('啤酒', '可乐')
  expect(await readAndCloseDialog()).toContain('啤酒')
  await expectTotal('15.00')
})

test('a product scanned into a saved sale isn\'t lost when the page receives the latest version of the sale', async () => {
  const orderID = await store.sell({ ProductID: goodsIDByName.可乐 ?? 0 }, 1, 3)
  const { page, scan, expectTotal, tap } = await openWithScanner(`/pages/detail/sales/saleOrder/saleOrder?orderID=${orderID}`)
  await expectTotal('3.00')
  const codeRequested = Promise.withResolvers<void>()
  // Holds back the prices until the scanned code is being looked up. Together with the next route,
  // this makes the reply with the prices arrive in the middle of that lookup.
  await page.route('**/ProductPrice/*', async call => {
    await codeRequested.promise
    await call.continue()
  })
  await page.route('**/productbybarcode/*', async call => {
    // The wait for the response begins before the released call can go on, so its reply can't be
    // missed.
    codeRequested.resolve()
    await page.waitForResponse('**/ProductPrice/*')
    // `fallback` passes the call on to the earlier route with the slow server, so the lookup ends
    // some time after the prices have arrived.
    await call.fallback()
  })
  // Makes the page fetch the sale again, as after a lost connection.
  await page.evaluate(() => dispatchEvent(new Event('online')))
  const pricesRequested = page.waitForRequest('**/ProductPrice/*')
  await tap('修改')
  // The code is scanned only when the prices have been requested, since the two routes above
  // depend on that order.
  await pricesRequested
  await scan('啤酒')
  await expectTotal('7.50')
  await tap('确认保存')
  await expect.poll(() => fetchLastSales(1)).toEqual([{ 可乐: 3, 啤酒: 4.5 }])
})

test('codes scanned into the product picker while it is loading are added, and it closes only after that', async () => {
  const { tapAtOnce, scan, readAndCloseDialog, expectTotal, tap, expectPage } = await openWithScanner()
  await tap('选择货品')
  await expectPage('index/billing/selectGoods/selectGoods')
  await scan('可乐', '盐')
  // The lookups are still running when the picker is told to close. A total of 6.20 shows that it
  // waited for both cola and salt.
  await tapAtOnce('选好了')
  await expectTotal('6.20')
  await tap('添加')
  await expectPage('index/billing/selectGoods/selectGoods')
  await scan(unknownCode, '啤酒')
  expect(await readAndCloseDialog()).toContain(unknownCode)
  await tap('选好了')
  await expectTotal('10.70')
})

test('a product scanned while the app asks whether to save a purchase is added to it after "cancel", to the next one after "confirm"', async () => {
  const { screen, scan, answerDialog, expectText, tap } = await openWithScanner('/pages/index/billing/billing?hover=1&purchaseButtonTag=1')
  await scan('可乐')
  await expectText('可乐')
  // The purchase has a price of 0, so the page asks a question.
  await tap('再记一笔')
  // The question is still open during this scan, so the beer has to wait for the answer. "Cancel"
  // keeps the purchase open and the beer joins it.
  await scan('啤酒')
  await answerDialog('取消')
  await expectText('啤酒')
  await tap('再记一笔')
  await scan('牛奶')
  await answerDialog('确定')
  await expectText('牛奶')
  // The milk is already shown at this point. Without the cola beside it, the page must be showing
  // the next purchase and not the saved one.
  expect(await screen.getByText('可乐').count()).toBe(0)
})
