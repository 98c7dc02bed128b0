/*
 * Checks reservations from the first save to the last delivery: which line a delivery counts for,
 * how the deposit is used, who sees what, and what lists and reports show. The two tables at the
 * start call allocateDeliveries directly on lines built in memory. The tests after them send
 * requests to a store of their own, so they share no records and the first reservation in each has
 * number 1. Some of them write an outdated state into the database and then run upgradeDatabase.
 * Within a test, the later steps build on the earlier ones.
 */
import { expect, test, vi } from 'vitest'
import type { ReserveOrderInfo } from '#model/reserve.ts'
import { cents } from '#model/rounding.ts'
import type { SalesOrderInfo } from '#model/sales.ts'
import { allocateDeliveries } from '#server/reserve/deliveries.ts'
import { upgradeDatabase } from '#server/serving/upgrade.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'
import { ownRecordsRole } from '#server/testing/testRoles.ts'

// Vitest moves this call above the imports, so the factory can't use a helper imported at the top
// and loads testRoles.ts itself.
vi.mock(import('#server/requests/roles.ts'), async original => (await import('#server/testing/testRoles.ts')).withOwnRecordsRole(original))

type Goods = readonly [Amount: number, Price: number, Spec?: string, TotalPrice?: number]
const [gift, paid, large, small]: [Goods, Goods, Goods, Goods] = [[2, 0], [10, 10], [3, 10, 'L'], [3, 10, 'XL']]
/**
 * Without a given total, it is the product rounded to cents: 3 pieces at 3.333333 make 9.999999,
 * so 10. A total is given where the rounding itself is tested. All lines have the same product, so
 * only price and size can tell them apart.
 */
const billed = ([Amount, Price, Spec = '', TotalPrice = cents(Amount * Price)]: Goods) =>
  ({ ProductID: 1, Amount, Price, Spec, TotalPrice })
/**
 * The reserved lines start with nothing delivered, and their index serves as OrderProductID. The
 * result is read by position, so it has to come back in the order of the reserved lines.
 */
const sentOf = (ordered: readonly Goods[], sold: readonly Goods[]) => allocateDeliveries(
  ordered.map((line, index) => ({ ...billed(line), OrderProductID: index, SendedAmount: 0, SendedTotalPrice: 0 })),
  sold.map(billed),
)

// The columns are the reserved lines, the sold lines and the expected SendedAmount of each
// reserved line. For example, 11 pieces sold at 9 match neither the price 10 nor the gift: the
// first 10 fill the paid line, and the one left over goes to the gift line, which gives [10, 1].
// The row with parts of one piece needs rounding, because 0.7 + 0.1 is 0.7999999999999999 in
// floating point.
test.each<[string, Goods[], Goods[], number[]]>([
  ['one of two gifts and five paid pieces', [gift, paid], [[1, 0], [5, 10]], [1, 5]],
  ['all paid pieces, but no gift', [gift, paid], [[10, 10]], [0, 10]],
  ['only the gifts, whose line is the last one', [paid, gift], [[2, 0]], [0, 2]],
  ['pieces at another price, in the order of the lines', [paid, gift], [[11, 9]], [10, 1]],
  ['more than was reserved, with the surplus on the last line', [gift, paid], [[13, 10]], [2, 11]],
  ['more than was reserved, with the surplus on the line with its price', [paid, gift], [[12, 10], [2, 0]], [12, 2]],
  ['more than was reserved at the first of two prices, with the surplus on its line', [[5, 10], [3, 8]], [[6, 10], [3, 8]], [6, 3]],
  ['more than was reserved, at another price, with the surplus on the line with its size', [large, small], [[4, 9, 'L'], [3, 10, 'XL']], [4, 3]],
  ['more than was reserved, at another price, with no surplus on the gifts', [paid, gift], [[12, 4], [2, 0]], [12, 2]],
  ['all that was reserved and a free piece, which counts for its size', [large, small], [large, small, [1, 0, 'L']], [4, 3]],
  ['more than was reserved, all in another size, with the surplus on the last line', [large, small], [[7, 10, 'M']], [3, 4]],
  ['more than was reserved, all in another size, with no surplus on the gifts', [paid, gift], [[12, 10, 'M'], [2, 0, 'M']], [12, 2]],
  ['parts of one piece', [[0.8, 1]], [[0.7, 1], [0.1, 1]], [0.8]],
  ['pieces at a price with more than four decimals', [[3, 3.333333], [3, 1]], [[2, 1], [3, 3.3333]], [3, 2]],
  ['the second of two sizes', [large, small], [[3, 10, 'XL']], [0, 3]],
  ['the second of two sizes, at a lower price', [large, small], [[3, 9, 'XL']], [0, 3]],
  ['a size that wasn\'t reserved, on the line with its price', [large, [3, 12, 'XL']], [[3, 12, 'M']], [0, 3]],
])('deliveries are counted for the right lines of a reservation: %s', (_name, ordered, sold, sent) => expect(sentOf(ordered, sold).map(({ SendedAmount }) => SendedAmount)).toEqual(sent))

// Here the last column is the expected SendedTotalPrice. Three pieces sold at 0.34 make 1.02. The
// first line takes no more than its own total, 2 × 0.335 = 0.67, and the second gets the remaining
// 0.35, so no cent is lost. In the last row the five pieces were sold for 20 + 24 = 44, but they
// count as 50, five times the reserved price.
test.each<[string, Goods[], Goods[], number[]]>([
  ['exactly to the cent', [[3, 33.3333, '', 100]], [[1, 33.3333, '', 33.34]], [33.34]],
  [
    'in the first of two equal lines before the second one',
    [[2, 0.335], [2, 0.335]],
    [[1, 0.335, '', 0.34], [1, 0.335, '', 0.34], [1, 0.335, '', 0.34]],
    [0.67, 0.35],
  ],
  ['at the reserved price, even if some pieces were sold for less', [paid], [[2, 10], [3, 8]], [50]],
])('a delivery reduces the undelivered amount of a reservation %s', (_name, ordered, sold, asked) =>
  expect(sentOf(ordered, sold).map(({ SendedTotalPrice }) => SendedTotalPrice)).toEqual(asked))

test('a delivery is refused if a colleague has delivered in the meantime, or if all is delivered', async () => {
  const { api, readBalances, customer, goods } = await startFilledTestStore()
  const line = { ProductID: goods, Amount: 5, Price: 10, TotalPrice: 50 }
  await api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer }, ReserveOrderProducts: [{ ...line, Amount: 10, TotalPrice: 100 }],
  })
  // The version is read again for every call, because a delivery changes it.
  const seen = async () => (await api<{ ReserveOrder: { Version: number } }>('GET', '/sales/reserveorder/1')).Data?.ReserveOrder.Version
  const send = async (RequestID: string, ReserveVersion?: number, Desc = '') =>
    (await api('POST', '/salesorderinfo', {
      RequestID, ReserveVersion,
      SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 50, Desc }, SaleOrderProducts: [line],
    })).ret

  // Read once and used for both deliveries below, as if two colleagues had opened the reservation
  // at the same moment.
  const Version = await seen()
  // The awaits run one after the other. The first delivery changes the version of the reservation,
  // so the second one, which still carries the old version, gets -409.
  expect([await send('first', Version), await send('second', Version)]).toEqual([201, -409])
  // The reply was lost, and the remark was changed before the form was sent again: it is still the same delivery.
  expect(await send('first', Version, '送到后门')).toBe(201)
  // Only one delivery is booked: 5 pieces have left the stock and the customer owes 50. Had the
  // repeated form been taken for a new delivery, the stock would be 90 and the debt 100.
  expect(readBalances()).toMatchObject({ stock: 95, customer: 50 })
  // With a fresh version, the second delivery takes the last 5 of the 10 reserved pieces. The
  // third has a fresh version too, so its refusal comes from the fact that nothing is left to
  // deliver.
  expect([await send('second', await seen()), await send('third', await seen())]).toEqual([201, -409])
  expect(readBalances()).toMatchObject({ stock: 90, customer: 100 })
})

test('a reservation form that was sent before an update of the server is recognised when it is sent again, even after a delivery', async () => {
  const { api, db, customer, goods } = await startFilledTestStore()
  const line = { ProductID: goods, Amount: 1, Price: 10, TotalPrice: 10 }
  // Both tries have to send the same body and the same RequestID, so the request is built in one
  // place.
  const reserve = () => api('POST', '/sales/reserveorder/v2', {
    RequestID: 'first',
    ReserveOrder: { CustomerID: customer, OrderDate: '2024-05-01', DeliveryDate: '2024-05-02' }, ReserveOrderProducts: [line],
  })
  const first = await reserve()
  // How release 9 stored what the form had sent.
  db.run('update answer set Sent = ?', 'XH3mD5yIot28xbcnNmMqw8aRFlcEUTtEpMhob7zaFc0= Foh5lYGxczyYU7DdiYmpSd2xeI2vz9fCsBVcoiFLgbg=')
  // The delivery changes the stored reservation between the two tries. The repeated form must
  // still get the reply of the first try, and not be handled as an edit of a reservation that has
  // deliveries.
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 10 }, SaleOrderProducts: [line],
  })
  expect(await reserve()).toEqual(first)
})

test('the customer of a reservation can be changed only until its first delivery', async () => {
  const { api, customer, goods, cash } = await startFilledTestStore()
  const other = (await api('POST', '/customer', { Name: '李四' })).Data
  const line = { ProductID: goods, Amount: 4, Price: 1, TotalPrice: 4 }
  // IsUpdate is also used as the OrderID: 0 asks for a new reservation, and 1 edits reservation 1,
  // the only one that gets saved in this store.
  const reserve = (CustomerID: unknown, IsUpdate: 0 | 1, change = {}) =>
    api('POST', '/sales/reserveorder/v2', {
      ReserveOrder: { OrderID: IsUpdate, IsUpdate, CustomerID, SettleAccountID: cash }, ReserveOrderProducts: [{ ...line, ...change }],
    })
  // Only one of the two values is negative in each round, so the amount and the total have to be
  // checked separately. Both requests are refused, which leaves number 1 for the reservation saved
  // next.
  for (const change of [{ Amount: -4 }, { TotalPrice: -4 }]) {
    expect(await reserve(customer, 0, change)).toMatchObject({ ret: -1, Data: '数量和金额不能小于零' })
  }
  await reserve(customer, 0)
  expect((await reserve(other, 1)).ret).toBe(204)
  // The delivery goes to the new customer, because the edit before it has already moved the
  // reservation there.
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: other, ReserveOrderID: 1, TotalPriceFinal: 1, SettleAccountID: cash }, SaleOrderProducts: [line],
  })
  // Changing back is refused now, while an edit that keeps the customer still goes through: the
  // delivery blocks the change of customer and not the edit.
  expect(await reserve(customer, 1)).toMatchObject({ ret: -1, Data: '该订单已发货，不能更换客户' })
  expect((await reserve(other, 1)).ret).toBe(204)
})

test('editing the remark of a delivery doesn\'t use deposit that has become free since', async () => {
  const { api, customer, goods, cash } = await startFilledTestStore()
  const line = { ProductID: goods, Amount: 5, Price: 10, TotalPrice: 50, TotalPriceFinal: 50 }
  await api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer, EarnestMoney: 50, SettleAccountID: cash },
    ReserveOrderProducts: [{ ...line, Amount: 10, TotalPrice: 100 }],
  })
  const sale = { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 50 }
  // The fixed RequestID makes a second call a repeat of the first form, so it replaces sale 1. The
  // request for sale 2 has no RequestID and therefore gets a number of its own.
  const deliver = (order = {}) =>
    api('POST', '/salesorderinfo', { SalesOrder: { ...sale, ...order }, SaleOrderProducts: [line], RequestID: 'first' })
  const paid = async (OrderID: number) => (await api<SalesOrderInfo>('GET', `/salesorderinfo/${OrderID}`)).Data?.SalesOrder.EarnestPay
  // The form is sent again with a corrected amount, which replaces the first delivery. Unlike an edit, it can use more of the
  // deposit than before.
  await deliver({ TotalPriceFinal: 20 })
  await deliver()
  await api('POST', '/salesorderinfo', { SalesOrder: sale, SaleOrderProducts: [line] })
  // The corrected form raises the amount of sale 1 from 20 to 50 and uses the whole deposit of 50.
  // Nothing is left for sale 2, which is why it shows 0.
  expect([await paid(1), await paid(2)]).toEqual([50, 0])
  // Deleting sale 1 gives its 50 back to the reservation. Without this step the edit below would
  // find no free deposit, and the test would prove nothing.
  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })
  await api('PUT', '/salesorderinfo', {
    SalesOrder: { ...sale, OrderID: 2, Desc: '放门口' }, SaleOrderProducts: [{ ...line, OrderProductID: 20_001 }],
  })
  expect(await paid(2)).toBe(0)
})

test('a reservation can be reduced to what was delivered, even if freight has used a part of the deposit', async () => {
  const { api, customer, goods, cash } = await startFilledTestStore()
  // An OrderID of 0 makes `OrderID && 1` 0 as well, so the same helper saves a new reservation and
  // edits an old one. For reservation 1 the line number is 10_001, which names its stored line.
  const order = (OrderID: number, Amount: number, EarnestMoney: number) => api('POST', '/sales/reserveorder/v2', {
    ReserveOrder: { OrderID, IsUpdate: OrderID && 1, CustomerID: customer, EarnestMoney, SettleAccountID: cash },
    ReserveOrderProducts: [{ OrderProductID: OrderID * 10_001, ProductID: goods, Amount, Price: 10, TotalPrice: 10 * Amount }],
  })
  await order(0, 10, 100)
  // The delivery uses 80 of the deposit of 100: 50 for the products and 30 for the freight in
  // SalesOtherIncome.
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 50, SalesOtherIncome: 30 },
    SaleOrderProducts: [{ ProductID: goods, Amount: 5, Price: 10, TotalPrice: 50, TotalPriceFinal: 50 }],
  })
  // A deposit of 79 is below the 80 already used. 81 is above both the reduced total and those 80.
  // Exactly 80 is accepted, although the products that remain cost only 50.
  expect([await order(1, 5, 79), await order(1, 5, 81), await order(1, 5, 80)])
    .toMatchObject([{ Data: '订金不能少于发货时已抵扣的金额' }, { Data: '定金不能大于总金额' }, { ret: 204 }])
})

test('a reservation of 0.3 kg is complete after deliveries of 0.1 and 0.2, without a rounding error', async () => {
  const { api, db, customer, goods } = await startFilledTestStore()
  const line = (Amount: number, more = {}) => ({ ProductID: goods, Amount, Price: 10, TotalPrice: 10 * Amount, ...more })
  const deliver = (Amount: number) => api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 10 * Amount }, SaleOrderProducts: [line(Amount)],
  })
  const read = async () => (await api<ReserveOrderInfo>('GET', '/sales/reserveorder/1')).Data
  await api('POST', '/sales/reserveorder', { ReserveOrder: { CustomerID: customer }, ReserveOrderProducts: [line(0.3)] })
  await deliver(0.1)
  const { OrderProductID, SendedAmount } = (await read())?.ReserveOrderProducts[0] ?? {}
  // The edit sends the quantity still open, 0.2, together with the 0.1 it has seen as delivered.
  // The stored quantity must come out as 0.3 again, and not as the 0.30000000000000004 that the
  // plain sum gives.
  await api('POST', '/sales/reserveorder/v2', {
    ReserveOrder: { OrderID: 1, IsUpdate: 1, CustomerID: customer },
    ReserveOrderProducts: [line(0.2, { OrderProductID, SendedAmount })],
  })
  await deliver(0.2)
  const complete = { ReserveOrder: { Status: 2 }, ReserveOrderProducts: [{ Amount: 0.3, SendedAmount: 0.3 }] }
  expect(await read()).toMatchObject(complete)

  // Older releases stored the quantity with a rounding error, so the reservation was never complete.
  db.run('update reserveorderproduct set Amount = 0.1 + 0.2')
  // Status goes back to 1 so that the test can see the upgrade set it to 2. The lower user_version
  // makes upgradeDatabase run the later upgrade steps again, which it would otherwise skip on a
  // database that is up to date.
  db.exec('update reserveorder set Status = 1; pragma user_version = 14')
  upgradeDatabase(db)
  expect(await read()).toMatchObject(complete)
})

test('a delivery counts for its own size, and an upgrade corrects reservations that counted it for another size', async () => {
  const { api, db, customer, goods } = await startFilledTestStore()
  // Both sizes have the same product and price, so only Spec can decide which line a delivery
  // belongs to. The totals are given because 3 × 33.3333 is 99.9999 and not 100.
  const line = (Spec: string, Amount: number, TotalPrice: number) => ({ ProductID: goods, Spec, Amount, Price: 33.3333, TotalPrice })
  const read = async () => (await api<ReserveOrderInfo>('GET', '/sales/reserveorder/1')).Data
  await api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer }, ReserveOrderProducts: [line('L', 3, 100), line('XL', 3, 100)],
  })
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 66.67 }, SaleOrderProducts: [line('XL', 2, 66.67)],
  })
  const sent = { ReserveOrderProducts: [{ Spec: 'L', SendedAmount: 0 }, { Spec: 'XL', SendedAmount: 2, SendedTotalPrice: 66.67 }] }
  const before = await read()
  expect(before).toMatchObject(sent)

  // Moves the two delivered pieces from XL to L and clears their amount, which is the wrong count
  // that the upgrade has to correct.
  db.run('update reserveorderproduct set SendedTotalPrice = 0, SendedAmount = iif(Spec = \'L\', 2, 0)')
  db.exec('pragma user_version = 22')
  upgradeDatabase(db)
  // The correction also raises the version by one, so a delivery form that was opened before it no
  // longer matches the reservation.
  expect(await read()).toMatchObject({ ...sent, ReserveOrder: { Version: (before?.ReserveOrder.Version ?? 0) + 1 } })
})

test('an edited reservation keeps its time unless its day is changed', async () => {
  const { api, customer, goods } = await startFilledTestStore()
  const save = (fields: object) => api('POST', '/sales/reserveorder/v2', {
    ReserveOrder: { CustomerID: customer, ...fields }, ReserveOrderProducts: [{ ProductID: goods, Amount: 1 }],
  })
  const date = async () => (await api<{ ReserveOrder: { OrderDate: string } }>('GET', '/sales/reserveorder/1')).Data?.ReserveOrder.OrderDate
  await save({ OrderDate: '2024-05-01 08:30:00' })
  // Sends the day without a time. The stored date starts with that text, so 08:30 is kept. The
  // other day sent further down doesn't match, and the time becomes midnight.
  await save({ OrderID: 1, IsUpdate: 1, OrderDate: '2024-05-01' })
  expect(await date()).toBe('2024-05-01T08:30:00')
  await save({ OrderID: 1, IsUpdate: 1, OrderDate: '2024-05-02' })
  expect(await date()).toBe('2024-05-02T00:00:00')
})

test('an employee who sees only their own customers also sees a customer from whom they took a reservation', async () => {
  const { api, customer, goods, addEmployee } = await startFilledTestStore()
  const { UserID: seller, api: own } = addEmployee(ownRecordsRole)
  const read = async () => (await own('GET', `/customer/${customer}`)).ret
  expect(await read()).toBe(-403)
  // The owner saves the reservation and names the employee as operator. It is this OperatorID that
  // opens the customer to the employee, and not who sent the form.
  await api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer, OperatorID: seller }, ReserveOrderProducts: [{ ProductID: goods, Amount: 1 }],
  })
  expect(await read()).toBe(200)
})

test('the home screen counts only the customers and reservations that the user may see', async () => {
  const { api, db, customer, goods, addEmployee } = await startFilledTestStore()
  const { UserID: seller, api: own } = addEmployee(ownRecordsRole)
  for (const OperatorID of [0, seller]) {
    await api('POST', '/sales/reserveorder', {
      ReserveOrder: { CustomerID: customer, OperatorID }, ReserveOrderProducts: [{ ProductID: goods, Amount: 1 }],
    })
  }
  await api('POST', '/customer', { Name: '李四', OperatorID: seller })
  await api('POST', '/customer', { Name: '王五' })
  // The owner sees the customer that the store started with and the two added above, and both
  // reservations.
  expect(await api('GET', '/storesetting')).toMatchObject({ Data: { CustomerCount: 3, ReserveOrderCount: 2 } })
  expect(await own('GET', '/storesetting')).toMatchObject({ Data: { CustomerCount: 1, ReserveOrderCount: 1 } })

  // With `WithOpen`, the list also has open reservations outside the chosen days.
  for (const Status of [0, 2]) {
    await api('POST', '/sales/reserveorder', {
      ReserveOrder: { CustomerID: customer, DeliveryDate: '2020-05-01' }, ReserveOrderProducts: [{ ProductID: goods, Amount: 1 }],
    })
    // The two new reservations get the numbers 3 and 4, and 3 + Status / 2 finds the right one: 3
    // stays open with status 0, and 4 is complete with status 2.
    db.update('reserveorder', { Status }, { OrderID: 3 + Status / 2 })
  }
  const listed = async (asked = {}) => (await api<{ OrderID: number }[]>('POST', '/sales/reserveorder/list', {
    Type: 2, Status: -1, StartDate: '2021-01-01', EndDate: '2999-01-01', ...asked,
  })).Data?.map(({ OrderID }) => OrderID)
  // Reservations 3 and 4 are both due in 2020, before the chosen days. WithOpen adds only number
  // 3, because number 4 is complete.
  expect([await listed(), await listed({ WithOpen: 1 })]).toEqual([[2, 1], [3, 2, 1]])
})

test('the reports of reservations show the reserved and the delivered quantity of each product', async () => {
  const { api, customer, goods, service, cash } = await startFilledTestStore()
  const line = (ProductID: number, Amount: number) => ({ ProductID, Amount, Price: 1, TotalPrice: Amount })
  const reserve = (DeliveryDate: string, ...lines: object[]) => api('POST', '/sales/reserveorder', {
    ReserveOrder: { CustomerID: customer, SettleAccountID: cash, OrderDate: '2024-05-01 08:00:00', DeliveryDate },
    ReserveOrderProducts: lines,
  })
  await reserve('2024-05-10', line(goods, 4), line(service, 1))
  await reserve('2024-05-12', { ...line(goods, 6), Spec: 'L' })
  await api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, ReserveOrderID: 1, TotalPriceFinal: 1, SettleAccountID: cash },
    SaleOrderProducts: [line(goods, 3)],
  })

  // Report 1 adds up both reservations of the product: 4 + 6 = 10 reserved, 3 delivered and 97
  // left in stock. The sum covers two delivery days, so its DeliveryDate is empty.
  expect(await api('GET', '/sales/reserveorder/report/1/list'))
    .toMatchObject({ Data: [{ ProductID: goods, Amount: 10, SendAmount: 3, StoreAmount: 97, DeliveryDate: '' }, { Amount: 1 }] })
  // Report 2 has a row for each delivery day, the latest first, so the 10 pieces are split into 6
  // and 4.
  expect(await api('GET', '/sales/reserveorder/report/2/list'))
    .toMatchObject({ Data: [{ Amount: 6, DeliveryDate: '2024-05-12 00:00:00' }, { Amount: 4, SendAmount: 3 }, { Amount: 1 }] })
  // Only reservation 1 has status 1, since a part of it is delivered. That leaves the 6 pieces of
  // reservation 2 out of the total, and the next request finds them under status 0.
  expect(await api('POST', '/sales/reserveorder/stat/status', { Status: 1, Page: 1, PageSize: 10 }))
    .toMatchObject({ Data: [{ ProductID: goods, TotalAmount: 4, SendedAmount: 3, TotalCount: 1 }, { TotalAmount: 1 }] })
  expect(await api('POST', '/sales/reserveorder/stat/list/status', { Status: 0, ID: goods, Page: 1, PageSize: 20 }))
    .toMatchObject({ Data: [{ OrderID: 2, Spec: 'L', Amount: 6 }], Amount: 1 })
  const listed = async (Type: number, day: string) => (await api<{ OrderID: number }[]>('POST', '/sales/reserveorder/list', {
    Type, Status: -1, StartDate: `${day} 00:00:00`, EndDate: `${day} 23:59:59`,
  })).Data?.length
  // Type 1 picks by the day of the order, which both reservations share, and type 2 by the day of
  // delivery.
  expect([await listed(1, '2024-05-01'), await listed(2, '2024-05-12'), await listed(2, '2024-05-11')]).toEqual([2, 1, 0])
})
