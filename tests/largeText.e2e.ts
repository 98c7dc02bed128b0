/*
 * Checks that pages stay usable with enlarged text or on very small screens: buttons keep their
 * place under a quick thumb, words aren't split, names keep their width, and controls stay within
 * reach. The tests share one store with an expensive product, 空调, whose long price takes up much
 * room in a row. Most of them open a page through `open`, which enlarges the font; the tests on
 * zoom set their own viewport instead. The measuring functions run in the browser and return plain
 * values, which are compared here. Stock and settings changed by one test remain for the next
 * ones.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { phoneActions } from './phoneActions.ts'
import { tapWithRetry, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

/** Opens a page on a narrow phone with a font size of 130 %. */
const open = async (page: string, person: Parameters<typeof store.openPage>[1] = store.owner) => {
  // The page is already loaded when the init script is added, so the larger font appears only
  // after the reload. The script waits for `DOMContentLoaded` because it can run before the root
  // element is there.
  const phone = await store.openPage(page, person, { viewport: { width: 360, height: 740 } })
  await phone.addInitScript(() => addEventListener('DOMContentLoaded', () => { document.documentElement.style.fontSize = '130%' }))
  await phone.reload()
  return phoneActions(phone)
}

/** Finds controls, tags and names from records that reach beyond the edge of the screen, where no scrolling helps. */
const findUnreachable = (page: Page) => page.evaluate(() => {
  // The function runs in the browser and can't use anything from this file. The selector is
  // limited to controls, tags and names within a page.
  const parts = [...document.querySelectorAll<HTMLElement>('.page :is(button, input, a, .tag, .head bdi)')]
  return parts.flatMap(part => {
    const { left, right, width } = part.getBoundingClientRect()
    // Hidden parts and those without width count as fine. For the others, up to 2 pixels of
    // overhang are tolerated: on a screen 180 wide, a right edge at 181 passes, and one at 183
    // doesn't.
    const isIn = !part.checkVisibility() || !width || left > -2 && right < screen.width + 2
    let around = part.parentElement
    // Climbs until an ancestor has more content than room and scrolls sideways by itself. If there
    // is one, the user can bring the part into view; if not, the loop ends with null.
    while (around && (around.scrollWidth <= around.clientWidth || getComputedStyle(around).overflowX !== 'auto')) {
      around = around.parentElement
    }
    // An empty array vanishes in `flatMap`, so only unreachable parts leave a message and a page
    // without trouble gives [].
    return isIn || around ? [] : `${part.ariaLabel ?? part.innerText} ends at ${right}`
  })
})

/**
 * Eight digits before the decimal point make the rows as crowded as the tests need them. Eleven
 * pieces come to 135802463.5.
 */
const price = 12_345_678.5
const createTotals = (count: number) => ({ TotalPrice: price * count, TotalPriceFinal: price * count })
/**
 * Only 2 pieces are in stock, so the third quick tap goes beyond the stock while the taps must
 * still count.
 */
const { ProductID } = await store.addGoods({
  ProductName: '空调', RetailPrice: price, PurchaseCost: price, InitialStock: 2, Amount: 2, Spec: 'XL', BarCode: '6974101200012',
})
/**
 * Read before the second warehouse is added, so the first entry can't be the new one.
 */
const [mainWarehouseID] = (await store.callApi<{ WarehouseID: number }[]>('GET', '/warehouses')).map(({ WarehouseID }) => WarehouseID)
await store.callApi('POST', '/warehouse', { WarehouseName: '城东分店', Status: 1, Rank: 100 })

/**
 * Taps the plus button of a product three times at the same spot. The button must not move, though the first tap adds a
 * minus button and the quantity, and the third one exceeds the stock.
 */
const tapPlusThreeTimes = async (page: Page) => {
  const plus = page.getByRole('button', { name: '增加 空调' }).last()
  // A trial tap waits until the button is visible, still and not covered, but doesn't press it.
  // Measured earlier, the position could be that of a button still in motion.
  await plus.tap({ trial: true })
  const plusBox = await plus.boundingBox()
  // `delayPlaywrightTapsOnNewContent` covers the spot after a tap. Without that, the taps follow each other quickly.
  const quick = await page.addStyleTag({ content: '#resting-thumb { display: none }' })
  // The position is measured once and used for three taps, 18 pixels right and 22 below the corner
  // of the button. A tap on the locator would look for the button again and so hide that it had
  // moved.
  for (let taps = 0; taps < 3; taps++) await page.touchscreen.tap(Number(plusBox?.x) + 18, Number(plusBox?.y) + 22)
  // The cover is put back for the taps that follow. The check with `instanceof` is for the type,
  // as the handle stands for any node.
  await quick.evaluate(style => { if (style instanceof Element) style.remove() })
}
const countField = (page: Page) => page.getByLabel('数量 空调').last()
/**
 * Leaves exactly one piece in the form, the starting point for the counts expected later.
 */
const pickCooler = async ({ tap }: ReturnType<typeof phoneActions>) => {
  await tap('选择货品')
  await tap('增加 空调')
  await tap('选好了')
}

// The first value of each row completes the title, the second is the query of the page.
test.each([['a sale', 'from=sales_sale'], ['a transfer', `from=purchase&fromPage=transfer&ischangePrice=true&warehouseID=${mainWarehouseID}`]])(
  'three quick taps on the plus button add three pieces to %s, and another three quick taps in the cart add three more', async (_, query) => {
    const { page, tap } = await open(`/pages/index/billing/selectGoods/selectGoods?${query}`)
    await tapPlusThreeTimes(page)
    expect(await countField(page).inputValue()).toBe('3')
    await tap('购物车')
    await page.getByRole('dialog', { name: '购物车' }).waitFor()
    await tapPlusThreeTimes(page)
    // The cart continues from the 3 pieces chosen on the page, so three more taps lead to 6.
    expect(await countField(page).inputValue()).toBe('6')
  })

test('three quick taps on the plus button add three pieces on transfers, assemblies, offers, reservations and outgoing stock', async () => {
  const transfer = await open('/pages/warehouse/allocationBilling/allocationBilling')
  // The transfer needs its source warehouse before goods are picked.
  await transfer.tap(/^调出仓库/)
  await transfer.page.getByRole('dialog').getByText('主仓库', { exact: true }).tap()
  const assembly = await open('/pages/assemble/productassemble/productassemble')
  for (const page of [transfer, assembly]) {
    await pickCooler(page)
    await tapPlusThreeTimes(page.page)
    // One piece from `pickCooler` and three from the quick taps.
    expect(await countField(page.page).inputValue()).toBe('4')
  }

  const offer = await store.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '元宵报价', IsCopy: true },
    OfferProducts: [{ ProductID, ProductName: '空调', OfferPrice: price, Count: 8, PriceType: 1 }],
  })
  const { page: offered } = await open(`/pages/detail/offer/receiveOffer/receiveOffer?GeneralizeOfferID=${offer.ID}`)
  await tapPlusThreeTimes(offered)
  // The offer starts with 8 pieces, and 8 + 3 = 11.
  expect(await countField(offered).inputValue()).toBe('11')

  const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老张小吃店' })
  const order = await store.callApi<number>('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID, DeliveryDate: '2030-01-01', ...createTotals(11), SettleAccountID: 1 },
    ReserveOrderProducts: [{ ProductID, Amount: 11, Price: price, ...createTotals(11) }],
  })
  const { page: reserved, tap } = await open(`/pages/index/orderList/crud/orderInfo?id=${order}`)
  // The reservation is for 11 pieces. Three taps on minus bring it to 8, so the quick taps have
  // room to return to 11. This page shows the quantity as text with two decimals, not in an input.
  for (let taps = 0; taps < 3; taps++) await tap('减少 空调')
  await tapPlusThreeTimes(reserved)
  expect(await countField(reserved).textContent()).toBe('11.00')

  // The stock of 2 wouldn't cover the sale of 20 below, so a stock check raises it to 50 first.
  await store.callApi('POST', '/productcheckstockpost', {
    ProductCheckStock: { WarehouseID: mainWarehouseID },
    ProductCheckStockDetails: [{ ProductID, NewStockAmount: 50 }],
  })
  // The setting is changed before the sale is made, and the sale is then picked on the page for
  // outgoing stock.
  site.db.update('store', { StockInOut: 1 }, { StoreID: store.StoreID })
  await store.sell({ ProductID }, 20, price)
  const leaving = await open('/pages/warehouse/warehouseDetail/warehouseDetail?orderType=CKD')
  await leaving.tap(/^销售单/)
  // Starting at 8 leaves room for three more pieces below the 20 that were sold.
  await countField(leaving.page).fill('8')
  await tapPlusThreeTimes(leaving.page)
  expect(await countField(leaving.page).inputValue()).toBe('11')
}, 90_000)

/** The number of lines that each word of a text takes; more than 1 for a broken word. */
const countLinesPerWord = (text: Locator) => text.evaluate(({ firstChild: text }) => {
  const range = document.createRange()
  return [...text?.textContent?.matchAll(/\S+/g) ?? []].map(({ 0: word, index }) => {
    range.setStart(text ?? document, index)
    range.setEnd(text ?? document, index + word.length)
    return range.getClientRects().length
  })
})

test('at a large font size, the loading notice doesn\'t split words across two lines', async () => {
  const { page } = await open('/pages/index/index', { ...store.owner, Language: 'vi_VN' })
  // The handler never answers, so the list stays unloaded and the notice remains on the screen for
  // measuring.
  await page.route('**/areabase**', () => {})
  // Changing only the hash keeps the document, and with it the larger font and the open session.
  await page.evaluate(() => { location.hash = '#/pages/personal/pages/personal/address/settingAddress' })
  const notice = page.getByText('Đang tải danh sách khu vực Trung Quốc')
  await notice.waitFor()
  // The notice has eight words. Comparing with eight ones also fails if a part of the text wasn't
  // measured.
  expect(await countLinesPerWord(notice)).toEqual(Array(8).fill(1))
})

test('at a large font size, the question whether a document\'s date is right doesn\'t split words or dates across two lines', async () => {
  const { page, tap } = await open('/pages/index/billing/billing?hover=2', { ...store.owner, Language: 'vi_VN' })
  await page.locator('.page:visible input').first().fill('5')
  await tap(/^Ngày/)
  // The question appears when the date isn't the usual one, so the arrow key moves away from the
  // day that is selected at first.
  await page.getByRole('dialog').getByRole('button', { pressed: true }).first().press('ArrowDown')
  await page.getByRole('dialog').getByRole('button', { name: 'Xác định' }).tap()
  await tap(/^Lưu$/)
  const question = page.getByRole('dialog').getByText('Ngày trên phiếu là')
  await question.waitFor()
  // The text contains a date, so the number of words is left open. The set still fails for a split
  // word and for an empty text.
  expect(new Set(await countLinesPerWord(question))).toEqual(new Set([1]))
})

test('at a large font size, a product\'s name on a saved sale isn\'t squeezed by a long amount', async () => {
  const { expectText, screen } = await open(`/pages/detail/sales/saleOrder/saleOrder?orderID=${await store.sell({ ProductID }, 1, 37_036.8)}`)
  await expectText('￥37036.80 × 1')
  // Measures the element around the name, which must keep more than 190 of the 360 pixels beside
  // the amount.
  expect((await screen.getByText('空调').locator('..').boundingBox())?.width).toBeGreaterThan(190)
})

test('the field for the store\'s name grows with a long name, so that all of it can be read', async () => {
  const { field } = await open('/pages/personal/pages/personal/security/stort/stort')
  const height = async () => Number((await field('店铺名称').locator('..').boundingBox())?.height)
  const before = await height()
  await field('店铺名称').fill('惠民生鲜食品配送有限公司深圳市南山区科技园分店')
  // The field may grow a moment after the input, hence the polling.
  await expect.poll(height).toBeGreaterThan(before)
})

// A zoom of 200 % halves the room that a page has, so 360 × 740 becomes 180 × 370 with an
// unchanged font. A larger font keeps the screen and doubles the text.
test.each([
  ['a zoom of 200 %, in Chinese', 'zh_CN', { width: 180, height: 370 }, '100%'],
  ['a zoom of 200 %, in Vietnamese', 'vi_VN', { width: 180, height: 370 }, '100%'],
  ['a font size of 200 %, in Chinese', 'zh_CN', { width: 360, height: 740 }, '200%'],
  ['a font size of 200 %, in Vietnamese', 'vi_VN', { width: 360, height: 740 }, '200%'],
])('all buttons and fields can be reached on the screen at %s', async (_, Language, viewport, fontSize) => {
  // The four runs share a store, so width and language make the name of the product type different
  // in each, for example 日化180zh_CN.
  const ProductTypeID = await store.callApi<number>('POST', '/producttype', { ProductTypeName: `日化${viewport.width}${Language}` })
  const { ProductID: soap } = await store.addGoods({
    ProductName: '香皂洗衣液柠檬味', Spec: '5L', ProductTypeID, RetailPrice: 12.5, InitialStock: 9, Amount: 9,
  })
  // `screen` is set along with the viewport because `findUnreachable` compares with
  // `screen.width`.
  const phone = await store.openPage(
    '/pages/index/billing/billing?hover=0&saleButtonTag=1',
    { ...store.owner, Language },
    { viewport, screen: viewport, reducedMotion: 'reduce' },
  )
  await phone.addInitScript(size => addEventListener('DOMContentLoaded', () => { document.documentElement.style.fontSize = size }), fontSize)
  await phone.reload()
  const { screen, expectPage } = phoneActions(phone)
  await tapWithRetry(screen.locator('[data-begins]'))
  const row = screen.locator('.entry', { hasText: '香皂洗衣液柠檬味' }).first()
  // Two pieces are added first, so the row is measured with its quantity and in its widest state.
  for (let taps = 0; taps < 2; taps++) await row.locator('.stepper button').last().tap()
  expect(await findUnreachable(phone)).toEqual([])
  await screen.locator('.page-foot .button').tap()
  await expectPage('index/billing/billing')
  await screen.locator('.line.row').waitFor()
  expect(await findUnreachable(phone)).toEqual([])
  store.addEmployee('李采购', 3)
  // Each route comes with a part that appears with the content. Measuring before it is there would
  // find nothing to complain about on an empty page.
  for (const [route, part] of [
    [`goods/crud/detail?id=${soap}`, '.page-foot .button'],
    ['report/pages/report/saleCount/saleCount', '.from-to'],
    ['detail/detail', '.summary'],
    ['personal/pages/personal/userManage/userManage', '.tag'],
  ] as const) {
    await phone.goto(`${site.url}/#/pages/${route}`)
    // The address differs only after the #, so a reload is needed for a fresh document.
    await phone.reload()
    await screen.locator(part).first().waitFor()
    expect(await findUnreachable(phone)).toEqual([])
  }
})

test('at a zoom of 150 %, the small pictures in lists are hidden, but not those in forms', async () => {
  // Equals a phone of 375 × 667 at 150 %: 375 / 1.5 = 250 and 667 / 1.5 ≈ 445.
  const viewport = { width: 250, height: 445 }
  const newcomer = phoneActions(await site.openPhone({ viewport }))
  await newcomer.page.goto(`${site.url}/#/pages/login/register`)
  await newcomer.screen.locator('img[src^="data:image/jpg"]').waitFor()
  for (const route of ['index/billing/billing?hover=0&saleButtonTag=1', 'goods/crud/add']) {
    await phoneActions(await store.openPage(`/pages/${route}`, store.owner, { viewport })).button('添加图片').waitFor()
  }
  const { row } = phoneActions(await store.openPage('/pages/goods/goods', store.owner, { viewport }))
  await row('空调').first().waitFor()
  // `isVisible` answers at once and is also false for a missing element, so the row has to be
  // there first.
  expect(await row('空调').first().locator('.picture').isVisible()).toBe(false)
})
