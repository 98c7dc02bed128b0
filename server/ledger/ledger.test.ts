/*
 * Tests how booked documents change balances and average costs, using numbers that can be worked
 * out by hand. Some tests call `book` and `unbook` directly through the helpers of `setUp`; others
 * send requests to a filled store, so that saving, editing and deleting run as a whole. Each test
 * starts a store of its own, so document numbers begin at 1 and nothing carries over. Costs depend
 * on the dates of the documents, not on the order of the calls, which is why many tests enter
 * documents out of order.
 */
import { expect, test } from 'vitest'
import { recalculateCostsOfPendingProduct } from '#server/ledger/documentCosts.ts'
import { book, unbook } from '#server/ledger/ledger.ts'
import { customerDebtMovement, stockMovement } from '#server/ledger/movements.ts'
import { findMainWarehouseID } from '#server/ledger/documentReferences.ts'
import { findNextNumber, assignNumber } from '#server/ledger/documentNumbers.ts'
import { balanceOf, setCurrentBalance, setAverageCost } from '#server/ledger/typedBalances.ts'
import { upgradeDatabase } from '#server/serving/upgrade.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'
import { startTestStore } from '#server/testing/testStore.ts'

const setUp = (goods = {}) => {
  const { db, StoreID } = startTestStore()
  const ProductID = db.insert('product', { StoreID, ProductName: '茶杯', Created: '', ...goods })
  const context = { db, StoreID }
  const cost = () => db.get<{ UnitCost: number }>('select UnitCost from product where ProductID = ?', ProductID)?.UnitCost
  const main = db.get<{ WarehouseID: number }>('select WarehouseID from warehouse where StoreID = ? and IsMain = 1', StoreID)?.WarehouseID
    ?? 0
  // Booking a known `OrderID` again replaces that purchase. The price makes the movement count for
  // the average cost, while `sell` passes none. Purchases are dated 10:00 and sales 12:00, so a
  // purchase precedes a sale of the same day.
  const buy = (OrderID: number, day: number, amount: number, price: number) =>
    book(
      context,
      { Kind: 'JHD', OrderID, OrderDate: `2024-05-${String(day).padStart(2, '0')}T10:00:00` },
      [stockMovement(ProductID, 0, amount, price)],
    )
  const sell = (OrderID: number, day: number, amount: number) =>
    book(
      context,
      { Kind: 'XSD', OrderID, OrderDate: `2024-05-${String(day).padStart(2, '0')}T12:00:00` },
      [stockMovement(ProductID, 0, -amount)],
    )
  // `book` stores the main warehouse's own id in place of 0, so the stock has to be read under
  // `main`.
  return { context, ProductID, cost, buy, sell, inStock: () => balanceOf(context, 'stock', ProductID, main) }
}

test('a document that is booked again replaces its earlier movements', () => {
  const { context } = setUp()
  const debt = () => balanceOf(context, 'customer', 7)
  book(context, { Kind: 'XSD', OrderID: 1, OrderDate: '2024-05-01' }, [customerDebtMovement(7, 100.1)])
  book(context, { Kind: 'SKD', OrderID: 1, OrderDate: '2024-05-02' }, [customerDebtMovement(7, -30)])
  expect(debt()).toBe(70.1)
  // The sale moves from customer 7 to customer 8, so 7 keeps only the payment of -30. Both
  // documents have number 1, but they are told apart by their kind.
  book(context, { Kind: 'XSD', OrderID: 1, OrderDate: '2024-05-01' }, [customerDebtMovement(8, 20)])
  expect([debt(), balanceOf(context, 'customer', 8)]).toEqual([-30, 20])
  unbook(context, 'SKD', 1)
  expect(debt()).toBe(0)
})

test('a stock entered by hand becomes the new stock, whatever was sold before', () => {
  const { context, ProductID, inStock, sell } = setUp()
  setCurrentBalance(context, 'stock', ProductID, 0, 10)
  sell(1, 2, 3)
  // After the sale 7 pieces are left, so reaching 12 takes a difference of 5. Adding the typed
  // amount, or subtracting the sale once more, would give 19 or 9.
  setCurrentBalance(context, 'stock', ProductID, 0, 12)
  expect(inStock()).toBe(12)
})

test('the cost of a product without stock tracking is its last purchase price, averaged with free pieces', () => {
  const { context, ProductID, cost, buy, inStock } = setUp({ IsZeroStock: 1 })
  buy(1, 1, 10, 9)
  // The two lines count as one purchase: (10 * 6 + 2 * 0) / 12 = 5. The earlier price of 9 drops
  // out, because without stock there is nothing to average it with.
  book(context, { Kind: 'JHD', OrderID: 2, OrderDate: '2024-05-02T10:00:00' }, [stockMovement(ProductID, 0, 10, 6), stockMovement(ProductID, 0, 2, 0)])
  expect([cost(), inStock()]).toEqual([5, 0])
})

test('the cost of a product stays the moving average when old purchases are deleted, changed or added', () => {
  const { context, ProductID, cost, buy, sell } = setUp()
  buy(1, 1, 10, 1)
  sell(1, 2, 5)
  // The sale leaves 5 pieces at 1, so the cost becomes (5 * 1 + 5 * 3) / 10 = 2.
  buy(2, 3, 5, 3)
  expect(cost()).toBe(2)

  // Delete the first purchase although its products were sold: only the second one counts now.
  unbook(context, 'JHD', 1)
  expect(cost()).toBe(3)
  buy(1, 1, 10, 1)
  expect(cost()).toBe(2)

  // This sale is entered late, but dated before the second purchase, which now meets less stock.
  sell(2, 2, 5)
  expect(cost()).toBe(3)
  unbook(context, 'XSD', 2)
  // Without the late sale 5 pieces at 1 are left again, and the changed purchase gives (5 * 1 + 15
  // * 5) / 20 = 4.
  buy(2, 3, 15, 5)
  expect(cost()).toBe(4)

  setAverageCost(context, ProductID, 8)
  expect(cost()).toBe(8)
})

test('a cost entered while the clock was a year ahead is replaced by the next one entered', () => {
  const { context, ProductID, cost, buy } = setUp()
  buy(1, 1, 10, 2)
  // Months count from 0, so this is 2 May 2025. If this entry survived, it would be dated after
  // the purchase of 3 May 2024 below and hold the cost at 9.
  setAverageCost({ ...context, now: new Date(2025, 4, 2) }, ProductID, 9)
  setAverageCost({ ...context, now: new Date(2024, 4, 2) }, ProductID, 3)
  expect(cost()).toBe(3)
  // The 10 pieces in stock now count at the entered cost of 3: (10 * 3 + 10 * 5) / 20 = 4.
  buy(2, 3, 10, 5)
  expect(cost()).toBe(4)
})

test('a purchase dated before many sales corrects the cost of all of them, in several steps', async () => {
  const { api, db, goods } = await startFilledTestStore()
  const sales = 12
  for (let sale = 0; sale < sales; sale++) {
    // Each sale has 500 lines of 0.01 pieces, 5 pieces in all. At a cost of 4 that makes 20, and
    // the profit is 50 - 20 = 30. The 6000 lines are there to exceed what one step corrects.
    await api('POST', '/salesorderinfo', {
      SalesOrder: { OrderDate: '2026-05-01', TotalPriceFinal: 50, Pay: 50, SettleAccountID: 1 },
      SaleOrderProducts: Array(500).fill(createLine(goods, 0.01, 10)),
    })
  }
  // `Lines` adds up the costs of the lines, to show that they agree with the cost of their
  // document. Rounding removes the floating-point error of 500 additions.
  const costs = () => db.all(`
    select Cost, Profit, (select round(total(Cost), 2) from saleorderproduct as line where line.OrderID = sold.OrderID) as Lines
    from salesorder as sold`)
  expect(costs()).toEqual(Array(sales).fill({ Cost: 20, Profit: 30, Lines: 20 }))
  // The store had 100 pieces at 4, so 100 more at 8 raise the cost to (400 + 800) / 200 = 6, and
  // each sale should end at 5 * 6 = 30.
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { OrderDate: '2026-01-01', TotalPriceFinal: 800, Pay: 800, SettleAccountID: 1 },
    PurchaseOrderProducts: [createLine(goods, 100, 8)],
  })
  // Saving the purchase leaves at least one sale at its old cost; the rest waits in `costdue`
  // until the calls below finish it.
  expect(costs()).toContainEqual({ Cost: 20, Profit: 30, Lines: 20 })
  for (let time = 0; time < 2; time++) recalculateCostsOfPendingProduct(db)
  expect(costs()).toEqual(Array(sales).fill({ Cost: 30, Profit: 20, Lines: 30 }))
  expect(db.all('select * from costdue')).toEqual([])
})

test('the costs of a store are corrected even if another store always has more to correct', async () => {
  const { db } = await startFilledTestStore()
  const addPendingCosts = (StoreID: number) => db.run("insert or ignore into costdue values (?, 1, '')", StoreID)
  addPendingCosts(2)
  // Store 1 gets new work before every step, so a choice that always favoured it would never reach
  // store 2, whose entry is added only once.
  for (let time = 0; time < 100; time++) {
    addPendingCosts(1)
    recalculateCostsOfPendingProduct(db)
  }
  expect(db.get('select 1 from costdue where StoreID = 2')).toBeUndefined()
})

test('if a product was sold below stock 0, its cost becomes the price of its next purchase', () => {
  const { cost, buy, sell } = setUp()
  buy(1, 1, 10, 2)
  sell(1, 2, 15)
  // The stock is -5 here. Averaging with it would give (-5 * 2 + 10 * 4) / 5 = 6, a price that
  // nobody paid.
  buy(2, 3, 10, 4)
  expect(cost()).toBe(4)
})

test('a product without stock tracking has stock 0, but a cost', () => {
  const { cost, buy, sell, inStock } = setUp({ IsZeroStock: 1 })
  // The purchase is stored with 0 units but keeps its price, which is what the cost is taken from.
  // The sale has neither units nor a price, so no movement of it remains.
  buy(1, 1, 10, 4)
  sell(1, 2, 3)
  expect([inStock(), cost()]).toEqual([0, 4])
})

test('a free purchase has cost 0, and editing its remark doesn\'t change the profit, even after stock tracking was switched off', async () => {
  const { api, db, supplier, cash } = await startFilledTestStore()
  const ProductID = Number((await api('POST', '/product', { ProductName: '赠品', PurchaseCost: 5, RetailPrice: 10, Status: 1 })).Data)
  // `OrderID` 0 creates a document. A new free purchase is dated the 1st and a new paid one the
  // 2nd, and the edits of document 2 keep the 2nd.
  const buy = (method: 'POST' | 'PUT', OrderID: number, Price: number, Desc = '') => api(method, '/purchaseorder', {
    PurchaseOrder: {
      OrderID, SupplierID: supplier, OrderDate: `2024-05-0${OrderID || 1 + Math.sign(Price)}`,
      TotalPriceFinal: 10 * Price, Desc,
    },
    PurchaseOrderProducts: [createLine(ProductID, 10, Price)],
  })
  await buy('POST', 0, 0)
  await api('POST', '/salesorderinfo', {
    SalesOrder: { TotalPriceFinal: 10, Pay: 10, SettleAccountID: cash },
    SaleOrderProducts: [createLine(ProductID, 1, 10)],
  })
  const profit = () => db.get<{ Profit: number }>('select Profit from salesorder')?.Profit
  expect(profit()).toBe(10)

  // 10 free pieces and 10 at 6 cost 3 each on average, so the profit of the sale falls from 10 to
  // 7.
  await buy('POST', 0, 6)
  expect(profit()).toBe(7)
  await api('PUT', '/product', { ProductID, ProductName: '赠品', IsZeroStock: 1, Before: { IsZeroStock: 0 } })
  // Two edits in a row show that the first one also kept the purchase's 10 units, which the second
  // one needs to find.
  for (const remark of ['早上到', '下午到']) expect((await buy('PUT', 2, 6, remark)).ret).toBe(204)
  expect(profit()).toBe(7)
  // A corrected purchase price still counts for a product without stock tracking.
  await buy('PUT', 2, 2)
  expect(profit()).toBe(9)
})

test.each([
  ['sale', '/salesorderinfo', '/salesorder', -1],
  ['sales return', '/salesreturnorderinfo', '/salesreturnorderdelete', 1],
  ['purchase', '/purchaseorder', '/purchaseorder', 1],
  ['purchase return', '/purchasereturnorder', '/purchasereturnorder', -1],
])('a %s from before the product had stock tracking moves stock only by later changes of its quantity', async (
  _kind, path, removal, sign,
) => {
  const { api, service, storeContext, db, StoreID } = await startFilledTestStore()
  const setTwoStepStock = (ConfigItemValue: 0 | 1) => api('POST', '/store/configitem', { ConfigItem: 'StockInOut', ConfigItemValue })
  // The same order is sent under the sales and the purchase names, so one body fits all four
  // kinds. The product stands in two lines, one of them free, so quantities have to be compared
  // per product: an `Amount` of 3 means 4 pieces.
  const document = (Amount: number, Desc: string, more: object = {}) => {
    const [order, lines] = [
      { OrderID: 1, TotalPriceFinal: 10 * Amount, Pay: 10 * Amount, SettleAccountID: 1, Desc, ...more },
      [createLine(service, Amount, 10), createLine(service, 1, 0)],
    ]
    return { SalesOrder: order, SaleOrderProducts: lines, PurchaseOrder: order, PurchaseOrderProducts: lines }
  }
  const startStockTracking = async (NewStockAmount: number) => {
    await api('PUT', '/product', { ProductID: service, ProductName: '贴膜', IsZeroStock: 0, Before: { IsZeroStock: 1 } })
    await api('POST', '/productcheckstockpost', {
      ProductCheckStock: {},
      ProductCheckStockDetails: [{ ProductID: service, NewStockAmount }],
    })
  }
  const stocks: number[] = []
  const changeAndReadStock = async (method: 'PUT' | 'DELETE', body: object) => {
    expect(await api(method, method === 'PUT' ? path : removal, body)).toMatchObject({ ret: method === 'PUT' ? 204 : 200 })
    stocks.push(balanceOf(storeContext, 'stock', service, findMainWarehouseID(db, StoreID)))
  }
  await api('POST', path, document(3, '', { OrderID: 0 }))
  await startStockTracking(10)
  // For the sale, raising 3 to 5 takes 2 pieces, and lowering it to 4 returns one. Lowering it to
  // 2 returns only the one still taken: the sum -1 - 3 + 5 = 1 is capped at 0, so stock ends at
  // 10, not 11.
  for (const [Amount, remark] of [[3, '已送货'], [5, '加两个'], [5, '已付'], [4, '少一个'], [2, '少三个']] as const) {
    await changeAndReadStock('PUT', document(Amount, remark))
  }
  // With two-step stock, an edit of the remark gives the warehouse nothing to confirm.
  await setTwoStepStock(1)
  await changeAndReadStock('PUT', document(2, '月底付'))
  expect((await setTwoStepStock(0)).ret).toBe(200)
  await changeAndReadStock('PUT', document(4, '又两个'))
  // Deleting reverses only the 2 pieces that the last edit moved, not the 5 pieces in the lines.
  await changeAndReadStock('DELETE', document(4, ''))
  expect(stocks).toEqual([10, 10 + 2 * sign, 10 + 2 * sign, 10 + sign, 10, 10, 10 + 2 * sign, 10])
})

test('a purchase on its way adds its whole quantity on arrival, even if stock tracking was switched on in between', async () => {
  const { api, service, storeContext, db, StoreID } = await startFilledTestStore()
  const purchase = (IsArrival: number, OrderID = 0) => ({
    PurchaseOrder: { OrderID, TotalPriceFinal: 30, IsArrival },
    PurchaseOrderProducts: [createLine(service, 3, 10)],
  })
  await api('POST', '/purchaseorder', purchase(0))
  await api('PUT', '/product', { ProductID: service, ProductName: '贴膜', IsZeroStock: 0, Before: { IsZeroStock: 1 } })
  // The quantity is still 3. If the saved lines counted as received, the change would be 3 - 3 = 0
  // and the goods would never reach the stock.
  expect(await api('PUT', '/purchaseorder', purchase(1, 1))).toMatchObject({ ret: 204 })
  expect(balanceOf(storeContext, 'stock', service, findMainWarehouseID(db, StoreID))).toBe(3)
})

test('a form that is sent twice gets the same document number', () => {
  const { context } = setUp()
  const save = (RequestID?: string) => {
    const OrderID = assignNumber(context, 'SKD', RequestID, true)
    book(context, { Kind: 'SKD', OrderID, OrderDate: '2024-05-01', RequestID }, [])
    return OrderID
  }
  expect([save('a'), save('a'), save(), save(), save('b'), findNextNumber(context, 'SKD')]).toEqual([1, 1, 2, 3, 4, 5])
  // Deleting the latest document doesn't free its number, so the next one is still 5.
  unbook(context, 'SKD', 4)
  expect(findNextNumber(context, 'SKD')).toBe(5)
})

test('an upgrade from the first release gives old sales the cost of their day', async () => {
  const { api, db, goods } = await startFilledTestStore()
  const sell = (OrderDate: string) => api('POST', '/salesorderinfo', {
    SalesOrder: { OrderDate, TotalPriceFinal: 10, Pay: 10, SettleAccountID: 1 },
    SaleOrderProducts: [createLine(goods, 1, 10)],
  })
  await sell('2024-05-01')
  await api('POST', '/purchaseorder', {
    PurchaseOrder: { OrderDate: '2024-05-02', TotalPriceFinal: 594 },
    PurchaseOrderProducts: [createLine(goods, 99, 6)],
  })
  await sell('2024-05-03')

  // Restore how the first release stored this: opening stock dated on the day when it was entered, and sales with the cost
  // of the moment when they were entered.
  db.exec(`
    update movement set OrderDate = (select Created from product where ProductID = ItemID) where Kind = 'QC' and Account = 'stock';
    delete from goodscost; update saleorderproduct set CostDate = '', Cost = 9, Profit = 1; update salesorder set Cost = 9, Profit = 1;
    pragma user_version = 1`)
  // The stored cost of 9 matches neither expected result, so both must come from the upgrade. The
  // first sale costs 4; it leaves 99 pieces, which 99 more at 6 bring to 5 for the second.
  upgradeDatabase(db)
  expect(db.all('select Cost, Profit from salesorder')).toMatchObject([{ Cost: 4, Profit: 6 }, { Cost: 5, Profit: 5 }])
  expect(db.get('select UnitCost from product where ProductID = ?', goods)).toMatchObject({ UnitCost: 5 })
})
