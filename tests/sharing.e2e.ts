import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import { sumOf } from '#server/data/amounts.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { addDemoMallOrders } from '#server/seed/mall.ts'
import { readBarcode } from './barCodes.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, shopHost, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

// The store's own phone opens the app at 127.0.0.1. Links for others need the store's address in the network.
const site = await startTestSite({}, { ShowShare: true, NetworkAddress: shopHost })
const store = createTestStore(site)

const CustomerID = await store.callApi<number>('POST', '/customer', { Name: '老张小吃店' })

const sell = (...goods: Product[]) => {
  const lines = goods.map(({ ProductID, RetailPrice }) =>
    ({ ProductID, Amount: 1, Price: RetailPrice, TotalPrice: RetailPrice, TotalPriceFinal: RetailPrice }))
  const TotalPrice = sumOf(lines, line => line.TotalPrice)
  return store.callApi<number>('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID, TotalPrice, TotalPriceFinal: TotalPrice },
    SaleOrderProducts: lines,
  })
}

const readShownQrCode = async (page: Page) => {
  const drawn = await page.getByRole('img', { name: '二维码' }).getAttribute('src') ?? ''
  return readBarcode(Buffer.from(drawn.split(',')[1] ?? '', 'base64'))
}

test('a customer can open a shared sale with its QR code and password on a phone without the app, but not after five wrong passwords', async () => {
  const rice = await store.addGoods({ ProductName: '东北长粒香米', RetailPrice: 35.9, InitialStock: 9, Amount: 9 })
  const { ProductName } = rice
  const page = await store.openPage('/pages/index/billing/billing?hover=0&saleButtonTag=1')
  const { tap, answerDialog, expectPage } = phoneActions(page)
  await tap('选择货品')
  await page.locator(topPage).getByRole('button', { name: `增加 ${ProductName}` }).tap()
  await tap('选好了')
  // A colleague's sale takes the number that the form has shown, so this sale gets the next one.
  const colleagueSaleID = await sell(rice)
  await tap('转发')
  await answerDialog('确定')
  await expectPage('share/shareSalesOrder')
  expect(page.url()).toContain(`orderID=${colleagueSaleID + 1}`)
  await page.locator(topPage).getByText(ProductName).waitFor()
  await tap('二维码')
  await page.getByRole('textbox', { name: '不输入则无需密码查看' }).fill('2580')
  await answerDialog('确定')
  await expectPage('share/shareQrcode')

  const guest = await site.openPhone()
  const replies: string[] = []
  guest.on('response', async reply => { if (reply.url().includes('/api/')) replies.push(await reply.text()) })
  const enterPassword = async (password: string) => {
    await guest.getByRole('textbox', { name: '请输入查看密码' }).fill(password)
    await guest.getByRole('button', { name: '确定' }).tap()
  }
  const link = await readShownQrCode(page)
  expect(link).toContain(site.insecureUrl)
  await guest.goto(link)
  await guest.getByText('请输入查看密码').waitFor()
  expect(replies).toEqual([JSON.stringify({ ret: 203, Data: { ShopName: '晨光百货' } })])
  await enterPassword('2580')
  await guest.getByText(ProductName).waitFor()
  expect(await guest.locator('.total').innerText()).toContain('￥35.90')
  await guest.reload()
  for (const wrongPassword of ['1', '2', '3', '4', '5']) {
    await enterPassword(wrongPassword)
    await guest.getByText('密码错误').waitFor()
  }
  await enterPassword('6')
  await guest.getByText('密码输错次数太多').waitFor()
})

test('a link to a sale without a password opens immediately, and stops working when the sale is deleted', async () => {
  const OrderID = await sell(await store.addGoods({ ProductName: '食盐', RetailPrice: 2.5, Amount: 5 }))
  const page = await store.openPage(`/pages/detail/sales/saleOrder/saleOrder?orderID=${OrderID}`)
  await page.evaluate(() => { navigator.share = async ({ url } = {}) => { document.title = url ?? '' } })
  const { tap, answerDialog, expectPage } = phoneActions(page)
  await tap('转发')
  await expectPage('share/shareSalesOrder')
  await tap('分享好友')
  await answerDialog('选择好友')
  await page.waitForFunction(() => document.title.includes('checkOrder'))
  expect(await page.title()).toContain(site.insecureUrl)
  const guest = await site.openPhone()
  await guest.route('**/ordertransmit/view', async call => {
    await guest.getByRole('status', { name: '加载中' }).waitFor()
    await call.continue()
  })
  await guest.goto(await page.title())
  await guest.getByText('折后应付').waitFor()
  await page.goBack()
  await tap('删除')
  await answerDialog('确定')
  await expectNotice(page, '删除单据成功')
  await guest.reload()
  await guest.getByText('该链接已失效，请联系商家').waitFor()
})

test('a long sale that a customer opens through its link is printed in full, on several pages', async () => {
  const goods = await Promise.all(Array.from({ length: 32 }, (_, at) =>
    store.addGoods({ ProductName: `纸杯${at + 1}`, RetailPrice: 5, Amount: 5 })))
  const guest = await site.openPhone()
  await guest.goto(`${site.insecureUrl}/checkOrder.html#${
    await store.callApi('POST', '/ordertransmitpost', { OrderID: await sell(...goods), IsReturn: 0 })
  }`)
  await guest.getByText('折后应付').waitFor()
  const sheets = (await guest.pdf({ format: 'A4' })).toString('latin1').match(/\/Type \/Page\b/g)
  expect(sheets?.length).toBeGreaterThan(2)
})

test('if a colleague changes the customer of a sale while it is being shared, the app says so, and the old customer\'s link stops working', async () => {
  const milk = await store.addGoods({ ProductName: '纯牛奶', RetailPrice: 60, Amount: 5 })
  const OrderID = await sell(milk)
  const guest = await site.openPhone()
  await guest.goto(`${site.insecureUrl}/checkOrder.html#${await store.callApi('POST', '/ordertransmitpost', { OrderID, IsReturn: 0 })}`)
  await guest.getByText('老张小吃店').waitFor()
  const page = await store.openPage(`/pages/share/shareSalesOrder?orderID=${OrderID}`)
  const { tap, answerDialog, expectText, expectPage } = phoneActions(page)
  await tap('二维码')
  const newCustomerID = await store.callApi<number>('POST', '/customer', { Name: '李记面馆' })
  const line = { ProductID: milk.ProductID, Amount: 1, Price: 60, TotalPrice: 60, TotalPriceFinal: 60 }
  await site.server.inject({
    method: 'PUT',
    url: `/salesapi/api/salesorderinfo/${store.owner.token}`,
    payload: { SalesOrder: { OrderID, CustomerID: newCustomerID, TotalPrice: 60, TotalPriceFinal: 60 }, SaleOrderProducts: [line] },
  })
  await answerDialog('确定')
  await expectNotice(page, '客户刚被更换')
  await expectText('李记面馆')
  await guest.reload()
  await guest.getByText('该链接已失效').waitFor()
  await answerDialog('确定')
  await expectPage('share/shareQrcode')
  await guest.goto(await readShownQrCode(page))
  await guest.getByText('李记面馆').waitFor()
})

test('a link to the app still works if a chat app has included the full stop after it', async () => {
  const page = await site.openPhone()
  await page.goto(site.url)
  await page.evaluate(() => { navigator.share = async ({ url } = {}) => { window.name = url ?? '' } })
  await phoneActions(page).tap('分享')
  await page.waitForFunction(() => window.name)
  const friend = await site.openPhone()
  await friend.goto(`${await page.evaluate(() => window.name)}。`)
  await phoneActions(friend).button('立即登录').waitFor()
})

test('a shared sale shows a member the current balance of their card and points', async () => {
  const MemberID = await store.callApi<number>('POST', '/customer', { Name: '李阿姨', MemberLevel: 1 })
  for (const [account, amount] of [['card', 1381], ['points', 1050]] as const) {
    setCurrentBalance({ db: site.db, StoreID: store.StoreID }, account, MemberID, 0, amount)
  }
  const tea = await store.addGoods({ ProductName: '茶叶', RetailPrice: 320, Amount: 5 })
  const orderID = await store.sell(tea, 1, 320, { CustomerID: MemberID, Pay: 0, CardPay: 300, PointPay: 40, PointTransPrice: 20 })
  const page = await store.openPage(`/pages/share/shareSalesOrder?orderID=${orderID}`)
  const { expectText, screen } = phoneActions(page)
  await expectText('余额:1081.00')
  expect(await screen.innerText()).toMatch(/剩余积分\s*1010\b/)

  setCurrentBalance({ db: site.db, StoreID: store.StoreID }, 'card', MemberID, 0, -5)
  const uyghur = phoneActions(await store.openPage(`/pages/share/shareSalesOrder?orderID=${orderID}`, { ...store.owner, Language: 'zh_UEY' }))
  const isMinusFirst = await uyghur.screen.getByText('-5.00').evaluate(({ firstChild: text }) => {
    const findPosition = (sign: string) => {
      const range = document.createRange()
      const at = text?.textContent?.indexOf(sign) ?? 0
      if (text) range.setStart(text, at)
      if (text) range.setEnd(text, at + 1)
      return range.getBoundingClientRect().left
    }
    return findPosition('-') < findPosition('5')
  })
  expect(isMinusFirst).toBe(true)

  // Payments by card and points are still shown after the store has turned off memberships.
  site.db.update('membersetting', { ISDiscount: 0, ISPoint: 0 }, { StoreID: store.StoreID })
  await page.reload()
  await expect.poll(() => screen.innerText()).toMatch(/会员卡扣款\s*300.00\s*积分抵扣\s*20.00/)
})

test('a long sale with long product names is saved as one picture', async () => {
  const names = ['鲜鸡蛋', '消毒液（大瓶，带喷头的家用装，不伤手，适合厨房和卫生间使用）']
  const goods = await Promise.all(Array.from({ length: 30 }, (_, at) =>
    store.addGoods({
      ProductName: `${names[at % 2]}${at + 1}`, Spec: at % 3 ? '1.2L' : '45cm×100只，每卷独立包装',
      RetailPrice: 8.5 + at, Amount: 5,
    })))
  const page = await store.openPage(`/pages/share/shareSalesOrder?orderID=${await sell(...goods)}`)
  const saving = page.waitForEvent('download')
  await phoneActions(page).tap('保存手机')
  const picture = readFileSync(await (await saving).path())
  await expectNotice(page, '保存成功')
  // The picture must be as wide as the phone, and high enough for 30 names, half of which take three lines.
  const { width, height } = await page.evaluate(async bytes => {
    const { width, height } = await createImageBitmap(new Blob([new Uint8Array(bytes)]))
    return { width, height }
  }, [...picture])
  expect(width).toBe(750)
  expect(height).toBeGreaterThan(2 * (500 + 44 + 30 * 72 + 15 * 2 * 19))
})

test('in the picture of a sale, a Uyghur product name runs from right to left, but "25kg" in it from left to right', async () => {
  const name = 'گۈرۈچ 25kg خالتا، شىنجاڭنىڭ 1-دەرىجىلىك مەھسۇلاتى'
  const page = await store.openPage(`/pages/share/shareSalesOrder?orderID=${
    await sell(await store.addGoods({ ProductName: name, RetailPrice: 9, Amount: 5 }))
  }`)
  await page.evaluate(() => {
    const { fillText } = CanvasRenderingContext2D.prototype
    CanvasRenderingContext2D.prototype.fillText = function (text, ...place) {
      document.body.append(Object.assign(document.createElement('i'), { className: 'drawn', title: text }))
      fillText.call(this, text, ...place)
    }
  })
  await phoneActions(page).tap('保存手机')
  await expectNotice(page, '保存成功')
  const looks = await page.evaluate(name => {
    const drawn = [...document.querySelectorAll<HTMLElement>('.drawn')]
      .map(({ title }) => title)
      .find(text => text.includes(name.slice(0, 5))) ?? ''
    const drawIn = (direction: 'ltr' | 'rtl', text: string) => {
      const canvas = document.createElement('canvas')
      const pen = canvas.getContext('2d')
      if (pen) Object.assign(pen, { direction, textAlign: 'left', font: '15px sans-serif' }).fillText(text, 5, 50)
      return canvas.toDataURL()
    }
    const plain = name.slice(0, drawn.replace(/\p{Default_Ignorable_Code_Point}/gu, '').length)
    return { isRight: drawIn('ltr', drawn) === drawIn('rtl', plain), isTorn: drawIn('ltr', drawn) === drawIn('ltr', plain) }
  }, name)
  expect(looks).toEqual({ isRight: true, isTorn: false })
})

test('an order of the online mall is shipped once despite a double tap, and its tracking number is saved without spaces', async () => {
  // The newest order is dated an hour before the given time. An hour ago may be last month, which the page doesn't show.
  const inAnHour = new Date(Date.now() + 3_600_000)
  addDemoMallOrders(site.db, store.StoreID, inAnHour)
  const page = await store.openPage('/pages/personal/pages/myshop/detail')
  const { tap, expectPage } = phoneActions(page)
  const sent: string[] = []
  page.on('request', request => { if (request.url().includes('sendproduct')) sent.push(request.postData() ?? '') })
  await tap('发货')
  await page.getByRole('textbox', { name: '快递运费' }).fill('0')
  await page.getByRole('textbox', { name: '快递单号' }).pressSequentially('7831 0450 1309')
  await page.locator(topPage).getByRole('button', { name: '发货' }).dblclick()
  await expectNotice(page, '发货成功')
  await expectPage('personal/pages/myshop/detail')
  expect(sent.map(body => JSON.parse(body)))
    .toEqual([expect.objectContaining({ Express: '顺丰速运', ExpressPrice: 0, ExpressOrderNum: 783104501309 })])
  await page.getByRole('tab', { name: '待收货' }).tap()
  await tap(/^吴晓燕/)
  await page.locator(topPage).getByText('783104501309').waitFor()
})
