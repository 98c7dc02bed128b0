/*
 * Runs promotions, offers and orders through the API, with one filled store as the sender and
 * further stores as customers. The tests share one database and build on each other's records:
 * document numbers such as OrderID 1 and CodeID 2 hold only if the tests run in this order and no
 * offer or order is added before them. The helpers below create an offer, open it as a customer,
 * order from it and read lists. Refusals show up as the ret value of the reply.
 */
import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import type { Generalize, GeneralizeOffer, GeneralizeOfferInfo, GeneralizeOfferOrder, GeneralizeOrderInfo } from '#model/promotion.ts'
import { addUser } from '#server/accounts/users.ts'
import { steadyTime } from '#server/data/steadyTime.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

const { api, db, signIn, goods, service } = await startFilledTestStore()

let stores = 0
const openStore = (ShopName: string) => {
  // The counter gives each owner a different phone number. It is also raised in the test about
  // employees, so numbers don't repeat there.
  const owner = addUser(db, { UserName: '老板', Mobile: `1390000000${++stores}` })
  return signIn(owner, createStore(db, owner, { ShopName }))
}
/**
 * Used by several tests. The test about copying expects an exact product list for this store, so
 * other tests shouldn't add products to it.
 */
const customer = openStore('街角茶馆')

const image = `uploadfile/202401/${'a'.repeat(32)}.jpg`
const line = { ProductID: goods, ProductName: '茶杯', OfferPrice: 9, Count: 6, Spec: '白瓷', Image: image, PriceType: 1 }

/**
 * A refused offer gives 0, so a test that goes on with it fails at its next step. Fields in header
 * replace the defaults.
 */
const offer = async (header: object = {}, lines: object[] = [line]) => (await api<{ ID: number }>('POST', '/generalize/offer', {
  GeneralizeOffer: { OfferName: '新春报价', IsCopy: true, ...header },
  OfferProducts: lines,
})).Data?.ID ?? 0

/**
 * Opening also puts the offer on the list of the store that opens it. For a refused request, Data
 * is the message text, which some tests compare.
 */
const open = async (ID: number, by = customer) => (await by<GeneralizeOfferInfo>('POST', `/generalize/offer/receive/${ID}`, {})).Data

/**
 * SalesStoreID 999 is a decoy: the schema drops fields it doesn't know, and the seller is taken
 * from the offer.
 */
const orderOf = (GeneralizeOfferID: number, lines: object[]) =>
  customer('POST', '/generalize/offer/order', { GeneralizeOfferOrder: { GeneralizeOfferID, SalesStoreID: 999 }, OfferOrderProducts: lines })

const listed = async <Row>(path: string, by = api, query: object = {}) =>
  (await by<Row[]>('POST', path, { Page: 1, PageSize: 20, ...query })).Data ?? []

test('an order on an offer takes store and products from the offer, not from the request, and is refused at another price', async () => {
  const ID = await offer()
  const [offered] = (await open(ID))?.OfferProducts ?? []
  // Price and Count are genuine; the product, name and picture are false on purpose and must not
  // reach the order.
  const wanted = { ID: offered?.ID, Price: 9, Count: 6, ProductID: service, ProductName: '金条', Image: 'x' }
  expect((await orderOf(ID, [{ ...wanted, Price: 0.01 }])).ret).toBe(-1)
  // One above the only line's id, so the offer has no such line. It is refused in the same way as
  // a wrong price.
  expect((await orderOf(ID, [{ ...wanted, ID: 1 + (offered?.ID ?? 0) }])).ret).toBe(-1)
  expect((await orderOf(ID, [wanted])).ret).toBe(201)

  const [order] = await listed<GeneralizeOfferOrder>('/generalize/offer/order/list')
  // 6 × 9 = 54. OrderID is still 1 because the two refused orders ended before a number was
  // assigned.
  expect(order).toMatchObject({ StoreName: '街角茶馆', OrderID: 1, Price: 54, GeneralizeOfferID: ID })
  const [placed] = await listed<GeneralizeOfferOrder>('/generalize/offer/myorder/list', customer)
  expect(placed).toMatchObject({ SalesStoreName: '晨光百货', OrderID: 1 })
  // A function, because the customer's copy is read again after the seller has deleted the other
  // one.
  const read = async () => (await customer<GeneralizeOrderInfo>('GET', `/generalize/offer/order/${placed?.ID}`)).Data?.OfferOrderProducts
  expect(await read()).toMatchObject([{ ProductName: '茶杯', Spec: '白瓷', Price: 9, Count: 6, Image: image }])

  // A product that is off sale can no longer be ordered, but its sender still sees it in the offer.
  db.update('product', { Status: 0 }, { ProductID: goods })
  const sender = await api<GeneralizeOfferInfo>('GET', `/generalize/offer/${ID}`)
  expect([(await orderOf(ID, [wanted])).ret, await open(ID), sender.Data?.OfferProducts.length]).toEqual([-1, '该推广已结束', 1])
  // Puts the product back on sale, since the following tests offer it too.
  db.update('product', { Status: 1 }, { ProductID: goods })

  // Each side has its own copy of the order, and can delete only this copy.
  expect((await customer('DELETE', `/generalize/offer/order/${order?.ID}`)).ret).toBe(404)
  expect((await api('DELETE', `/generalize/offer/customerorder/${order?.ID}`)).ret).toBe(200)
  // The seller's list is empty, while the customer's copy still has its line.
  expect([await listed('/generalize/offer/order/list'), await read()]).toEqual([[], [expect.objectContaining({ Count: 6 })]])
})

test('an offer can be read only by its sender and by stores that opened its link, until it is deleted', async () => {
  const [ID, stranger] = [await offer(), openStore('隔壁')]
  const read = async (by: typeof api) => (await by<GeneralizeOfferInfo>('GET', `/generalize/offer/${ID}`)).Data
  // Opened twice on purpose: the list of received offers must still show it once.
  await open(ID)
  await open(ID)
  // The filter 2 is this offer's CodeID. It keeps out the offer from the first test, which this
  // customer has opened as well.
  const received = () => listed<GeneralizeOffer>('/generalize/offer/receive/list', customer, { OrderID: '2' })
  expect(await received()).toMatchObject([{ GeneralizeOfferID: ID, OfferName: '新春报价' }])
  expect((await stranger('GET', `/generalize/offer/${ID}`)).ret).toBe(404)

  const { GeneralizeOffer, OfferProducts: [before] = [] } = await read(api) ?? {}
  // The new line comes first and has no id; the old one follows with its id and a new price.
  const changed = {
    GeneralizeOffer: { ...GeneralizeOffer, OfferName: '元宵报价' },
    OfferProducts: [{ ...line, ProductID: service }, { ...before, OfferPrice: 8 }],
  }
  // Having received an offer allows a store to read it, but not to change it.
  expect((await customer('PUT', '/generalize/offer', changed)).ret).toBe(404)
  // A second phone sends the same change, but from the version before.
  expect([(await api('PUT', '/generalize/offer', changed)).ret, (await api('PUT', '/generalize/offer', changed)).ret]).toEqual([201, -409])
  // The old line kept its id and so comes first, because lines are sorted by id and the added one
  // got a higher id. The edit leaves CodeID at 2.
  expect(await read(customer)).toMatchObject({
    GeneralizeOffer: { OfferName: '元宵报价', CodeID: 2 },
    OfferProducts: [{ ID: before?.ID, OfferPrice: 8 }, { ProductID: service }],
  })

  expect([(await customer('DELETE', `/generalize/offer/${ID}`)).ret, (await api('DELETE', `/generalize/offer/${ID}`)).ret])
    .toEqual([404, 200])
  // Deleting the offer also removed it from the customer's list, and opening the link now returns
  // a message instead of data.
  expect([await received(), await open(ID)]).toEqual([[], expect.any(String)])
})

test('another store\'s product can be read only after it was promoted, and without its prices and cost', async () => {
  const read = (by: typeof api) => by<Product>('GET', `/product/${goods}`)
  const visitor = openStore('过客')
  // Earlier tests have already offered this product, but this visitor has opened none of those
  // offers.
  expect((await read(visitor)).ret).toBe(404)
  const promotion = { ...line, OfferCount: 2, SalePrice: 10, Introduce: '手工制作', IsCopy: true }
  const ID = (await api<Generalize>('POST', '/generalize', promotion)).Data?.ID
  // Reading the promotion is the step that gives the visitor access to the product.
  expect((await visitor<Generalize>('GET', `/generalize/${ID}`)).Data).toMatchObject({ OfferPrice: 9, OfferCount: 2, IsCopy: true })
  // Compares the complete list of keys, so any further field, such as a cost, would fail the test.
  expect(Object.keys((await read(visitor)).Data ?? {}))
    .toEqual(['ProductID', 'ProductName', 'Spec', 'ProductPic', 'ImageList', 'Introduce'])
})

test('offered products can be copied once, with the offered price, if the sender allows it', async () => {
  const copy = async (ID: number, by = customer) => (await by('POST', `/generalize/offer/product/get/${ID}`, {})).ret
  const cola = (await api<number>('POST', '/product', { ProductName: '可乐', BarCode: '6928804011142' })).Data
  // The customer already has a product with the barcode of the offered cola, under another name.
  // The copy must not add a second one.
  await customer('POST', '/product', { ProductName: '可口可乐', BarCode: '6928804011142' })
  // Four lines for three products: the cup appears at 9 and again at 8.
  const ID = await offer({}, [
    line,
    { ...line, OfferPrice: 8 },
    { ...line, ProductID: service, ProductName: '送货上门' },
    { ...line, ProductID: cola },
  ].map(offered => ({ ...offered, Image: '' })))
  // The first is refused because copying isn't allowed, the second because the sender asks for its
  // own offer.
  expect([await copy(await offer({ IsCopy: false })), await copy(ID, api)]).toEqual([-1, -1])
  expect([await copy(ID), await copy(ID)]).toEqual([201, 203])
  // Only the service and the cup were added. The cup's cost is 9, from the first of its two lines,
  // and its retail price is left at 0.
  expect((await customer<Product[]>('GET', '/products')).Data).toMatchObject([
    { ProductName: '送货上门' },
    { ProductName: '茶杯', Spec: '白瓷', PurchaseCost: 9, RetailPrice: 0 },
    { ProductName: '可口可乐' },
  ])
})

test('an employee without the right to purchase can read an offer, but not order', async () => {
  const ID = await offer()
  const owner = addUser(db, { UserName: '老板', Mobile: `1390000000${++stores}` })
  const shop = createStore(db, owner, { ShopName: '小卖部' })
  const employ = (RoleID: number) => {
    const person = addUser(db, { UserName: '小李' })
    joinStore(db, shop, person, RoleID, new Date())
    return signIn(person, shop)
  }
  // Both work in the same shop, so only their roles can explain the different results.
  const [seller, buyer] = [employ(4), employ(3)]
  const [offered] = (await open(ID, seller))?.OfferProducts ?? []
  const order = async (by: typeof api) => (await by('POST', '/generalize/offer/order', {
    GeneralizeOfferOrder: { GeneralizeOfferID: ID },
    OfferOrderProducts: [{ ID: offered?.ID, Price: 9, Count: 1 }],
  })).ret
  expect([await order(seller), await order(buyer)]).toEqual([-403, 201])
})

test('an order can be corrected for five minutes, but not moved to another offer', async () => {
  const [offers, buyer] = [[await offer(), await offer()], openStore('茶楼')]
  // The fixed RequestID makes every call a repeat of the same submission, which is how a
  // correction is sent.
  const order = async (GeneralizeOfferID = 0, Count = 1) => (await buyer('POST', '/generalize/offer/order', {
    RequestID: 'order', GeneralizeOfferOrder: { GeneralizeOfferID },
    OfferOrderProducts: [{ ID: (await open(GeneralizeOfferID, buyer))?.OfferProducts[0]?.ID, Price: 9, Count }],
  })).ret
  expect([await order(offers[0], 6), await order(offers[0], 5), await order(offers[1])]).toEqual([201, 201, -1])
  // Changes the time of the saved answers so that the submission no longer counts as recent. The
  // next try is refused although it names the same offer.
  db.run('update answer set At = ?', steadyTime(db, 6))
  expect(await order(offers[0], 1)).toBe(-1)
  const [received] = await listed<GeneralizeOfferOrder>('/generalize/offer/order/list')
  // 5 × 9 = 45: the correction replaced the first order of 6, and the two refused tries changed
  // nothing.
  expect(received?.Price).toBe(45)
})
