import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { GeneralizeOfferOrder } from '#model/promotion.ts'
import type { Reply } from '#model/reply.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/createStore.ts'
import { phoneActions } from './phoneActions.ts'
import { expectNotice, fillMobileAndCodes, startTestSite, topPage } from './e2e.ts'
import { createTestStore } from './store.ts'

const site = await startTestSite({ weChatIdentity: async OpenID => ({ OpenID, NickName: '' }) }, { ShowShare: true })
const sender = createTestStore(site)

const onePixelPicture = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
const uploadPicture = async () => {
  const body = new FormData()
  body.append('file', new Blob([onePixelPicture]), 'cup.png')
  const { Data }: Reply<string> = await (await fetch(
    `${site.url}/salesapi/api/upload/image/1/${sender.owner.token}`,
    { method: 'POST', body },
  )).json()
  return Data ?? ''
}
const picture = await uploadPicture()

const cup = await sender.addGoods({
  ProductName: '茶杯', ProductPic: picture, ImageList: picture, Spec: '白瓷',
  PurchaseCost: 4, UnitCost: 4, RetailPrice: 10, Introduce: '手工制作',
})
const pot = await sender.addGoods({ ProductName: '紫砂壶', PurchaseCost: 50, RetailPrice: 88 })

const createOfferLine = ({ ProductID, ProductName, Spec, ProductPic: Image }: Product, OfferPrice: number, Count: number) =>
  ({ ProductID, ProductName, Spec, OfferPrice, Count, Image, PriceType: 1 })

const fetchCustomerOrders = () => sender.callApi<GeneralizeOfferOrder[]>('POST', '/generalize/offer/order/list', { Page: 1, PageSize: 20 })

test('a visitor without an account can scan a poster, confirm a mobile number and order at the offered price; a double tap sends only one order', async () => {
  const { ID } = await sender.callApi<{ ID: number }>('POST', '/generalize', {
    ...createOfferLine(cup, 9, 6), OfferCount: 6, SalePrice: 10, Introduce: '', IsCopy: true,
  })
  const page = await site.openPhone()
  const { type, button, answerDialog, expectText, expectPage } = phoneActions(page)
  await page.goto(`${site.url}/referrer/sales/generalize/?params=${ID}_晨光_百货`)
  await expectText('您没有绑定手机号码,请绑定后再操作')
  await answerDialog('去绑定')

  await expectPage('goods/BindingMobile/BindingMobile')
  await fillMobileAndCodes(site, page, '13900000001')
  await type('请设置登录密码', 'abc123')
  await button('绑定验证').dblclick()

  await expectPage('goods/crud/offerDetail')
  await expectText('晨光_百货')
  await expectText('￥54.00')
  await button('确认下单').dblclick()
  await expectNotice(page, '下单成功')
  await expectPage('index/index')
  await expectText('13900000001')
  expect(await fetchCustomerOrders()).toMatchObject([{ StoreName: '13900000001', Price: 54 }])
})

test('copying the products of a received offer adds them to the store only once, with the offered prices and their own pictures', async () => {
  const { ID } = await sender.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '新春报价', IsCopy: true },
    OfferProducts: [createOfferLine(cup, 9, 6), createOfferLine(pot, 66, 1)],
  })
  const UserID = addUser(site.db, { UserName: '茶老板', Mobile: '13900000009' })
  const StoreID = createStore(site.db, UserID, { ShopName: '街角茶馆' })
  const link = `/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=晨光百货&referrerId=1&referrerStoreId=1`
  const page = await sender.openPage(link, {
    token: openSession(site.db, UserID, StoreID),
    loginInfo: userRecord(site.db, UserID, StoreID),
    Mobile: '13900000009',
  })
  const { tap, button, expectText, expectPage } = phoneActions(page)
  await expectText('￥120.00')
  await tap('增加 茶杯')
  await expectText('￥129.00')
  // Opening a product must not undo the changed quantity.
  await page.locator(topPage).getByRole('button', { name: /^茶杯/ }).tap()
  await expectPage('goods/quotation/detail')
  await expectText('手工制作')
  await page.goBack()
  await expectText('￥129.00')
  await button('复制货品').dblclick()
  await expectNotice(page, '复制成功')
  await page.reload()
  await tap('复制货品')
  await expectNotice(page, '该商品已复制')
  expect(site.db.all('select ProductName, PurchaseCost from product where StoreID = ? order by PurchaseCost', StoreID))
    .toEqual([{ ProductName: '茶杯', PurchaseCost: 9 }, { ProductName: '紫砂壶', PurchaseCost: 66 }])
  // The store gets its own copy of the picture, which stays if the sender deletes theirs.
  const { ProductPic } = site.db.get<{ ProductPic: string }>(
    "select ProductPic from product where StoreID = ? and ProductName = '茶杯'",
    StoreID,
  ) ?? {}
  expect(ProductPic).not.toBe(picture)
  expect(Buffer.from(await (await fetch(`${site.url}/salesapi/${ProductPic}`)).arrayBuffer())).toEqual(onePixelPicture)
  expect(site.db.all('select GeneralizeOfferID from generalizereceive where StoreID = ?', StoreID)).toEqual([{ GeneralizeOfferID: ID }])
})

test('a customer who has forgotten their password can reset it on a new phone, and then returns to the offer', async () => {
  const { ID } = await sender.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '', IsCopy: false },
    OfferProducts: [createOfferLine(cup, 9, 6)],
  })
  createStore(site.db, addUser(site.db, { UserName: '李老板', Mobile: '13900000008' }), { ShopName: '李家茶庄' })
  const page = await site.openPhone()
  const { type, tap, answerDialog, expectText, expectPage } = phoneActions(page)
  await page.goto(`${site.url}#/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=晨光百货`)
  await answerDialog('去绑定')
  await tap('已有账号，直接登录')
  await type('输入手机号码', '13900000008')
  await tap('忘记密码')
  await expectPage('login/forget/forgetPasswd')
  await fillMobileAndCodes(site, page, '13900000008')
  await tap('下一步')
  await type('请输入新密码', 'abc12345')
  await type('请确认新密码', 'abc12345')
  await tap('重置密码')
  await answerDialog('确定')
  await expectPage('goods/BindingMobile/BindingMobile')
  await type('请输入密码', 'abc12345')
  await tap('登录')
  await expectPage('goods/quotation/quotationBilling')
  await expectText('￥54.00')
})

test('a WeChat user who follows a link to an offer gets one account for WeChat and the mobile number, and can order', async () => {
  const { ID } = await sender.callApi<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '', IsCopy: false },
    OfferProducts: [createOfferLine(cup, 9, 6)],
  })
  const page = await site.openPhone()
  await page.context().addInitScript(() => {
    const profile = { nickName: '陈小姐', avatarUrl: '' }
    globalThis.vantrelDevice = {
      wechat: {
        isAvailable: async () => true,
        signInCode: async () => 'chen',
        profile: async () => profile,
        openSupport: async () => false,
      },
    }
  })
  const { type, tap, answerDialog, expectText, expectPage } = phoneActions(page)
  await page.goto(`${site.url}#/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=晨光百货`)
  await answerDialog('去绑定')
  await tap('授权')
  await expectPage('goods/BindingMobile/BindingMobile')
  await fillMobileAndCodes(site, page, '13900000002')
  await type('请设置登录密码', 'abc123')
  await tap('绑定验证')
  await expectPage('goods/quotation/quotationBilling')
  await expectText('￥54.00')
  expect(site.db.all("select Mobile, WxNickName from user where WxAppOpenID = 'chen'"))
    .toEqual([{ Mobile: '13900000002', WxNickName: '陈小姐' }])

  // Without a network the order isn't sent, but can be sent afterwards.
  await page.context().setOffline(true)
  await tap('确认下单')
  await expectNotice(page, '网络异常')
  // The page reads the offer again when the network is back. Wait for that before the sender changes the offer.
  const offerRead = page.waitForResponse('**/generalize/offer/receive/**')
  await page.context().setOffline(false)
  await offerRead
  await sender.callApi('PUT', '/generalize/offer', { GeneralizeOffer: { ID, Version: 1, IsCopy: false }, OfferProducts: [createOfferLine(cup, 8, 6)] })
  await tap('确认下单')
  await expectNotice(page, '对方刚修改了报价')
  await expectText('￥48.00')
  await tap('确认下单')
  await expectNotice(page, '下单成功')
  expect(await fetchCustomerOrders()).toMatchObject([{ Price: 48 }, { Price: 54 }])
})
