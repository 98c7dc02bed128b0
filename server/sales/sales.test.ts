/*
 * Sends sales, returns, reservations and receipts through the API and compares replies, stored
 * rows and balances. Each test starts its own filled store, so sales are numbered from 1 and other
 * tests can't disturb the balances. The expected figures rest on what that store holds: 100 units
 * of the goods at a cost of 4, a customer with 200 on the card and 1000 points, and two points
 * paying 1.
 */
import { expect, test, vi } from 'vitest'
import type { CustomerStatement } from '#model/customer.ts'
import { unpaidSaleAmount } from '#model/unpaidAmount.ts'
import type { DebtSalesOrder, SalesOrder, SalesOrderInfo, SalesOrderPage } from '#model/sales.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'
import { ownRecordsRole } from '#server/testing/testRoles.ts'

// Vitest moves this call above the imports, so the mocked roles are in place before the server
// code loads them. The search test needs the added role for its employee.
vi.mock(import('#server/requests/roles.ts'), async original => (await import('#server/testing/testRoles.ts')).withOwnRecordsRole(original))

test('an invalid sale is refused with its reason, and changes nothing', async () => {
  const { api, db, readBalances, customer, goods, service, cash } = await startFilledTestStore()
  // The default is valid, with 2 at 10 paid in full, so what a case overrides is what gets it
  // refused.
  const sale = (fields: object, lines = [createLine(goods, 2, 10)]) =>
    ({ SalesOrder: { CustomerID: customer, TotalPriceFinal: 20, Pay: 20, SettleAccountID: cash, ...fields }, SaleOrderProducts: lines })
  // Several cases sit just past a limit. 60 + 41 units exceed the stock of 100 only if lines of
  // one product are added up, and 20.01 is one cent over the total. The total of 300 leaves room
  // for 200.01, so it is the card balance that refuses it. Lines of 30 and -10 still make 20, so
  // the negative price itself is refused.
  const cases: [object, string][] = [
    [sale({}, [createLine(goods, 60, 1), createLine(goods, 41, 1)]), '【茶杯】库存数量不足，当前库存为:100'],
    [sale({ Pay: 0, CardPay: 20.01 }), '本单实收不能大于折后应收'],
    [sale({ Pay: 0, TotalPriceFinal: 300, CardPay: 200.01 }), '会员卡扣款不能大于会员卡余额'],
    [sale({ PointPay: 1001 }), '扣除积分不能大于剩余积分'],
    [sale({ PointPay: 1, PointTransPrice: 9 }), '积分抵扣的金额有误'],
    [sale({ CustomerID: 1, Pay: 19.99 }), '零售客户/批发客户不能欠款'],
    // An unpaid rest is refused even if the seller has confirmed in the app to sell below cost.
    [sale({ CustomerID: 1, Pay: 1 }, [createLine(goods, 1, 0)]), '零售客户/批发客户不能欠款'],
    [sale({ CustomerID: 2, CardPay: 5 }), '零售客户/批发客户没有会员卡和积分'],
    [sale({ CustomerID: 99 }), '该客户不存在或已被删除，请选择其他客户'],
    [sale({ SettleAccountID: 99 }), '结算账户不存在，请重新选择'],
    [sale({ Pay: -1 }), '金额不能小于零'],
    [sale({}, [createLine(goods, 1, 30), createLine(goods, 1, -10)]), '数量和金额不能小于零'],
    [sale({}, [createLine(99, 1, 1, { ProductName: '茶壶' })]), '货品“茶壶”不存在或已被删除'],
  ]
  const before = readBalances()
  for (const [body, reason] of cases) expect(await api('POST', '/salesorderinfo', body)).toMatchObject({ ret: -1, Data: reason })
  // The missing product must stay the last case, because its reply is checked again here: the
  // pattern and the name also come separately.
  expect(await api('POST', '/salesorderinfo', cases.at(-1)?.[0])).toMatchObject({ Text: '货品“{}”不存在或已被删除', Values: ['茶壶'] })
  expect(readBalances()).toEqual(before)
  expect(db.all('select OrderID from salesorder union all select OrderID from saleorderproduct')).toEqual([])

  // A product without stock tracking never runs out.
  expect(await api('POST', '/salesorderinfo', sale({}, [createLine(service, 5000, 1)]))).toMatchObject({ ret: 201, Data: 1 })

  // An old sale that was overpaid keeps its payment when it is edited, but the payment can't be raised.
  db.exec('update salesorder set Pay = 25')
  expect(await api('PUT', '/salesorderinfo', sale({ OrderID: 1, Pay: 25, Desc: '多收' }))).toEqual({ ret: 204 })
  expect(await api('PUT', '/salesorderinfo', sale({ OrderID: 1, Pay: 26 }))).toMatchObject({ ret: -1, Data: '本单实收不能大于折后应收' })
})

test('a form that is sent three times makes one sale, with the values of the last try', async () => {
  const { api, readBalances, customer, goods, cash } = await startFilledTestStore()
  const before = readBalances()
  const send = (Pay: number) => api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: 20, Pay, SettleAccountID: cash },
    SaleOrderProducts: [createLine(goods, 2, 10)],
    RequestID: 'b1f0',
  })
  // The array awaits the requests one after another, so the one with 8 is the last.
  expect([await send(5), await send(5), await send(8)]).toMatchObject([{ ret: 201, Data: 1 }, { ret: 201, Data: 1 }, { ret: 201, Data: 1 }])
  // Stock drops by 2 just once, and the debt is 20 - 8 = 12, not a sum over the three tries.
  expect(readBalances()).toEqual({ ...before, stock: before.stock - 2, cash: 8, customer: 12 })
  expect(await api('GET', '/salesorderid')).toMatchObject({ Data: 2 })
})

test('a sale can be lowered after its earned points were spent, and a former member gets back the points that an edited sale no longer uses', async () => {
  const { api, readBalances, customer, goods, cash } = await startFilledTestStore()
  const sale = (Price: number, fields: object) => ({
    SalesOrder: { CustomerID: customer, TotalPriceFinal: Price, Pay: Price, SettleAccountID: cash, ...fields },
    SaleOrderProducts: [createLine(goods, 1, Price)],
  })
  await api('POST', '/salesorderinfo', sale(500, { Point: 500 }))
  // At two points for 1, 1400 points pay the whole 700. The first sale raised the balance from
  // 1000 to 1500, and this one lowers it to 100.
  await api('POST', '/salesorderinfo', sale(700, { PointPay: 1400, PointTransPrice: 700, Pay: 0 }))
  expect(readBalances().points).toBe(100)
  // The earned points drop from 500 to 50. Taking 450 from a balance of 100 leaves -350, which
  // must not block the edit.
  expect(await api('PUT', '/salesorderinfo', sale(50, { OrderID: 1, Point: 50 }))).toEqual({ ret: 204 })
  expect(readBalances().points).toBe(-350)

  // A customer who is no longer a member still gets back points that an edited sale no longer uses.
  await api('PUT', '/customer', { CustomerID: customer, MemberLevel: 0, Before: { MemberLevel: 1 } })
  // At the old value 690 takes 1380 points, so 1400 don't count as kept, and the rule for
  // non-members applies.
  expect(await api('PUT', '/salesorderinfo', sale(700, { OrderID: 2, PointPay: 1400, PointTransPrice: 690 })))
    .toMatchObject({ ret: -1, Data: '该客户不能使用积分' })
  // This edit uses no points, so the 1400 come back: -350 + 1400 = 1050.
  expect(await api('PUT', '/salesorderinfo', sale(700, { OrderID: 2 }))).toEqual({ ret: 204 })
  expect(readBalances().points).toBe(1050)
})

test('an edited sale keeps the ids and costs of its lines, and their amounts add up to its total', async () => {
  const { api, customer, goods, service, cash } = await startFilledTestStore()
  const order = { CustomerID: customer, Pay: 0, SettleAccountID: cash, OrderDate: '2024-05-01 10:00:00' }
  const third = (ProductID: number) => createLine(ProductID, 1, 3.33, { TotalPriceFinal: 3.3333 })
  await api('POST', '/salesorderinfo', {
    SalesOrder: { ...order, TotalPriceFinal: 10 },
    SaleOrderProducts: [third(goods), third(service), third(goods)],
  })
  const read = async () => (await api<SalesOrderInfo>('GET', '/SalesOrderInfo/1')).Data
  const stored = await read()
  // Three lines of 3.3333 make 9.9999. They are rounded to cents and must still add up to 10, so
  // one of them gets 3.34.
  expect(stored?.SaleOrderProducts.map(({ TotalPriceFinal }) => TotalPriceFinal)).toEqual([3.33, 3.34, 3.33])
  // The two goods cost 4 each and the service nothing, so 10 - 8 leaves a profit of 2.
  expect(stored?.SalesOrder).toMatchObject({ Cost: 8, Profit: 2, ProductNames: '茶杯,送货上门,茶杯' })

  // The product is bought at a higher price after the sale, which keeps its cost. One line of the sale is removed.
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { TotalPriceFinal: 900, OrderDate: '2024-05-02' },
    PurchaseOrderProducts: [createLine(goods, 100, 9)],
  })
  // The line to be removed is still sent, with an amount of 0.
  const lines = stored?.SaleOrderProducts.map((row, index) => index === 1 ? { ...row, Amount: 0 } : row) ?? []
  expect(await api('PUT', '/salesorderinfo', {
    SalesOrder: { ...stored?.SalesOrder, TotalPriceFinal: 7 },
    SaleOrderProducts: [...lines, createLine(goods, 1, 0)],
  })).toEqual({ ret: 204 })
  const edited = await read()
  // The added line costs 4 as well, although the goods have been bought at 9 since.
  expect(edited?.SalesOrder).toMatchObject({ Cost: 4 + 4 + 4, Profit: 7 - 12, Created: stored?.SalesOrder.Created })
  expect(edited?.SaleOrderProducts.map(({ OrderProductID, TotalPriceFinal }) => [OrderProductID, TotalPriceFinal]))
    .toEqual([[10001, 3.5], [10003, 3.5], [10004, 0]])
})

test('a sale keeps the cost of its day when it is edited, and its returns have the same cost', async () => {
  const { api, db, supplier } = await startFilledTestStore()
  // A new product has no earlier stock or cost that would mix into the averages below.
  const screws = Number((await api('POST', '/product', { ProductName: '螺丝' })).Data)
  const buy = (OrderDate: string, Amount: number, Price: number) => api('POST', '/purchaseorder', {
    PurchaseOrder: { SupplierID: supplier, OrderDate, TotalPriceFinal: Amount * Price },
    PurchaseOrderProducts: [createLine(screws, Amount, Price)],
  })
  const order = (OrderDate: string, Amount: number, fields = {}) => ({
    SalesOrder: { OrderDate, TotalPriceFinal: Amount * 12, Pay: Amount * 12, SettleAccountID: 1, ...fields },
    SaleOrderProducts: [createLine(screws, Amount, 12)],
  })
  const costs = () => db.all<{ Cost: number }>('select Cost from salesorder union all select Cost from salesreturnorder')
    .map(({ Cost }) => Cost)

  await buy('2024-05-01', 1000, 0.004)
  await api('POST', '/salesorderinfo', order('2024-05-02', 1))
  expect(costs()).toEqual([0])
  await api('PUT', '/salesorderinfo', order('2024-05-02', 1000, { OrderID: 1 }))
  // One screw at 0.004 was stored as 0, yet 1000 cost 4, so the edit starts from the exact unit
  // cost and not from the rounded figure. The first purchase is now sold out.
  expect(costs()).toEqual([4])

  await buy('2024-05-03', 10, 8)
  await api('POST', '/salesorderinfo', order('2024-05-04', 10))
  await buy('2024-05-05', 10, 11)
  await api('POST', '/salesreturnorderinfo', order('2024-05-06', 10))
  await api('POST', '/salesreturnorderinfo', order('2024-05-06', 10, { SalesOrderID: 2 }))
  // The return without a sale takes the cost of its day, 10 * 11 = 110, since the screws bought at
  // 8 were sold out. The one linked to sale 2 takes that sale's 80.
  expect(costs()).toEqual([4, 80, 110, 80])
  // When the date of the sale is changed, its return gets the same new cost.
  await api('PUT', '/salesorderinfo', order('2024-05-05', 10, { OrderID: 2 }))
  // On its new date the sale draws on 10 screws at 8 and 10 at 11, an average of 9.5, so it costs
  // 95. The return without a sale changes too, because the screws left after that sale now cost
  // 9.5.
  expect(costs()).toEqual([4, 95, 95, 95])
})

test('the store\'s own expense for a sale doesn\'t reduce the customer\'s debt, except in old sales where it already did', async () => {
  const { api, db, readBalances, customer, goods, cash } = await startFilledTestStore()
  const sale = (fields: object = {}, Amount = 10) => ({
    SalesOrder: {
      OrderID: 1, CustomerID: customer, TotalPriceFinal: Amount * 10, SettleAccountID: cash, SalesOtherExpend: 30, ...fields,
    },
    SaleOrderProducts: [createLine(goods, Amount, 10)],
  })
  const owed = async (body: object) => {
    expect(await api('PUT', '/salesorderinfo', body)).toMatchObject({ ret: 204 })
    const all = { CustomerID: customer, Page: 1, PageSize: 9, StartDate: '2000-01-01', EndDate: '2100-01-01' }
    const { Data: [unpaid] = [] } = await api<DebtSalesOrder[]>('POST', '/salesorder/list/customerarrearage', all)
    const { Data: statement } = await api<CustomerStatement>('POST', '/customer/checkorder/statisandlist', {
      ...all, Start: '2000-01-01', End: '2100-01-01',
    })
    // The unpaid list, the statement and the balance all show the same debt, and the statement shows no money received.
    expect([unpaid ? unpaidSaleAmount(unpaid) : 0, statement?.EndAmount, statement?.ReFundAmount, statement?.IncomeAmount])
      .toEqual([readBalances().customer, readBalances().customer, readBalances().customer, 0])
    return readBalances().customer
  }
  await api('POST', '/salesorderinfo', sale({ OrderID: 0 }))
  expect(await owed(sale({ Desc: '送货' }))).toBe(100)
  expect((await api<SalesOrderInfo>('GET', '/salesorderinfo/1')).Data?.Returnable?.Fees).toBe(0)

  db.exec('update salesorder set ExpendTakenOff = 30')
  expect(await owed(sale({ Desc: '送货上门' }))).toBe(70)
  // What is taken off can shrink but not grow: an expense of 45 still takes off 30, and one of 10
  // takes off 10.
  expect(await owed(sale({ SalesOtherExpend: 45 }))).toBe(70)
  expect(await owed(sale({ SalesOtherExpend: 10 }))).toBe(90)
  // The default expense is 30 again, but the 10 from the last edit stays, so 200 - 10 = 190 is
  // owed.
  expect(await owed(sale({}, 20))).toBe(190)
})

test('sales are found by number, customer, phone, remark, product and label; employees find only their own', async () => {
  const { api, db, customer, goods, service, cash, addEmployee } = await startFilledTestStore()
  const { UserID: seller, api: own } = addEmployee(ownRecordsRole)
  db.update('customer', { Mobile: '13912345678' }, { CustomerID: customer })
  const sell = (fields: object, ...lines: object[]) => api('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash, ...fields },
    SaleOrderProducts: lines,
  })
  await sell(
    { OrderDate: '2024-05-01 09:00:00', Desc: '带包装', LabelID: ',1,3', SalesOtherIncome: 2, Pay: 12 },
    createLine(goods, 1, 10),
  )
  // The last second of the month is still inside the searched period, while the sale at midnight
  // below is outside it.
  await sell(
    { OrderDate: '2024-05-31 23:59:59', CustomerID: customer, OperatorID: seller, LabelID: ',6', Pay: 0 },
    createLine(service, 1, 10, { Desc: '五楼' }),
  )
  await sell({ OrderDate: '2024-06-01 00:00:00' }, createLine(goods, 1, 10))
  await api('POST', '/collectionorder', { CustomerID: customer, Pay: 10, SettleAccountID: cash, SalesOrderIDs: '2' })

  const find = async (asked: object, from = api) => {
    const { Data, Amount } = await from<SalesOrderPage>('POST', '/salesorder/statis/list/check', {
      Page: 1, PageSize: 20, StartDate: 20240501, EndDate: 20240531, ...asked,
    })
    expect(Amount).toBe(Data?.SalesOrders.length)
    return [Data?.TotalPriceFinal, ...Data?.SalesOrders.map(({ OrderID }) => OrderID) ?? []]
  }
  // Sale 1 counts as 12 because its extra fee of 2 is added, so both sales make 22. `LabelID`
  // '3,5' finds sales with either label, and a search without results gives a sum of 0.
  const cases: [object, number[]][] = [
    [{}, [22, 2, 1]],
    [{ OrderID: '1' }, [12, 1]],
    [{ Name: 'xsd2' }, [10, 2]],
    [{ Name: '张', selectTypeID: 1 }, [10, 2]],
    [{ Name: '包装', selectTypeID: 2 }, [12, 1]],
    [{ Name: '1391234', selectTypeID: 3 }, [10, 2]],
    [{ Name: '五楼', selectTypeID: 5 }, [10, 2]],
    [{ Name: '茶', selectTypeID: 6 }, [12, 1]],
    [{ LabelID: '3,5' }, [12, 1]],
    // The receipt changed the label "not fully paid" (6) to "settled" (2).
    [{ LabelID: '2' }, [10, 2]],
    [{ LabelID: '6' }, [0]],
  ]
  for (const [asked, found] of cases) expect([asked, await find(asked)]).toEqual([asked, found])
  expect(await find({}, own)).toEqual([10, 2])
})

test('deliveries use the deposit of their reservation, and the reservation shows what is still to be delivered', async () => {
  const { api, readBalances, customer, goods, service, cash } = await startFilledTestStore()
  const before = readBalances()
  const reservation = async () => (await api<{ ReserveOrder: object, ReserveOrderProducts: object[] }>('GET', '/sales/reserveorder/1')).Data
  const reserve = (EarnestMoney: number, fields = {}) => api('POST', '/sales/reserveorder/v2', {
    ReserveOrder: { CustomerID: customer, EarnestMoney, SettleAccountID: cash, ...fields },
    ReserveOrderProducts: [createLine(goods, 4, 10), createLine(goods, 6, 10)],
  })
  await reserve(50)
  const deliver = (Amount: number, Pay: number) => api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID: customer, TotalPriceFinal: Amount * 10, Pay, SettleAccountID: cash, ReserveOrderID: 1 },
    SaleOrderProducts: [createLine(goods, Amount, 10)],
  })
  // Of the 50 for 5 units 20 are paid, so 30 come from the deposit of 50. The units fill the first
  // line with 4 and leave 1 for the second.
  const afterTheFirst = {
    ReserveOrder: { Status: 1, RemainEarnestMoney: 20 },
    ReserveOrderProducts: [{ SendedAmount: 4 }, { SendedAmount: 1 }],
  }
  await deliver(5, 20)
  expect(await reservation()).toMatchObject(afterTheFirst)
  // A corrected delivery keeps the deposit that it has used.
  const { Data: first } = await api<SalesOrderInfo>('GET', '/salesorderinfo/1')
  expect(await api('PUT', '/salesorderinfo', { ...first, SalesOrder: { ...first?.SalesOrder, Desc: '送到门口' } })).toEqual({ ret: 204 })
  expect(await reservation()).toMatchObject(afterTheFirst)
  // The first delivery uses 30 of the deposit, so 29.99 is one cent too little.
  expect(await reserve(29.99, { OrderID: 1, IsUpdate: 1 })).toMatchObject({ ret: -1, Data: '订金不能少于发货时已抵扣的金额' })
  await deliver(7, 10)
  // 70 less the 10 paid needs 60, but the deposit has just 20 left, so 40 stay owed. 12 units were
  // delivered for 10 reserved, and the surplus goes on the last line: 8 instead of 6.
  expect(await reservation()).toMatchObject({
    ReserveOrder: { Status: 2, RemainEarnestMoney: 0 },
    ReserveOrderProducts: [{ SendedAmount: 4 }, { SendedAmount: 8 }],
  })
  expect(readBalances()).toEqual({ ...before, stock: before.stock - 12, cash: 80, customer: 40 })
  const deliveriesOf = async (Name: string) =>
    (await api('POST', '/salesorder/statis/list/check', { Page: 1, PageSize: 20, Name, selectTypeID: 4 })).Amount
  // This sale belongs to no reservation, so a search for 0 must not find it.
  await api('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash },
    SaleOrderProducts: [createLine(service, 1, 10)],
  })
  expect(await Promise.all(['XSDD1', '1', '0'].map(deliveriesOf))).toEqual([2, 2, 0])
  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 3 }, SaleOrderProducts: [] })
  // The list of unpaid sales counts the used deposit as paid.
  expect(await api<SalesOrder[]>('POST', '/salesorder/list/customerarrearage', { CustomerID: customer }))
    .toMatchObject({ Data: [{ OrderID: 2, TotalPriceFinal: 70, Pay: 30 }] })

  expect(await api('DELETE', '/sales/reserveorder/1')).toMatchObject({ ret: 205 })
  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })
  // The reservation still follows its deliveries after its own DELETE request. Without the first
  // delivery, 30 return to the deposit, and the 7 units of the second fill the lines anew with 4
  // and 3.
  expect(await reservation()).toMatchObject({
    ReserveOrder: { Status: 1, RemainEarnestMoney: 30 },
    ReserveOrderProducts: [{ SendedAmount: 4 }, { SendedAmount: 3 }],
  })
})
