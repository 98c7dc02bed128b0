/*
 * Follows promotions and offers from the seller's phone to the buyer's and back, through the app's
 * pages and with checks in the database. The seller is the store that all but the last test share;
 * buyers are further stores made by `addBuyer`, which act through direct API calls or through
 * pages opened with their own session. Because the database is shared too, the tests that read a
 * whole table depend on running before others that fill it.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { GeneralizeOfferInfo } from '#model/promotion.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { readBarcode } from './barCodes.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, loseNextReply, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

/**
 * Promotions are only offered in the app with `ShowShare`; the last test starts a second site
 * without it.
 */
const site = await startTestSite({}, { ShowShare: true })
const store = createTestStore(site)

/** Replaces the phone's share function: the shared link is stored in `window.name`. */
const captureSharedLink = (page: Page) => page.evaluate(() => { navigator.share = async ({ url } = {}) => { window.name = url ?? '' } })

/**
 * Raised before each use and appended to the mobile number, so that no two buyers get the same
 * one. The number keeps its usual length for up to nine buyers.
 */
let buyerCount = 0
/** Adds another store, which can receive offers. */
const addBuyer = (ShopName: string) => {
  // The user, the store and the session are written straight to the database, without the app's
  // registration. `person` has what `openPage` needs to open the app as this buyer.
  const userId = addUser(site.db, { UserName: '赵老板', Mobile: `1390000000${++buyerCount}` })
  const StoreID = createStore(site.db, userId, { ShopName })
  const person = { token: openSession(site.db, userId, StoreID), loginInfo: userRecord(site.db, userId, StoreID), userId }
  // The session token goes at the end of the path, so `/order` becomes `/generalize/offer/order/`
  // and the token. The whole reply is returned, because callers check `ret` as well as `Data`.
  const callAsBuyer = async (path: string, payload: object): Promise<{ ret: number, Data: GeneralizeOfferInfo }> =>
    (await site.server.inject({ method: 'POST', url: `${apiRoot}/generalize/offer${path}/${person.token}`, payload })).json()
  return { person, callAsBuyer }
}

const upload = async (file: string) => {
  const form = new FormData()
  // A relative path is resolved from the directory in which the tests were started, not from the
  // one of this module.
  form.append('file', new Blob([readFileSync(file)]), file)
  // No content type is set here: `fetch` derives it from the form, including the boundary between
  // its parts.
  const reply = await fetch(`${site.url}${apiRoot}/upload/image/1/${store.owner.token}`, { method: 'POST', body: form })
  const { Data }: { Data: string } = await reply.json()
  return Data
}

test('a new promotion is saved once despite a double tap, and the code on its poster opens it', async () => {
  const ProductName = '不锈钢保温杯大容量家用办公两用带茶隔礼盒装送杯刷一把'
  const { ProductID } = await store.addGoods({
    ProductName, RetailPrice: 12, Introduce: '当季新品，保温十二小时。', ImageList: await upload('docs/screens.jpg'),
  })
  const page = await store.openPage(`/pages/goods/crud/detail?id=${ProductID}`)
  const { tap, field, expectPage } = phoneActions(page)
  await page.getByRole('tab', { name: '货品详情' }).tap()
  await tap('单品推广')
  await page.getByRole('tab', { name: '自定义' }).tap()
  await tap('保存')
  await expectNotice(page, '请输入商品报价')
  await field('商品报价').fill('9')
  await field('报价数量').fill('6')
  // Both taps come before the page changes, so this checks that a second tap during saving is
  // ignored.
  await page.locator(topPage).getByRole('button', { name: '保存' }).dblclick()
  await expectPage('goods/crud/shareOffer')

  await page.getByRole('img', { name: ProductName }).waitFor()
  // Waiting has to begin before the tap, or a quick download could be missed.
  const download = page.waitForEvent('download')
  await tap('保存手机')
  // The query has no filter, so it expects that no earlier test has saved a promotion. Two rows
  // would mean that the double tap saved twice.
  const promotions = site.db.all<{ ID: number }>('select ID, OfferPrice, OfferCount from generalize')
  expect(promotions).toEqual([expect.objectContaining({ OfferPrice: 9, OfferCount: 6 })])
  // The code is read from the downloaded picture itself, so this covers the poster as a customer
  // gets it, with the promotion's ID and the shop name in the link.
  expect(await readBarcode(readFileSync(await (await download).path())))
    .toBe(`${site.url}/referrer/sales/generalize/?params=${promotions[0]?.ID}_晨光百货`)
  // The replacement lasts only as long as the current document, so it is made just before sharing;
  // a full load would bring back the browser's own function.
  await captureSharedLink(page)
  await tap('分享好友')
  await page.waitForFunction(ID => window.name.includes(`offerDetail?ID=${ID}`), promotions[0]?.ID)
})

test('an offer can be created, shared, edited and deleted; what a customer has ordered from it stays in the list of documents', async () => {
  await store.addGoods({ ProductName: '茶杯', RetailPrice: 10 })
  await store.addGoods({ ProductName: '茶壶', RetailPrice: 88 })
  const page = await store.openPage('/pages/goods/goods')
  const { tap, expectPage } = phoneActions(page)
  // This product is already selected on the page that opens, so only the second one has to be
  // added there.
  await page.getByRole('article').filter({ hasText: '茶杯' }).getByRole('button', { name: '推广' }).tap()
  await expectPage('index/billing/selectGoods/selectGoods')
  await tap('增加 茶壶')
  await tap('选好了')
  await expectPage('goods/quotation/quotation')
  await tap(/^茶杯/)
  await page.getByRole('dialog').getByRole('tab', { name: '自定义' }).tap()
  await page.getByRole('dialog').getByLabel('数量').fill('6')
  await page.getByRole('dialog').getByLabel('报价').fill('9')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).tap()
  // 6 cups at 9 make 54, and one pot at its retail price of 88 brings the total to 142.
  await page.locator(topPage).getByText('￥142.00').waitFor()
  await page.locator(topPage).getByRole('button', { name: '确认报价单' }).dblclick()
  await expectPage('goods/quotation/sendQuotation')
  await captureSharedLink(page)
  await tap('分享报价')
  await expectPage('goods/goods')
  // This reads the whole table as well, so a test that creates an offer has to come later.
  const offers = site.db.all<{ ID: number }>('select ID from generalizeoffer')
  expect(offers).toHaveLength(1)
  // The `&` after the ID keeps ID 1 from matching a link to offer 10.
  expect(await page.evaluate(() => window.name)).toContain(`quotationBilling?ID=${offers[0]?.ID}&`)

  const { callAsBuyer } = addBuyer('街角茶馆')
  // The buyer receives the offer first, and then orders with the IDs from that reply rather than
  // with those of the seller's offer.
  const { Data } = await callAsBuyer(`/receive/${offers[0]?.ID}`, {})
  const [cup] = Data.OfferProducts
  expect((await callAsBuyer('/order', {
    GeneralizeOfferOrder: { GeneralizeOfferID: Data.GeneralizeOffer.ID },
    OfferOrderProducts: [{ ID: cup?.ID, Price: 9, Count: 6 }],
  })).ret).toBe(201)

  const documents = await store.openPage('/pages/detail/detail?index=4')
  const list = phoneActions(documents)
  await documents.getByRole('tab', { name: '发出推广' }).tap()
  await list.tap(/^晨光百货/)
  await list.field('报价名称').fill('新春报价')
  await list.tap('删除 茶壶')
  await list.tap('继续转发')
  await list.expectPage('goods/quotation/sendQuotation')
  // The first step back leads from the sending page to the offer, the second to the list. The list
  // must then show the new name, which proves that forwarding has also saved the changes.
  await documents.goBack()
  await documents.goBack()
  await list.tap(/^新春报价/)
  await list.tap('删除报价')
  await documents.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await expectNotice(documents, '删除成功')
  await documents.locator(topPage).getByText('无记录').waitFor()

  // The customer's order still exists after its offer was deleted.
  await documents.getByRole('tab', { name: '下单', exact: true }).tap()
  await documents.getByRole('tab', { name: '客户下单' }).tap()
  await list.tap(/街角茶馆/)
  await documents.locator(topPage).getByText('￥54.00').waitFor()
})

test('going back from a saved promotion or offer asks for confirmation only if something was changed after saving', async () => {
  const { ProductID } = await store.addGoods({ ProductName: '汤碗', RetailPrice: 10, ImageList: await upload('docs/screens.jpg') })
  const page = await store.openPage('/pages/goods/goods')
  const { screen, tap, expectPage, field, answerDialog } = phoneActions(page)
  // Expects a form that was just saved, with the page `to` on top of it. A change must bring up
  // the question, and cancelling it must stay on the form. After saving again, the last step back
  // must leave without a question, which the caller checks by the page it arrives at.
  const changeAndLeave = async (name: string, from: string, to: string) => {
    await page.goBack()
    await expectPage(from)
    await field(name).fill('7')
    await page.goBack()
    await page.getByText('已录入的内容会被清空').waitFor()
    await answerDialog('取消')
    // The two forms have different names for their save button; the anchors keep longer button
    // names from matching.
    await tap(/^(保存|确认报价单)$/)
    await expectPage(to)
    await page.goBack()
    await expectPage(from)
    await page.goBack()
  }
  await page.getByRole('article').filter({ hasText: '汤碗' }).getByRole('button', { name: '推广' }).tap()
  await tap('选好了')
  await tap('确认报价单')
  await expectPage('goods/quotation/sendQuotation')
  await changeAndLeave('报价名称', 'goods/quotation/quotation', 'goods/quotation/sendQuotation')
  await expectPage('index/billing/selectGoods/selectGoods')

  // Changing only the hash moves to another page without loading the document again, so the app
  // keeps running with its state.
  await page.evaluate(hash => { location.hash = hash }, `#/pages/goods/crud/detail?id=${ProductID}`)
  await screen.getByRole('tab', { name: '货品详情' }).tap()
  await tap('单品推广')
  await tap(/^保存$/)
  await expectPage('goods/crud/shareOffer')
  await changeAndLeave('报价数量', 'goods/crud/promotionOffer', 'goods/crud/shareOffer')
  await expectPage('goods/crud/detail')
})

test('products that were just added to an offer are sent with it, even if their units are still loading', async () => {
  const [cup, pot] = [
    await store.addGoods({ ProductName: '马克杯', UnitID: 2, RetailPrice: 10 }),
    await store.addGoods({ ProductName: '冷水壶', UnitID: 1, RetailPrice: 88 }),
  ]
  const { ID } = await store.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '秋季报价' },
    OfferProducts: [{ ...cup, OfferPrice: 10, Count: 1 }],
  })
  const page = await store.openPage(`/pages/detail/offer/handOffer/handOffer?ID=${ID}`)
  const { tap, expectPage, expectText } = phoneActions(page)
  await expectText('马克杯')
  await tap('添加')
  await tap('增加 冷水壶')
  // Holds back replies until `releaseReply` is called, so the test decides when loading ends
  // instead of relying on a delay.
  const { promise: replyReleased, resolve: releaseReply } = Promise.withResolvers<void>()
  let requestCount = 0
  // Only the first request for the units gets a reply. The offer must go out without waiting for the others.
  await page.route('**/units/*', async call => {
    // The counter is compared before it is raised: the first request sees 0 and goes on at once,
    // the second sees 1 and waits.
    if (requestCount++) await replyReleased
    await call.continue()
  })
  await tap('选好了')
  await tap('继续转发')
  await expectPage('goods/quotation/sendQuotation')
  // Both products must be stored while the replies are still held back. After the release, the
  // unit has to appear on the page that is already open.
  expect(site.db.all('select ProductID from offerproduct where GeneralizeOfferID = ?', ID))
    .toEqual([{ ProductID: cup.ProductID }, { ProductID: pot.ProductID }])
  releaseReply()
  await expectText('1/个')
})

test('a received offer can be ordered from the list of documents, and the order appears there until it is deleted', async () => {
  const cup = await store.addGoods({ ProductName: '茶杯', RetailPrice: 10 })
  const { ID } = await store.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '元宵报价', IsCopy: true },
    OfferProducts: [{ ProductID: cup.ProductID, ProductName: '茶杯', OfferPrice: 9, Count: 6, PriceType: 1 }],
  })
  const { person, callAsBuyer } = addBuyer('糖水铺')
  await callAsBuyer(`/receive/${ID}`, {})
  const page = await store.openPage('/pages/detail/detail?index=4', person)
  const { tap, button, expectPage } = phoneActions(page)
  await tap(/^元宵报价/)
  await expectPage('detail/offer/receiveOffer/receiveOffer')
  await tap('增加 茶杯')
  // The offer has 6 pieces at 9, and the tap adds one: 7 * 9 = 63.
  await page.locator(topPage).getByText('￥63.00').waitFor()
  await button('确认下单').dblclick()
  await expectNotice(page, '下单成功')
  await expectPage('detail/detail')
  await page.getByRole('tab', { name: '下单', exact: true }).tap()
  await tap(/^晨光百货/)
  await page.locator(topPage).getByText('￥63.00').waitFor()
  await tap('删除')
  // The confirmation tells the buyer to contact the seller to cancel the order, as deleting it
  // here is a different thing.
  await page.getByText('如需取消订单请联系对方').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).tap()
  await expectNotice(page, '删除成功')
  await page.locator(topPage).getByText('无记录').waitFor()
})

/** Shares an offer of 6 pieces at ￥9 each, and opens its link on the phone of a new buyer. */
const openSharedOffer = async (ProductName: string, buyerName: string) => {
  const { ProductID } = await store.addGoods({ ProductName, RetailPrice: 10 })
  const { ID } = await store.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '中秋报价', IsCopy: true },
    OfferProducts: [{ ProductID, ProductName, OfferPrice: 9, Count: 6, PriceType: 1 }],
  })
  const { person } = addBuyer(buyerName)
  const page = await store.openPage(
    `/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=晨光百货`,
    { ...person, Mobile: person.loginInfo.Mobile },
  )
  // The store's ID lets a test pick out this buyer's orders from a table that others also fill.
  return { ...phoneActions(page), StoreID: person.loginInfo.StoreID }
}

test('if the reply to an order on a shared offer gets lost, ordering again after a reload makes no second order', async () => {
  const { page, tap, expectText, StoreID } = await openSharedOffer('盖碗', '茶楼')
  await loseNextReply(page, '**/generalize/offer/order/*')
  await tap('确认下单')
  await expectNotice(page, '网络异常')
  // The reload drops everything the page held in memory, so the repeated order must be recognised
  // without it.
  await page.reload()
  await expectText('盖碗')
  await tap('确认下单')
  await expectNotice(page, '下单成功')
  // One row of 6 * 9 = 54 means that the second attempt was matched with the first. Without the
  // filter, orders from earlier tests would be counted too.
  expect(site.db.all('select Price from generalizeofferorder where StoreID = ?', StoreID)).toEqual([{ Price: 54 }])
})

test('a buyer whose store has no industry yet can go back from the home screen to a shared offer', async () => {
  const { page, tap, expectText } = await openSharedOffer('汤碗', '面馆')
  await tap('返回首页')
  await page.getByRole('dialog', { name: '所属行业' }).waitFor()
  // The question about the industry is still open at this point, and must not keep the buyer from
  // going back.
  await page.goBack()
  await expectText('汤碗')
})

test('if sharing is turned off on the server, no page mentions promotions', async () => {
  const storeWithoutSharing = createTestStore(await startTestSite())
  const { ProductID } = await storeWithoutSharing.addGoods({ ProductName: '茶杯', RetailPrice: 10 })
  const page = await storeWithoutSharing.openPage('/pages/goods/goods')
  for (const [route, shown] of [['goods/goods', '茶杯'], [`goods/crud/detail?id=${ProductID}`, '货品编号'], ['detail/detail', '资金']]) {
    await page.goto(page.url().replace(/#.*/, `#/pages/${route}`))
    // `count` doesn't wait, so on a page that is still empty the checks below would pass without
    // proving anything. A text that belongs to the page is awaited first.
    await page.locator(topPage).getByText(shown ?? '').first().waitFor()
    expect(await page.getByText(/推广/).count(), route).toBe(0)
    // In the first test this tab is the way to a product's promotion, so it has to be gone as
    // well.
    expect(await page.getByRole('tab', { name: '货品详情' }).count()).toBe(0)
  }
})
