import type { BrowserContextOptions } from 'playwright-core'
import { expect, test } from 'vitest'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite({}, { ShowShare: true })
const store = createTestStore(site)
const cup = await store.addGoods({ ProductName: 'Ly thủy tinh', RetailPrice: 35_000, Amount: 9 })

/** A phone in Vietnam that opens links inside a chat app. */
const chatBrowser: BrowserContextOptions = {
  locale: 'vi-VN',
  userAgent: 'Mozilla/5.0 (Linux; Android 13; SM-A536E; wv) AppleWebKit/537.36 Version/4.0 Chrome/112.0.0.0 Mobile Safari/537.36 Zalo android/12120',
}

const openLink = async (link: string) => {
  const page = await site.openPhone(chatBrowser)
  await page.goto(`${site.url}/#${link}`)
  await page.getByRole('button', { name: 'Đồng ý và tiếp tục' }).tap()
  return { ...phoneActions(page), page }
}

test('an invitation link opened in Vietnam is shown in Vietnamese, and accepts a mobile number that begins with +84', async () => {
  const { page, tap, expectText, expectPage } = await openLink(
    `/pages/personal/pages/personal/wxInvite/wxInvite?userId=${store.owner.userId}&storeID=${store.StoreID}&storeName=ABC&mobile=0900000000`,
  )
  await page.locator(`${topPage} input`).fill('+84 912 345 678')
  let requestCount = 0
  page.on('request', request => { if (request.url().includes('/acceptinvite/')) requestCount++ })
  await tap('Chấp nhận lời mời')
  await expectNotice(page, 'Mã xác nhận SMS đã được gửi')
  // While the notice is shown, another tap opens the next page, but doesn't send a second text message.
  await tap('Chấp nhận lời mời')
  await expectPage('personal/pages/personal/wxInvite/wxInviteVerify')
  expect(site.sms.at(-1)).toEqual({ To: '0912345678', Text: expect.stringContaining('Mã xác minh của bạn là') })
  expect(requestCount).toBe(1)
  await page.reload()
  await expectText(/0912345678/)
})

test('the link to a promotion that has ended says so, and doesn\'t ask for a mobile number', async () => {
  const line = { ProductID: cup.ProductID, ProductName: cup.ProductName, OfferPrice: 9, Count: 1, PriceType: 1 }
  const { ID } = await store.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '', IsCopy: false },
    OfferProducts: [line],
  })
  const { page, expectText } = await openLink(`/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=ABC`)
  await expectText('Bạn chưa liên kết số điện thoại, vui lòng liên kết rồi thao tác lại')
  site.db.run('delete from generalizeoffer where ID = ?', ID)
  await page.reload()
  await expectText('Chương trình quảng bá này đã kết thúc')
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('in a chat app that allows no downloads, the picture of a sale is shown, so that a long press can save it', async () => {
  const page = await store.openPage(
    `/pages/share/shareSalesOrder?orderID=${await store.sell(cup, 2, 35_000)}`,
    { ...store.owner, consented: true },
    chatBrowser,
  )
  await phoneActions(page).tap('Lưu vào máy')
  const picture = page.getByRole('dialog', { name: 'Nhấn giữ ảnh để lưu' })
  await picture.locator('img[src^="data:image/jpeg"]').waitFor()
  await page.goBack()
  await picture.waitFor({ state: 'hidden' })
  await phoneActions(page).expectPage('share/shareSalesOrder')
  expect(await page.evaluate(() => window.notices.join())).not.toContain('Lưu thành công')
})

test('if the browser refuses to share a link because the server took too long, the app asks for another tap to share it', async () => {
  const page = await store.openPage(
    `/pages/share/shareSalesOrder?orderID=${await store.sell(cup, 1, 35_000)}`,
    { ...store.owner, consented: true },
  )
  await page.evaluate(() => {
    let tries = 0
    navigator.share = async ({ url } = {}) => {
      if (!tries++) throw new DOMException('', 'NotAllowedError')
      document.title = url ?? ''
    }
  })
  const { tap, answerDialog } = phoneActions(page)
  await tap('分享好友')
  await answerDialog('选择好友')
  await page.getByRole('dialog').getByText('checkOrder').waitFor()
  await answerDialog('分享')
  await page.waitForFunction(() => document.title.includes('checkOrder'))
})

test('if a language pack can\'t be loaded, the app restarts once to try again, but not endlessly', async () => {
  const startWithoutLanguagePack = async (failedLoads?: number) => {
    const page = await site.openPhone()
    await page.addInitScript(() => { localStorage.setItem('vantrel.Language', '"vi_VN"') })
    await page.route('**/assets/vi_VN-*.js', file => file.abort(), { times: failedLoads })
    let loadCount = 0
    page.on('load', () => { loadCount++ })
    await page.goto(site.url)
    return { page, countStarts: () => loadCount }
  }
  const afterOneFailure = await startWithoutLanguagePack(1)
  await afterOneFailure.page.locator('html[lang=vi]').waitFor()

  const { page, countStarts } = await startWithoutLanguagePack()
  await expect.poll(countStarts).toBe(2)
  await page.locator(topPage).getByRole('button', { name: '立即登录' }).tap()
  await page.waitForTimeout(1500)
  expect(countStarts()).toBe(2)
})

test('a customer whose link to a sale loads neither the sale nor the language pack gets both by tapping "retry"', async () => {
  const LinkKey = await store.callApi<string>('POST', '/ordertransmitpost', {
    StoreID: store.StoreID, OrderID: await store.sell(cup, 1, 35_000), ViewPassword: '', IsReturn: 0,
  })
  const page = await site.openPhone(chatBrowser)
  for (const failingUrl of ['**/assets/vi_VN-*.js', '**/ordertransmit/view']) await page.route(failingUrl, call => call.abort(), { times: 1 })
  await page.goto(`${site.url}/checkOrder.html#${LinkKey}`)
  await page.getByRole('button', { name: '重试' }).tap()
  await page.locator('html[lang=vi]').waitFor()
  await page.getByText('Ly thủy tinh').waitFor()
})
