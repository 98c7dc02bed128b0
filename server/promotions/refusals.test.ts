/*
 * Checks that invalid promotions, offers and orders are refused with the right message and leave
 * nothing in the database. Each case pairs a faulty request with a valid one that differs in a
 * single respect, so the refusal can only come from that difference.
 */
import { test } from 'vitest'
import type { GeneralizeOfferInfo } from '#model/promotion.ts'
import { addUser } from '#server/accounts/users.ts'
import { createStore } from '#server/stores/createStore.ts'
import { expectRefusal, type Refusal } from '#server/testing/expectRefusal.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, signIn, goods } = await startFilledTestStore()
const customerOwner = addUser(db, { UserName: '赵老板' })
const customer = signIn(customerOwner, createStore(db, customerOwner, { ShopName: '街角茶馆' }))

/**
 * Returns a function, so building the table of cases sends no request yet; change replaces single
 * fields of a valid promotion.
 */
const promote = (change = {}) => () =>
  api('POST', '/generalize', { ProductID: goods, ProductName: '茶杯', OfferPrice: 9, OfferCount: 6, ...change })
const offer = (change = {}) => () => api<{ ID: number }>('POST', '/generalize/offer', {
  GeneralizeOffer: { OfferName: '新春报价' }, OfferProducts: [{ ProductID: goods, ProductName: '茶杯', OfferPrice: 9, Count: 6, ...change }],
})
/**
 * This offer is created once, up front, because the order cases need a real offer and line.
 */
const GeneralizeOfferID = (await offer()()).Data?.ID
const offered = (await customer<GeneralizeOfferInfo>('POST', `/generalize/offer/receive/${GeneralizeOfferID}`, {})).Data?.OfferProducts[0]
/**
 * Price 9 matches the offer. With another price the order would be refused for that, before its
 * quantity is checked.
 */
const order = (by: typeof api, Count: number) => () => by('POST', '/generalize/offer/order', {
  GeneralizeOfferOrder: { GeneralizeOfferID }, OfferOrderProducts: [{ ID: offered?.ID, Price: 9, Count }],
})

test.each<Refusal>([
  ['a promotion without a price', promote({ OfferPrice: 0 }), -1, '请输入商品报价', promote()],
  ['a promotion with quantity 0', promote({ OfferCount: 0 }), -1, '报价数量不能小于或者等于0', promote()],
  ['an offer with quantity 0', offer({ Count: 0 }), -1, '货品数量不能为0', offer()],
  ['an offer with a price below 0', offer({ OfferPrice: -9 }), -1, '金额不能小于零', offer()],
  ['an order to the caller\'s own store', order(api, 6), -1, '不能向自己的店铺下单', order(customer, 6)],
  ['an order with quantity 0', order(customer, 0), -1, '货品数量不能为0', order(customer, 6)],
])('%s is refused and stores nothing', (_, ...refusal) => expectRefusal(db, ...refusal))
