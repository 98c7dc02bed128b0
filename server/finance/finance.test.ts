import { expect, test } from 'vitest'
import type { CustomerStatement } from '#model/customer.ts'
import type { FundOrderPage, SettleAccountOrder } from '#model/finance.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

test('a receipt settles whole sales of its customer, which are unpaid again after it is deleted', async () => {
  const { api, readBalances, customer, goods, cash } = await startFilledTestStore()
  const other = (await api('POST', '/customer', { Name: '李四' })).Data
  const sell = (CustomerID: unknown, TotalPriceFinal: number, Pay: number) => api('POST', '/salesorderinfo', {
    SalesOrder: { CustomerID, TotalPriceFinal, Pay, SettleAccountID: cash }, SaleOrderProducts: [createLine(goods, 1, TotalPriceFinal)],
  })
  await sell(customer, 100.1, 0)
  await sell(customer, 60, 9.8)
  await sell(customer, 5, 5)
  await sell(other, 30, 0)
  const unpaid = async () => (await api<{ OrderID: number }[]>('POST', '/salesorder/list/customerarrearage', { CustomerID: customer })).Data
    ?.map(({ OrderID }) => OrderID)
  const receive = (Pay: number, SalesOrderIDs: string) => ({ CustomerID: customer, Pay, SettleAccountID: cash, SalesOrderIDs })
  const wrong: [object, string][] = [
    [receive(150, '1,2'), '还款金额和欠款金额不一致，部分还款请不要关联单据'],
    [receive(130.1, '1,4'), '关联的单据已结清，或不属于该客户或供应商，请重新选择'],
    [receive(105.1, '1,3'), '关联的单据已结清，或不属于该客户或供应商，请重新选择'],
    [{ ...receive(10, ''), CustomerID: 1 }, '客户不能为空'],
    [receive(0, ''), '输入金额不能为零'],
  ]
  for (const [body, reason] of wrong) expect(await api('POST', '/collectionorder', body)).toMatchObject({ ret: -1, Data: reason })
  expect(await unpaid()).toEqual([2, 1])

  expect(await api('POST', '/collectionorder', receive(150.3, '1,2'))).toMatchObject({ ret: 201, Data: 1 })
  expect([await unpaid(), readBalances().customer]).toEqual([[], 0])
  expect(await api('POST', '/collectionorder', receive(100.1, '1'))).toMatchObject({ ret: -1 })
  expect(await api('PUT', '/salesorderinfo', {
    SalesOrder: { OrderID: 1, CustomerID: customer, TotalPriceFinal: 90 }, SaleOrderProducts: [createLine(goods, 1, 90)],
  })).toMatchObject({ ret: -1, Data: '不能修改已被关联的销售单' })
  expect(await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })).toMatchObject({ ret: -1, Data: '不能删除已被关联的销售单' })
  expect(await api('GET', '/salesorderbyrepaymentorder/1')).toMatchObject({ Data: [{ OrderID: 1, Pay: 0 }, { OrderID: 2, Pay: 9.8 }] })
  expect(await api('GET', '/otherincome/repaymentorderbysalesorder/2')).toMatchObject({ Data: [{ OrderID: 1, Pay: 150.3 }] })

  // When the receipt names other sales, the one that it no longer names is unpaid again. When it is deleted, all are.
  expect(await api('PUT', '/collectionorder', { ...receive(50.2, '2'), OrderID: 1 })).toEqual({ ret: 204 })
  expect([await unpaid(), readBalances().customer]).toEqual([[1], 100.1])
  await api('DELETE', '/collectionorder/1')
  expect([await unpaid(), readBalances().customer]).toEqual([[2, 1], 150.3])
})

test.each([
  {
    document: 'receipt', party: 'CustomerID', trade: ['/salesorderinfo', '/salesreturnorderinfo', 'SalesOrder', 'SaleOrderProducts'],
    unpaid: '/salesorder/list/customerarrearage', path: '/collectionorder', links: 'SalesOrderIDs',
  },
  {
    document: 'payment', party: 'SupplierID', trade: ['/purchaseorder', '/purchasereturnorder', 'PurchaseOrder', 'PurchaseOrderProducts'],
    unpaid: '/purchaseorder/supplierdebt/orderlist', path: '/paymentorder', links: 'PurchaseOrderIDs',
  },
] as const)('a $document settles its documents for less if the party has credit from a return that names no document', async ({
  party, trade: [order, back, header, lines], unpaid, path, links,
}) => {
  const { api, readBalances, customer, supplier, goods, cash } = await startFilledTestStore()
  const [ID, debt] = party === 'CustomerID' ? [customer, 'customer'] as const : [supplier, 'supplier'] as const
  const trade = (address: string, TotalPriceFinal: number) => api('POST', address, {
    [header]: { [party]: ID, TotalPriceFinal }, [lines]: [createLine(goods, 1, TotalPriceFinal)],
  })
  await trade(order, 816.77)
  await trade(back, 27.98)
  expect(await api('POST', unpaid, { ID, CustomerID: ID })).toMatchObject({ Sum: 788.79, Data: [{ OrderID: 1 }] })

  const pay = (Pay: number, more = {}) => ({ [party]: ID, Pay, SettleAccountID: cash, [links]: '1', ...more })
  expect(await api('POST', path, pay(800))).toMatchObject({ ret: -1, Data: '还款金额和欠款金额不一致，部分还款请不要关联单据' })
  expect((await api('POST', path, pay(788.79))).ret).toBe(201)
  expect([readBalances()[debt], (await api('POST', unpaid, { ID, CustomerID: ID })).Data]).toEqual([0, []])
  // An edited receipt or payment may keep its amount, or pay its document in full.
  for (const [Pay, left] of [[788.79, 0], [816.77, -27.98]] as const) {
    expect(await api('PUT', path, pay(Pay, { OrderID: 1 }))).toEqual({ ret: 204 })
    expect(readBalances()[debt]).toBe(left)
  }
  await api('DELETE', `${path}/1`)

  // The reply was lost, and the form is sent again. A new sale or purchase has used up the credit by now. The lower amount is
  // still accepted, since the first try settled the document with it.
  const RequestID = 'once'
  await api('POST', path, pay(788.79, { RequestID }))
  await trade(order, 100)
  expect(await api('POST', path, pay(788.79, { RequestID, Desc: '微信' }))).toMatchObject({ ret: 201, Data: 2 })
  const uneven = { ret: -1, Data: '还款金额和欠款金额不一致，部分还款请不要关联单据' }
  expect(await api('POST', path, pay(700, { RequestID }))).toMatchObject(uneven)
  // The amount that settled one document doesn't settle two.
  const both = (Pay: number) => api('PUT', path, pay(Pay, { OrderID: 2, [links]: '1,2' }))
  expect(await both(788.79)).toMatchObject(uneven)
  expect(readBalances()[debt]).toBe(100)
  expect(await both(888.79)).toEqual({ ret: 204 })
  expect(readBalances()[debt]).toBe(0)
})

test('a purchase can\'t be edited or deleted while a payment settles it', async () => {
  const { api, supplier, goods, bank } = await startFilledTestStore()
  const purchase = {
    PurchaseOrder: { OrderID: 1, SupplierID: supplier, TotalPriceFinal: 10 }, PurchaseOrderProducts: [createLine(goods, 1, 10)],
  }
  await api('POST', '/purchaseorder', purchase)
  expect(await api('POST', '/paymentorder', { SupplierID: supplier, Pay: 10, SettleAccountID: bank, PurchaseOrderIDs: '1' }))
    .toMatchObject({ ret: 201 })
  expect(await api('GET', '/paymentorder/purchaseorderid/1')).toMatchObject({ ret: 200, Data: { OrderID: 1, HasCredit: 0 } })
  expect(await api('PUT', '/purchaseorder', purchase)).toMatchObject({ ret: -1, Data: '不能修改已被关联的采购单' })
  expect(await api('DELETE', '/purchaseorder', purchase)).toMatchObject({ ret: -1, Data: '不能删除已被关联的采购单' })
  await api('DELETE', '/paymentorder/1')
  expect(await api('PUT', '/purchaseorder', purchase)).toEqual({ ret: 204 })
})

test('freight is booked when its purchase is saved, and reversed when the purchase is deleted', async () => {
  const { api, readBalances, supplier, goods, cash, bank } = await startFilledTestStore()
  const fee = (Pay: number, PurchaseExpressFeeID = 0) => api<number>('POST', '/purchaseexpressfeepost', {
    PurchaseExpressFeeID, Pay, SettleAccountID: bank, SupplierID: supplier,
  })
  const purchase = (PurchaseExpressFeeID: unknown, OrderID = 0) => ({
    PurchaseOrder: { OrderID, SupplierID: supplier, TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash, PurchaseExpressFeeID },
    PurchaseOrderProducts: [createLine(goods, 1, 10)],
  })
  const { Data: first = 0 } = await fee(8)
  expect(readBalances().bank).toBe(0)
  await api('POST', '/purchaseorder', purchase(first))
  expect(readBalances().bank).toBe(-8)
  await fee(9.5, first)
  expect(readBalances().bank).toBe(-9.5)
  // A second purchase can't take the fee of the first one. A new fee for the first purchase replaces its old one.
  await api('POST', '/purchaseorder', purchase(first))
  expect(await api('GET', '/purchaseexpressfeeget/1/2')).toMatchObject({ Data: [] })
  await api('PUT', '/purchaseorder', purchase((await fee(3)).Data, 1))
  expect(readBalances().bank).toBe(-3)
  for (const OrderID of [1, 2]) await api('DELETE', '/purchaseorder', { PurchaseOrder: { OrderID } })
  expect(readBalances().bank).toBe(0)
  // The supplier and the account of a freight fee can be deleted as long as no saved purchase has this fee.
  await fee(5)
  expect([(await api('DELETE', `/supplier/${supplier}`)).ret, (await api('DELETE', `/settleaccount/${bank}`)).ret]).toEqual([200, 200])
})

test('the express fee of a sale is reversed when the sale is deleted', async () => {
  const { api, readBalances, goods, cash } = await startFilledTestStore()
  const before = readBalances()
  await api('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash }, SaleOrderProducts: [createLine(goods, 1, 10)],
  })
  await api('POST', '/expressorder', { OrderID: 1, ExpressID: 'SF1', CustomerName: '陈女士', Pay: 8, SettleAccountID: cash })
  // A colleague who began a new express note at the same time doesn't send an express fee: the stored fee stays.
  await api('POST', '/expressorder', { OrderID: 1, ExpressID: 'SF2', Before: { ExpressID: '' } })
  expect(await api('GET', '/expressorder/1')).toMatchObject({ Data: { ExpressID: 'SF2', Pay: 8 } })
  // The express fee is listed under the customer of the sale, even if the express note names another person.
  const { Data } = await api<FundOrderPage>('POST', '/incomeandexpenses/orders/statis/search/2', {
    Page: 1, PageSize: 9, StartDate: '20000101', EndDate: '20991231',
  })
  expect(Data?.Datas).toMatchObject([{ OrderType: 'KDD', CounterpartyName: '零售客户' }])
  await api('DELETE', '/salesorder', { SalesOrder: { OrderID: 1 } })
  expect(readBalances()).toEqual(before)
})

test('a transfer can\'t take more than the account has, even if the other account is overdrawn', async () => {
  const { app, api, owner, db, StoreID, readBalances, cash, bank } = await startFilledTestStore()
  const token = openSession(db, owner, StoreID)
  const transfer = async (Amount: number) => (await app.inject({
    method: 'POST', url: `${apiRoot}/accounttransfer/${token}`,
    payload: { FromAccountID: cash, TargetAccountID: bank, Amount },
    headers: { 'request-id': 'transfer' },
  })).json().ret
  await api('POST', '/otherincome', { Pay: 1000, SettleAccountID: cash })
  await api('POST', '/otherexpenditure', { Pay: 500, SettleAccountID: bank })
  // Three tries of one form: the second one corrects the amount, the third one asks for more than the account has.
  expect([await transfer(100), await transfer(50), await transfer(1001)]).toEqual([201, 201, -1])
  expect(readBalances()).toMatchObject({ cash: 950, bank: -450 })
})

test.each([
  ['refused if the person hasn\'t agreed to it', { MayOverdraw: false }, -409],
  ['saved if the person has agreed to it', { MayOverdraw: true }, 204],
  ['saved if an older phone doesn\'t say whether the person has agreed', {}, 204],
])('a refund above the card balance is %s', async (_name, more, ret) => {
  const { api, customer, cash } = await startFilledTestStore()
  expect(await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: -5000, ...more })).toMatchObject({ ret })
})

test('the flow of an account, the lists of funds and a customer\'s statement agree with the balances', async () => {
  const { api, readBalances, customer, goods, cash, bank } = await startFilledTestStore()
  const sale = { CustomerID: customer, TotalPriceFinal: 100, SettleAccountID: cash, OrderDate: '2024-05-01 10:00:00' }
  await api('POST', '/salesorderinfo', {
    SalesOrder: { ...sale, Pay: 40, ExpressID: 'SF1' }, SaleOrderProducts: [createLine(goods, 10, 10)],
  })
  await api('POST', '/salesreturnorderinfo', {
    SalesOrder: { ...sale, TotalPriceFinal: 20, Pay: 5, OrderDate: '2024-05-02 10:00:00' }, SaleOrderProducts: [createLine(goods, 2, 10)],
  })
  await api('POST', '/collectionorder', { CustomerID: customer, Pay: 15, SettleAccountID: cash, OrderDate: '2024-06-01 09:00:00' })
  expect(await api('POST', '/expressorder', { OrderID: 1, ExpressID: ' SF2 ', Pay: '6', SettleAccountID: cash }))
    .toMatchObject({ ret: 201 })
  expect(await api('GET', '/expressordergetbyexpressid/SF2')).toMatchObject({ Data: { OrderID: 1 } })
  expect(await api('PUT', '/customer/member/recharge', { CustomerID: customer, PayType: cash, Pay: -10, GrantMoney: 0, GrantPoints: -5 }))
    .toEqual({ ret: 204 })
  expect(await api('POST', '/accounttransfer', { FromAccountID: cash, TargetAccountID: bank, Amount: 35 }))
    .toMatchObject({ ret: -1, Data: '转出账户余额不足' })
  expect(await api('POST', '/accounttransfer', { FromAccountID: cash, TargetAccountID: bank, Amount: 30 }))
    .toMatchObject({ ret: 201 })
  expect(readBalances()).toMatchObject({ cash: 4, bank: 30, card: 190, points: 995, customer: 30 })

  const flow = await api<SettleAccountOrder[]>('POST', '/settleaccountorders', {
    ID: cash, Start: '20240101', End: '20991231', Page: 1, PageSize: 20,
  })
  expect(flow).toMatchObject({ Amount: 5, Sum: 34 })
  expect(flow.Data?.map(({ OrderType, OrderID, TotalPrice }) => [OrderType, OrderID, TotalPrice]).sort())
    .toEqual([['CZD', 1, -10], ['SKD', 1, 15], ['XSD', 1, 40], ['XSYF', 1, -6], ['XTD', 1, -5]])

  const funds = async (type: 1 | 2, asked = {}) => {
    const { Data } = await api<FundOrderPage>('POST', `/incomeandexpenses/orders/statis/search/${type}`, {
      Page: 1, PageSize: 20, StartDate: '20240101', EndDate: '20991231', ...asked,
    })
    return [
      Data?.StatisMoney,
      ...Data?.Datas.map(({ OrderType, IsReturn, Pay }) => `${OrderType}${IsReturn ? '退' : ''} ${Pay}`).sort() ?? [],
    ]
  }
  expect(flow.Data?.find(({ OrderType }) => OrderType === 'CZD')?.Name).toBe('会员退款')
  expect(await funds(1)).toEqual([45, 'CZD -10', 'SKD 15', 'XSD 40'])
  expect(await funds(2)).toEqual([11, 'KDD 6', 'XSD退 5'])
  expect(await funds(2, { SearchType: '快递' })).toEqual([6, 'KDD 6'])

  const statement = async (Start: string, End: string) => {
    const { items, ...totals } = (await api<CustomerStatement>('POST', '/customer/checkorder/statisandlist', {
      CustomerID: customer, Start, End, Page: 1, PageSize: 20,
    })).Data ?? { items: [] }
    return [totals, items?.map(({ TypeID, Price, Collected }) => [TypeID, Price, Collected])]
  }
  expect(await statement('20240501', '20240531'))
    .toEqual([{ StartAmount: 0, ReFundAmount: 80, IncomeAmount: 35, EndAmount: 45 }, [[2, 20, -5], [1, 100, 40]]])
  expect(await statement('20240601', '20240630'))
    .toEqual([{ StartAmount: 45, ReFundAmount: 0, IncomeAmount: 15, EndAmount: 30 }, [[3, 15, 15]]])
})
