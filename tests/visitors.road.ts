import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { GeneralizeOfferOrder } from '#model/promotion.ts'
import type { Reply } from '#model/reply.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/newStore.ts'
import { hands } from './hands.ts'
import { hears, proveNumber, startRoad, top } from './road.ts'
import { openStore } from './store.ts'

const road = await startRoad({ weChatIdentity: async OpenID => ({ OpenID, NickName: '' }) }, { ShowShare: true })
const sender = openStore(road)

const dot = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64')
const photograph = async () => {
  const body = new FormData()
  body.append('file', new Blob([dot]), 'cup.png')
  const { Data }: Reply<string> = await (await fetch(
    `${road.url}/salesapi/api/upload/image/1/${sender.owner.token}`,
    { method: 'POST', body },
  )).json()
  return Data ?? ''
}
const picture = await photograph()

const cup = await sender.addGoods({
  ProductName: '茶杯', ProductPic: picture, ImageList: picture, Spec: '白瓷',
  PurchaseCost: 4, UnitCost: 4, RetailPrice: 10, Introduce: '手工制作',
})
const pot = await sender.addGoods({ ProductName: '紫砂壶', PurchaseCost: 50, RetailPrice: 88 })

const lineOf = ({ ProductID, ProductName, Spec, ProductPic: Image }: Product, OfferPrice: number, Count: number) =>
  ({ ProductID, ProductName, Spec, OfferPrice, Count, Image, PriceType: 1 })

const customersOrders = () => sender.ask<GeneralizeOfferOrder[]>('POST', '/generalize/offer/order/list', { Page: 1, PageSize: 20 })

test('a poster is scanned by a phone without an account: a proved number is enough to order, once, at the offered price', async () => {
  const { ID } = await sender.ask<{ ID: number }>('POST', '/generalize', {
    ...lineOf(cup, 9, 6), OfferCount: 6, SalePrice: 10, Introduce: '', IsCopy: true,
  })
  const page = await road.phone()
  const { type, button, answer, reads, at } = hands(page)
  await page.goto(`${road.url}/referrer/sales/generalize/?params=${ID}_晨光_百货`)
  await reads('您没有绑定手机号码,请绑定后再操作')
  await answer('去绑定')

  await at('goods/BindingMobile/BindingMobile')
  await proveNumber(road, page, '13900000001')
  await type('请设置登录密码', 'abc123')
  await button('绑定验证').dblclick()

  await at('goods/crud/offerDetail')
  await reads('晨光_百货')
  await reads('￥54.00')
  await button('确认下单').dblclick()
  await hears(page, '下单成功')
  await at('index/index')
  await reads('13900000001')
  expect(await customersOrders()).toMatchObject([{ StoreName: '13900000001', Price: 54 }])
})

test('a store opens an offer twice, changes what it wants, and has the goods once in its own catalogue', async () => {
  const { ID } = await sender.ask<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '新春报价', IsCopy: true },
    OfferProducts: [lineOf(cup, 9, 6), lineOf(pot, 66, 1)],
  })
  const UserID = addUser(road.db, { UserName: '茶老板', Mobile: '13900000009' })
  const StoreID = createStore(road.db, UserID, { ShopName: '街角茶馆' })
  const link = `/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=晨光百货&referrerId=1&referrerStoreId=1`
  const page = await sender.phone(link, {
    token: openSession(road.db, UserID, StoreID),
    loginInfo: userRecord(road.db, UserID, StoreID),
    Mobile: '13900000009',
  })
  const { tap, button, reads, at } = hands(page)
  await reads('￥120.00')
  await tap('增加 茶杯')
  await reads('￥129.00')
  // A look at the goods keeps what was changed.
  await page.locator(top).getByRole('button', { name: /^茶杯/ }).tap()
  await at('goods/quotation/detail')
  await reads('手工制作')
  await page.goBack()
  await reads('￥129.00')
  await button('复制货品').dblclick()
  await hears(page, '复制成功')
  await page.reload()
  await tap('复制货品')
  await hears(page, '该商品已复制')
  expect(road.db.all('select ProductName, PurchaseCost from product where StoreID = ? order by PurchaseCost', StoreID))
    .toEqual([{ ProductName: '茶杯', PurchaseCost: 9 }, { ProductName: '紫砂壶', PurchaseCost: 66 }])
  // The pictures are its own: they stay when the sender's go.
  const { ProductPic } = road.db.get<{ ProductPic: string }>(
    "select ProductPic from product where StoreID = ? and ProductName = '茶杯'",
    StoreID,
  ) ?? {}
  expect(ProductPic).not.toBe(picture)
  expect(Buffer.from(await (await fetch(`${road.url}/salesapi/${ProductPic}`)).arrayBuffer())).toEqual(dot)
  expect(road.db.all('select GeneralizeOfferID from generalizereceive where StoreID = ?', StoreID)).toEqual([{ GeneralizeOfferID: ID }])
})

test('a customer on a new phone who forgot his password gets another, and is back at the offer', async () => {
  const { ID } = await sender.ask<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '', IsCopy: false },
    OfferProducts: [lineOf(cup, 9, 6)],
  })
  createStore(road.db, addUser(road.db, { UserName: '李老板', Mobile: '13900000008' }), { ShopName: '李家茶庄' })
  const page = await road.phone()
  const { type, tap, answer, reads, at } = hands(page)
  await page.goto(`${road.url}#/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=晨光百货`)
  await answer('去绑定')
  await tap('已有账号，直接登录')
  await type('输入手机号码', '13900000008')
  await tap('忘记密码')
  await at('login/forget/forgetPasswd')
  await proveNumber(road, page, '13900000008')
  await tap('下一步')
  await type('请输入新密码', 'abc12345')
  await type('请确认新密码', 'abc12345')
  await tap('重置密码')
  await answer('确定')
  await at('goods/BindingMobile/BindingMobile')
  await type('请输入密码', 'abc12345')
  await tap('登录')
  await at('goods/quotation/quotationBilling')
  await reads('￥54.00')
})

test('where WeChat vouches for a visitor, his first visit gives that account the number', async () => {
  const { ID } = await sender.ask<{ ID: number }>('POST', '/generalize/offer', {
    GeneralizeOffer: { OfferName: '', IsCopy: false },
    OfferProducts: [lineOf(cup, 9, 6)],
  })
  const page = await road.phone()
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
  const { type, tap, answer, reads, at } = hands(page)
  await page.goto(`${road.url}#/pages/goods/quotation/quotationBilling?ID=${ID}&ShopName=晨光百货`)
  await answer('去绑定')
  await tap('授权')
  await at('goods/BindingMobile/BindingMobile')
  await proveNumber(road, page, '13900000002')
  await type('请设置登录密码', 'abc123')
  await tap('绑定验证')
  await at('goods/quotation/quotationBilling')
  await reads('￥54.00')
  expect(road.db.all("select Mobile, WxNickName from user where WxAppOpenID = 'chen'"))
    .toEqual([{ Mobile: '13900000002', WxNickName: '陈小姐' }])

  // Without an answer nothing is lost, and the next try orders.
  await page.context().setOffline(true)
  await tap('确认下单')
  await hears(page, '网络异常')
  // The page reads the offer anew once the network is back.
  const isRead = page.waitForResponse('**/generalize/offer/receive/**')
  await page.context().setOffline(false)
  await isRead
  await sender.ask('PUT', '/generalize/offer', { GeneralizeOffer: { ID, Version: 1, IsCopy: false }, OfferProducts: [lineOf(cup, 8, 6)] })
  await tap('确认下单')
  await hears(page, '对方刚修改了报价')
  await reads('￥48.00')
  await tap('确认下单')
  await hears(page, '下单成功')
  expect(await customersOrders()).toMatchObject([{ Price: 48 }, { Price: 54 }])
})
