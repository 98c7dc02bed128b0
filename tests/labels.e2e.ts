/*
 * Prints product labels from phone pages on a simulated printer and reads back what ended up on
 * the paper. The tests share one site and one store, so products that an earlier test added are
 * still there for later ones. Where a test prints, the printer is simulated first, then the page
 * is reloaded, and only then do the taps begin. The first test finally turns the printed paper
 * into the camera picture, so that the same label has to lead back to its product.
 */
import { expect, test } from 'vitest'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { simulatePrinter } from './printer/simulatePrinter.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { phoneActions } from './phoneActions.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite()
const store = createTestStore(site)

const rice = { ProductName: '东北长粒香米', BarCode: '6901234567892', RetailPrice: 35.9 }
const soap = { ProductName: '香皂', BarCode: '6974101200000', RetailPrice: 4 }

/** Makes the camera of every page see this picture. */
const fakeCamera = (svg: string) => {
  // The function is handed to `addInitScript` and runs in the browser, so it can't use anything
  // from this file except the `svg` passed as its argument.
  const canvas = document.createElement('canvas')
  const picture = new Image()
  picture.src = `data:image/svg+xml,${encodeURIComponent(svg)}`
  navigator.mediaDevices.getUserMedia = async () => {
    // Width and height of the picture are reliable only after decoding, and the canvas needs them
    // before the first drawing.
    await picture.decode()
    canvas.width = picture.width
    canvas.height = picture.height
    // A captured canvas delivers a frame when something is drawn on it. Drawing the same picture
    // every 50 ms keeps the stream alive for a scanner that starts late.
    setInterval(() => canvas.getContext('2d')?.drawImage(picture, 0, 0), 50)
    return canvas.captureStream()
  }
}

test('the printed labels for the products of a sale have the chosen fields, and scanning a label finds its product', async () => {
  const goods = [await store.addGoods(rice), await store.addGoods(soap)]
  // Three pieces of rice and one of soap give 3 × 35.9 + 4 = 111.7 for the order and 3 + 1 = 4
  // labels, the number that the dialog and the second print button must show.
  const printOrderInfo: PrintOrderInfo = {
    orderType: 'XSD',
    isReturn: '0',
    order: {
      OrderID: 7, OrderDate: '2026-12-24 09:03:07', CustomerID: 1, CustomerName: '零售客户',
      Count: 4, TotalPrice: 111.7, TotalPriceFinal: 111.7, SettleAccountID: 1, Desc: '',
    },
    products: goods.map((each, index) => ({ ...each, Amount: index ? 1 : 3, Price: each.RetailPrice, TotalPrice: 0 })),
  }
  const page = await store.openPage('/pages/print/print', { ...store.owner, printOrderInfo, permission: { CAMERA_STORAGE: 1 } })
  const printer = await simulatePrinter(page, { canSearch: true })
  await page.reload()
  const screen = page.locator(topPage)
  const tap = (name: string | RegExp) => screen.getByRole('button', { name }).first().tap()
  const dialog = page.getByRole('dialog')

  await tap(/^打印类型/)
  await page.getByRole('option', { name: '打印货品标签' }).tap()
  await tap('设置')
  // With the label type that is set at first, a further field is refused with a notice. After the
  // change to 58*40mm the same tap is accepted, which the shop's name on the printed label proves
  // below.
  await screen.getByRole('checkbox', { name: '店名' }).tap()
  await expectNotice(page, '只能设置两个显示字段')
  await tap(/^标签类型/)
  await page.getByRole('option', { name: '58*40mm' }).tap()
  await screen.getByRole('checkbox', { name: '店名' }).tap()
  await tap('确定')

  await screen.getByText('全选').tap()
  // Here the number on the button counts the selected products, 2. Once the printer is connected,
  // the button counts labels, 4.
  await tap('打印(2)')
  await dialog.getByText('一共待打印4张').waitFor()
  await dialog.getByRole('button', { name: '打印' }).tap()
  await tap('BlueTooth Printer')
  await expectNotice(page, '连接成功')
  await tap('打印(4)')
  await expectNotice(page, '标签打印完成')
  const { codes, lines, mistakes, svg } = await printer.readPaper('58*40')
  expect(mistakes).toEqual([])
  expect(codes).toEqual([rice, rice, rice, soap].map(({ BarCode }) => BarCode))
  // Without the empty lines, the last four lines belong to the soap, which is printed last: its
  // bar code and the three chosen fields.
  expect(lines.filter(Boolean).slice(-4)).toEqual(['         6974101200000', '    店名：晨光百货', '    名称：香皂', '    价格：￥4'])

  await page.addInitScript(fakeCamera, svg)
  await page.goto(`${site.url}/#/pages/goods/goods`)
  // Only the part after # differs in the new address, which doesn't load a new document. The
  // reload does, and only then does the init script replace the camera.
  await page.reload()
  await tap('扫码')
  await screen.getByText('共1 种货品').waitFor()
  // The search field must contain the scanned code itself, so a single product that was found in
  // some other way isn't enough.
  expect(await screen.getByRole('searchbox').inputValue()).toBe(rice.BarCode)
})

test('labels for an old purchase have the products\' latest bar codes and never the purchase price', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '竹篮', BarCode: '2000000000015' })
  const OrderID = await store.callApi<number>('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: 1, SettleAccountID: 1, TotalPrice: 20, TotalPriceFinal: 20, Pay: 20, IsArrival: 1 },
    PurchaseOrderProducts: [{ ProductID, Amount: 1, Price: 20, TotalPrice: 20 }],
  })
  // The bar code changes after the purchase was saved, from …015 to …039. The label page must
  // therefore take the code from the product and not from the time of the purchase.
  site.db.update('product', { BarCode: '2000000000039' }, { ProductID })
  const { tap, expectText, page } = phoneActions(await store.openPage(`/pages/detail/purchases/purchaseOrder/purchaseOrder?orderID=${OrderID}`))
  await tap('打印')
  await tap(/^打印类型/)
  await page.getByRole('option', { name: '打印货品标签' }).tap()
  await expectText('条形码 : 2000000000039')
  await page.locator(topPage).getByText('全选').tap()
  await tap('打印(1)')
  // 20 is the purchase price, and the product was added without a retail price, so an amount of
  // ￥20 in the dialog could only come from the purchase.
  expect(await page.getByRole('dialog').textContent()).not.toContain('￥20')
})

test('a product gets one label for each piece in stock, and after an interruption only the missing labels are printed', async () => {
  // The three products cover three cases: no bar code, a bar code that can't be printed, and a
  // printable one. The stock of 12.5 pieces must give 12 labels, as half a piece gets none.
  await store.addGoods({ ProductName: '散装糖果', Amount: 9 })
  await store.addGoods({ ProductName: '牙膏', BarCode: 'TB-2024-0000017', Amount: 9 })
  await store.addGoods({ ProductName: '牙刷', BarCode: 'TB-7', RetailPrice: 5, Amount: 12.5 })
  const page = await store.openPage(
    '/pages/printBarcode/printBarcode',
    { ...store.owner, buleToothItem: { deviceId: 'BlueTooth Printer 0', name: 'BlueTooth Printer' } },
  )
  const printer = await simulatePrinter(page)
  await page.reload()
  const screen = page.locator(topPage)
  await screen.getByRole('checkbox', { name: '散装糖果' }).tap()
  await expectNotice(page, '请设置条形码')
  await screen.getByRole('checkbox', { name: '牙膏' }).tap()
  await expectNotice(page, '该条形码无法打印')
  await screen.getByRole('checkbox', { name: '牙刷' }).tap()
  // The two refused products must not count as selected, so the button shows 1.
  await screen.getByRole('button', { name: '打印(1)' }).tap()
  await page.getByRole('dialog').getByText('一共待打印12张').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '打印' }).tap()

  // Switch the printer off in between: afterwards only the missing labels may be printed.
  await expect.poll(async () => (await printer.readPaper()).codes.length, { timeout: 20_000 }).toBeGreaterThan(1)
  // At this point at least two codes are on the paper, so the interruption falls after the start
  // of the job.
  await printer.setState('off')
  await page.getByRole('dialog').getByText('打印中断').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await printer.setState('ready')
  // The price ￥5 serves as the mark of a label, because its line stands on the label once.
  const countLabels = async () => (await printer.readPaper()).lines.filter(line => line.includes('￥5')).length
  const printedCount = await countLabels()
  const print = screen.getByRole('button', { name: /^打印/ })
  // The number on the button is what the page believes to be missing. With 4 prices on the paper
  // it's 8, or 9 if the label that was cut off had its price already, hence 12 or 13 in total.
  const missingCount = Number((await print.textContent())?.match(/\d+/)?.[0])
  // A label that was interrupted after its price counts as printed here, but is printed once more.
  expect([12, 13]).toContain(printedCount + missingCount)
  await print.tap()
  await expectNotice(page, '标签打印完成')
  expect(await countLabels()).toBe(printedCount + missingCount)
})

test('products selected for labels stay selected after a reload, even if the list hasn\'t loaded their rows yet', async () => {
  for (let each = 1; each <= 25; each++) await store.addGoods({ ProductName: `钥匙扣${each}`, BarCode: `KEY${each}`, Amount: 1 })
  const page = await store.openPage('/pages/printBarcode/printBarcode')
  const screen = page.locator(topPage)
  // The space after the name matters: without it, 钥匙扣1 would also match 钥匙扣10 to 钥匙扣19.
  const choose = (name: string) => screen.getByRole('checkbox', { name: new RegExp(`${name} `) }).tap()
  await choose('钥匙扣25')
  // The product added first is far down in the list, so its row is reached only after scrolling to
  // the end.
  await page.locator(`${topPage} main`).evaluate(main => { main.scrollTop = main.scrollHeight })
  await choose('钥匙扣1')
  await page.reload()
  // There is no scrolling after the reload. The count of 3 must include 钥匙扣1 although its row may
  // not be loaded, and with one piece each the dialog must also arrive at 3 labels.
  await choose('钥匙扣24')
  await screen.getByRole('button', { name: '打印(3)' }).tap()
  await page.getByRole('dialog').getByText('一共待打印3张').waitFor()
})
