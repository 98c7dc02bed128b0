import { expect, test } from 'vitest'
import type { Product, ProductPage } from '#model/goods.ts'
import { formatTime } from '#src/utils/dates.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const openGoods = async (query: string) => {
  const phone = phoneActions(await store.openPage(`/pages/goods/crud/${query}`))
  return { ...phone, field: (name: string) => phone.screen.getByRole('textbox', { name, exact: true }) }
}

const fetchProduct = (ProductID: number) => store.callApi<Product>('GET', `/product/${ProductID}`)
const fetchStockTotals = async () =>
  (await store.callApi<ProductPage>('POST', '/product/list/page/v2', { ProductTypeID: -1 })).Stat ?? { StockAmount: 0, TotalCost: 0 }
const searchGoods = async (Name: string) => (await store.callApi<ProductPage>('POST', '/product/list/page/v2', { Name, ProductTypeID: -1 })).Products

test('a new product gets its opening stock; a copy of it gets its own bar code and no stock', async () => {
  const before = await fetchStockTotals()
  const { tap, field, screen, page, expectPage } = await openGoods('add?upperStory=1')
  await field('货品名称').fill('花生油 5L')
  await field('条形码').fill('690200000001')
  await field('库存成本价').fill('60')
  await expect.poll(() => field('条形码').inputValue()).toBe('6902000000018')
  await field('批发价').fill('72')
  await field('零售价').fill('85')
  await field('库存').fill('20')
  await tap('保存')
  await expectNotice(page, '添加成功')
  await expectPage('goods/crud/detail')
  expect(await fetchStockTotals()).toEqual({ StockAmount: before.StockAmount + 20, TotalCost: before.TotalCost + 1200 })

  await tap('复制添加')
  await expectPage('goods/crud/add')
  expect(await field('批发价').inputValue()).toBe('72')
  await tap('生成条形码')
  await tap('保存')
  await expectNotice(page, '添加成功')
  await screen.getByText('6902000000018').waitFor()
  const [copy, original] = await searchGoods('花生油')
  expect(copy).toMatchObject({ RetailPrice: 85, UnitCost: 60, Amount: 0 })
  expect(copy?.BarCode).toMatch(/^\d{13}$/)
  expect(original).toMatchObject({ BarCode: '6902000000018', Amount: 20 })
})

test('a unit that is added while a product is being created is selected for it; a bar code with letters is stored unchanged', async () => {
  const { tap, field, screen, page, expectPage } = await openGoods('add?upperStory=1')
  await field('货品名称').fill('乳胶漆')
  await field('条形码').fill('PAINT-00001-M')
  await tap('单位')
  await expectPage('goods/select/selectUnit')
  await tap('添加')
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('textbox').fill('桶')
  await sheet.getByRole('button', { name: '保存' }).tap()
  await expectPage('goods/crud/add')
  await screen.getByText('桶', { exact: true }).waitFor()
  await tap('保存')
  await expectPage('goods/crud/detail')
  const [paint] = await searchGoods('乳胶漆')
  expect(await fetchProduct(paint?.ProductID ?? 0)).toMatchObject({ unitName: '桶', BarCode: 'PAINT-00001-M' })
})

test('renaming a product doesn\'t undo a sale made in the meantime; a product that was sold can\'t be deleted, and its sales are shown', async () => {
  const oil = await store.addGoods({ ProductName: '菜油', Spec: '5L', Amount: 20, UnitCost: 60, RetailPrice: 85, Introduce: '压榨' })
  const { tap, field, page, screen, expectPage, expectText } = await openGoods(`detail?id=${oil.ProductID}`)
  await tap('编辑')
  await field('货品名称').fill('菜籽油')
  await store.sell(oil, 5, 1)
  await tap('保存')
  await expectNotice(page, '修改成功')
  expect(await fetchProduct(oil.ProductID))
    .toMatchObject({ ProductName: '菜籽油', Code: 'CZY', Amount: 15, UnitCost: 60, RetailPrice: 85, Introduce: '压榨' })

  await tap('删除')
  await page.getByRole('button', { name: '确定' }).tap()
  await page.getByText('该货品已发生【销售业务】').waitFor()
  await page.getByRole('button', { name: '确定' }).last().tap()
  await expectPage('goods/entryRecord/entryRecord')
  expect(page.url()).toContain('switchTab=0')
  await expectText('规格：5L')
  // On a slow connection, a tap on a sale that is still shown under "returns" would open a return with the same number.
  await page.route('**/salereturnorderproductofdetailspagelist/**', () => {})
  await screen.getByRole('tab', { name: '销售退货' }).tap()
  await screen.getByText('规格：5L').waitFor({ state: 'detached', timeout: 5000 })
})

test('if the reply to a changed cost gets lost, the product can be corrected and saved again', async () => {
  const salt = await store.addGoods({ ProductName: '盐', Amount: 10, UnitCost: 2 })
  const { tap, field, page } = await openGoods(`detail?id=${salt.ProductID}`)
  await tap('编辑')
  await field('库存成本价').fill('3')
  await page.route('**/api/product/*', async route => {
    if (route.request().method() !== 'PUT') return route.continue()
    await route.fetch()
    await route.abort()
  })
  await tap('保存')
  await expectNotice(page, '网络异常')
  await page.unroute('**/api/product/*')
  await field('零售价').fill('4')
  await tap('保存')
  await expectNotice(page, '修改成功')
  expect(await fetchProduct(salt.ProductID)).toMatchObject({ UnitCost: 3, RetailPrice: 4 })
})

/** A photo as a phone's camera stores it: lying on its side, with metadata that say how to turn it. */
const createPhoto = async (page: Awaited<ReturnType<typeof openGoods>>['page']) => {
  const drawn = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4000, height: 3000 })
    const pen = canvas.getContext('2d')
    for (let at = 0; pen && at < 15_000; at++) {
      pen.fillStyle = `hsl(${at * 137} 60% 50%)`
      pen.fillRect(at % 150 * 27, Math.floor(at / 150) * 30, 27, 30)
    }
    return canvas.toDataURL('image/jpeg')
  })
  const jpeg = Buffer.from(drawn.split(',')[1] ?? '', 'base64')
  const metadata = Buffer.from(['ffe10022', '457869660000', '49492a0008000000', '0100', '120103000100000006000000', '00000000'].join(''), 'hex')
  return Buffer.concat([jpeg.subarray(0, 2), metadata, jpeg.subarray(2)])
}

test('a product photo that the camera stored sideways is saved upright, with less than 1 MB', async () => {
  const { tap, field, page } = await openGoods('add')
  await field('货品名称').fill('相框')
  const chooser = page.waitForEvent('filechooser')
  await tap('添加图片')
  await (await chooser).setFiles({ name: 'photo.jpg', mimeType: 'image/jpeg', buffer: await createPhoto(page) })
  // Save immediately, while the phone is still shrinking the picture.
  await tap('保存')
  await expectNotice(page, '添加成功')
  const [frame] = await searchGoods('相框')
  const size = await page.evaluate(async path => {
    const file = await (await fetch(`salesapi/${path}`)).blob()
    const { width, height } = await createImageBitmap(file)
    return { width, height, isSmall: file.size < 1_048_576 }
  }, frame?.ProductPic)
  expect(size).toEqual({ width: 1200, height: 1600, isSmall: true })
})

test('after a loss was saved, the product\'s page doesn\'t show the old stock while the new one is loading', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '灯泡', Amount: 10 })
  const { page, screen, tap, field, expectPage, expectText } = phoneActions(await store.openPage(`/pages/goods/crud/detail?id=${ProductID}`))
  const stock = screen.locator('.stock b')
  await expectText('安全库存')
  expect(await stock.innerText()).toBe('10')
  await tap('报损')
  await field('报损数量').fill('3')
  await screen.getByRole('radio').first().check()
  const { promise: replyReleased, resolve: releaseReply } = Promise.withResolvers<void>()
  await page.route(`**/product/${ProductID}/*`, async call => {
    await replyReleased
    await call.continue()
  })
  await tap('保存')
  await expectPage('goods/crud/detail')
  expect(await stock.innerText()).toBe('…')
  releaseReply()
  await expect.poll(() => stock.innerText()).toBe('7')
})

test('a stock check subtracts what was sold after a product was counted, unless the product was counted again', async () => {
  const goods = await Promise.all(['胶带', '麻绳', '蜡烛', '火柴'].map(ProductName => store.addGoods({ ProductName, Amount: 9 })))
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000)
  const counted = goods.map(each => ({
    ...each, unitName: '个', count: 0, price: 0, depositCount: 9, realCount: 8, cost: 0, countedAt: minutesAgo(10).getTime(),
    profitLossCount: '-1', profitLossPrice: '0.00',
  }))
  for (const each of goods) await store.sell(each, 2, 1, { OrderDate: formatTime(minutesAgo(5)) })
  const page = await store.openPage('/pages/detail/inventory/inventory', { ...store.owner, shoppingArr: counted })
  const { tap, expectText } = phoneActions(page)
  const sheet = page.getByRole('dialog')
  const editLine = async (name: string, field: string, text: string) => {
    await tap(new RegExp(`^${name}`))
    await sheet.getByRole('textbox', { name: field }).fill(text)
    await sheet.getByRole('button', { name: '保存' }).tap()
    await sheet.waitFor({ state: 'detached' })
  }
  await tap('添加')
  await editLine('胶带', '备注', '受潮')
  await editLine('麻绳', '实存数量', '8')
  await tap('购物车')
  await sheet.getByRole('textbox', { name: '实存数 蜡烛' }).fill('5')
  await sheet.getByRole('textbox', { name: '实存数 火柴' }).fill('8')
  await sheet.getByRole('button', { name: '选好了' }).tap()
  await expectText('受潮')
  await tap('保存')
  await expectNotice(page, '保存成功')
  const goodsAfterwards = await Promise.all(goods.map(({ ProductID }) => store.callApi<Product>('GET', `/product/${ProductID}`)))
  expect(goodsAfterwards.map(({ Amount }) => Amount)).toEqual([6, 8, 5, 8])
})
