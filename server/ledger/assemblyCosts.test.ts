/*
 * Checks that costs stay right when purchases and assemblies are entered out of date order,
 * corrected, sent again or deleted. Each test opens a store of its own, sends documents through
 * the API and compares the costs stored afterwards. The first three expect amounts worked out by
 * hand. The last one replays the stock movements from the beginning with a plain moving average
 * and expects the same result.
 */
import { expect, test } from 'vitest'
import { cents } from '#model/rounding.ts'
import { seededRandom } from '#model/seededRandom.fake.ts'
import type { AssembleItem } from '#model/stock.ts'
import { shareOut, sumOf } from '#server/data/amounts.ts'
import { createLine, startFilledTestStore } from '#server/testing/testBooks.ts'

type Part = [ProductID: number, Amount: number, Price?: number]

/**
 * Call it once per test: the tests correct purchases by OrderID 1 and 2, which holds only while no
 * other purchases are in the store.
 */
const openWorkshop = async () => {
  const { api, db, StoreID, cash, supplier } = await startFilledTestStore()
  const saved = async (path: string, body: object) => Number((await api('POST', path, body)).Data)
  // Without an OrderID this adds a purchase; with one it replaces that purchase, which is how the
  // tests correct a price.
  const buy = (OrderDate: string, lines: Part[], OrderID = 0) => api<number>(OrderID ? 'PUT' : 'POST', '/purchaseorder', {
    PurchaseOrder: { OrderID, OrderDate, SupplierID: supplier, TotalPriceFinal: sumOf(lines, ([, amount, price = 0]) => amount * price) },
    PurchaseOrderProducts: lines.map(([ID, amount, price = 0]) => createLine(ID, amount, price)),
  })
  const sell = (OrderDate: string, ProductID: number, Amount: number, Price: number) => api<number>('POST', '/salesorderinfo', {
    SalesOrder: { OrderDate, TotalPriceFinal: Amount * Price, Pay: Amount * Price, SettleAccountID: cash },
    SaleOrderProducts: [createLine(ProductID, Amount, Price)],
  })
  // The position in `[used, made]` becomes the line's Type: 0 for what goes in, 1 for what comes
  // out. Price on a made line is no cost but a weight for sharing out the cost of the parts plus
  // Expend. A repeated RequestID marks the same assembly sent again.
  const assemble = (OrderDate: string, used: Part[], made: Part[], Expend = 0, RequestID = '') => api<number>('POST', '/productassemble', {
    data: { OrderDate, SettleAccountID: cash, Expend },
    RequestID,
    items: [used, made].flatMap((parts, Type) => parts.map(([ProductID, Amount, Price = 1]) => ({ ProductID, Amount, Price, Type }))),
  })
  const costs = (...IDs: number[]) =>
    IDs.map(ID => db.get<{ UnitCost: number }>('select UnitCost from product where ProductID = ?', ID)?.UnitCost)
  const profits = () => db.all<{ Profit: number }>('select Profit from salesorder order by OrderID').map(({ Profit }) => Profit)
  return {
    api, db, StoreID, cash,
    add: (ProductName: string, more = {}) => saved('/product', { ProductName, Status: 1, ...more }),
    buy, sell, assemble, costs, profits,
  }
}

test('correcting the price of a part corrects the cost of the assembled product, its sale, its loss and the set made with it', async () => {
  const { api, add, buy, sell, assemble, costs, profits } = await openWorkshop()
  const [phone, battery, renewed, set] = [
    await add('旧手机'), await add('电池', { Amount: 9, UnitCost: 60 }), await add('翻新手机'), await add('套装'),
  ]
  await buy('2024-05-01', [[phone, 3, 8000]])
  // Both assemblies have the date and time of the purchase. They count as later than purchases of the same moment.
  await assemble('2024-05-01', [[phone, 3], [battery, 3]], [[renewed, 3]], 30)
  await assemble('2024-05-01', [[renewed, 1]], [[set, 2]])
  await sell('2024-05-02', renewed, 1, 1700)
  await sell('2024-05-02', set, 1, 600)
  await api('POST', '/scraporder', { ProductID: renewed, ScrapCount: 1, ScrapTypeID: 1 })
  // Three phones at 8000, three batteries at 60 and 30 of expenses make 24210, so 8070 for each
  // renewed phone. One of them becomes two sets at 4035. The sales then lose 1700 - 8070 = -6370
  // and 600 - 4035 = -3435.
  expect([costs(renewed, set), profits()]).toEqual([[8070, 4035], [-6370, -3435]])

  await buy('2024-05-01', [[phone, 3, 800]], 1)
  // Now (2400 + 180 + 30) / 3 = 870, and half of that for a set. The sales themselves were not
  // sent again.
  expect([costs(renewed, set), profits()]).toEqual([[870, 435], [830, 165]])
  expect(await api('POST', '/scraporder/list', {})).toMatchObject({ Data: { ScrapStatScrapTypeList: [{ LossMoney: 870 }] } })
})

test('correcting a purchase price also corrects the cost of a product that was assembled and taken apart on the same day', async () => {
  const { add, buy, assemble, costs } = await openWorkshop()
  const [tea, box, gift] = [await add('茶叶'), await add('盒子'), await add('礼盒')]
  await buy('2024-05-02', [[tea, 10, 20]])
  await buy('2024-05-03', [[box, 10, 3]])
  // On this day nobody had bought a box yet, so the boxes count with the price of their first purchase.
  await assemble('2024-05-02', [[tea, 4], [box, 4]], [[gift, 4]])
  // The sets cost (4 × 20 + 4 × 3) / 4 = 23 each. Their 92 is shared by the weights 4 × 20 and 4 ×
  // 5, so tea takes 80 percent, 73.60.
  await assemble('2024-05-02', [[gift, 4]], [[tea, 4, 20], [box, 4, 5]])
  // Taking the sets apart brings back 4 pieces of tea for 18.40 and 4 boxes for 4.60. With the 6 pieces at 20.00 that were
  // left, one piece of tea costs 19.36.
  expect(costs(tea, gift)).toEqual([19.36, 23])
  await buy('2024-05-02', [[tea, 10, 10]], 1)
  expect(costs(tea, gift)).toEqual([10.16, 13])
  await buy('2024-05-03', [[box, 10, 5]], 2)
  // The box purchase is dated a day later, yet its price still reaches the assembly: (40 + 20) / 4
  // = 15. Tea gets back 48 for 4 pieces, and (60 + 48) / 10 = 10.80.
  expect(costs(tea, gift)).toEqual([10.8, 15])
})

test('an assembly that is sent again with changes doesn\'t leave costs from its first try', async () => {
  const { add, buy, assemble, costs } = await openWorkshop()
  const [part, made] = [await add('零件', { Amount: 100, UnitCost: 10 }), await add('成品')]
  await buy('2024-05-05', [[part, 100, 30]])
  await assemble('2024-05-01', [[part, 90]], [[made, 90]], 0, 'a')
  await assemble('2024-05-06', [[part, 10]], [[made, 10]], 0, 'a')
  // Only the second try counts: 100 parts at 10 and 100 at 30 average 20. Had the first one
  // stayed, 10 parts at 10 and 100 at 30 would average about 28.18.
  expect(costs(part, made)).toEqual([20, 20])
})

interface Moved {
  Kind: string
  OrderID: number
  OrderDate: string
  ItemID: number
  Units: number
  Price: number | null
}

test('after 400 random purchases, sales and assemblies, all costs equal a simple calculation from the beginning', async () => {
  const { api, db, add, buy, sell, assemble } = await openWorkshop()
  const goods = [
    await add('甲', { Amount: 500, UnitCost: 5 }), await add('乙', { PurchaseCost: 3 }), await add('丙'),
    await add('丁', { PurchaseCost: 2 }), await add('手工', { IsZeroStock: 1, PurchaseCost: 4 }),
  ]
  await api('POST', '/productcheckstockpost', {
    ProductCheckStock: { OrderDate: '2024-01-01' },
    ProductCheckStockDetails: goods.slice(1, 4).map(ProductID => ({ ProductID, NewStockAmount: 900 })),
  })
  // The fixed seed repeats the same run each time, so a failure can be reproduced.
  const random = seededRandom(11)
  const upTo = (max: number) => 1 + Math.floor(random() * max)
  const date = () => `2024-05-${String(upTo(28)).padStart(2, '0')}`
  const shuffledGoods = () => [...goods].sort(() => random() - 0.5)
  const parts = (chosen: number[]): Part[] => chosen.map(ID => [ID, upTo(9), upTo(20)])

  let [bought, made] = [0, 0]
  for (let turn = 0; turn < 400; turn++) {
    const [one = 0, two = 0, three = 0, four = 0] = shuffledGoods()
    const act = random()
    // Dates are random, so many documents land before ones already entered. RequestIDs go up to
    // 150 only, so that assemblies can be sent again with other contents. `three` is made on two
    // lines of one assembly, each with its own amount and weight.
    const { ret } = act < 0.2
      ? await buy(date(), parts([one, two]))
      : act < 0.4 && bought
        ? await buy(date(), parts([one, two]), upTo(bought))
        : act < 0.5
          ? await sell(date(), one, upTo(5), 10)
          : act < 0.55 && made
            ? await api('DELETE', `/productassemblelog/${upTo(made)}`)
            : await assemble(date(), parts([one, two]), parts([three, four, three]), upTo(9), `${upTo(150)}`)
    if (ret === 201 && act < 0.4) bought++
    if (ret === 201 && act >= 0.55) made++
  }
  // Guards against a run in which most requests were refused and the comparison below proved
  // little.
  expect([bought, made].map(count => count > 50)).toEqual([true, true])

  const moved = db.all<Moved>(`select * from movement where Account = 'stock' order by OrderDate, Kind, OrderID, Line`)
  // The price for goods used before they have a cost: that of their earliest priced movement
  // outside assemblies, else PurchaseCost, else 0.
  const first = (ID: number) => moved.find(({ Kind, ItemID, Price }) => Kind !== 'ZC' && ItemID === ID && Price !== null)?.Price
    ?? db.get<{ PurchaseCost: number }>('select PurchaseCost from product where ProductID = ?', ID)?.PurchaseCost ?? 0
  const held = new Map<number, number>()
  const cost = new Map<number, number>()
  const steps: [ItemID: number, OrderDate: string, UnitCost: number][] = []
  // Map.groupBy keeps the order of first appearance, so documents are replayed in the order of the
  // query.
  for (const document of Map.groupBy(moved, ({ Kind, OrderID }) => `${Kind}${OrderID}`).values()) {
    const { Kind, OrderID } = document[0] ?? { Kind: '', OrderID: 0 }
    const items = Kind === 'ZC' ? db.all<AssembleItem>('select * from productassembleitem where AssembleID = ?', OrderID) : []
    const results = items.filter(({ Type }) => Type)
    const { Expend = 0 } = db.get<{ Expend: number }>('select Expend from productassemble where AssembleID = ?', OrderID) ?? {}
    // Worked out before the document's own movements are applied, so parts count with their cost
    // before this assembly. For other kinds `results` is empty and the shares are never read.
    const shares = shareOut(
      cents(Expend + sumOf(items, ({ Type, ProductID, Amount }) => Type ? 0 : Amount * (cost.get(ProductID) ?? first(ProductID)))),
      results.map(({ Price, Amount }) => Price * Amount),
    )
    // A product made on several lines gets one price: shares of 20 and 40 for 2 and 3 pieces give
    // 60 / 5 = 12.
    const priceOf = (ID: number) =>
      sumOf(results, item => item.ProductID === ID ? shares[results.indexOf(item)] ?? 0 : 0)
      / sumOf(results, item => item.ProductID === ID ? item.Amount : 0)
    for (const { ItemID, OrderDate, Units, Price: stored } of document) {
      const stock = held.get(ItemID) ?? 0
      if (stored !== null) {
        const Price = Kind === 'ZC' ? priceOf(ItemID) : stored
        const before = cost.get(ItemID)
        // Stock below 0 counts as 0, so goods that arrive after overselling bring their own price
        // undiluted. Otherwise 6 pieces at 20 and 4 at 18.40 give 193.60 / 10 = 19.36.
        cost.set(ItemID, before === undefined || Units <= 0
          ? Price
          : (Math.max(stock, 0) * before + Units * Price) / (Math.max(stock, 0) + Units))
        steps.push([ItemID, OrderDate, cost.get(ItemID) ?? 0])
      }
      // Comes after the cost, because the average needs the stock from before this movement.
      held.set(ItemID, stock + Units)
    }
  }
  const sold = db.all<{ ProductID: number, CostDate: string, Amount: number, Cost: number }>('select * from saleorderproduct')
  // Takes the last cost set up to and including the date. A sale dated before the first one takes
  // that first cost.
  const costOn = (ID: number, date: string) =>
    (steps.findLast(([ItemID, from]) => ItemID === ID && from <= date) ?? steps.find(([ItemID]) => ItemID === ID))?.[2] ?? first(ID)
  // Four decimals hide the tiny differences that come from adding floating-point numbers in
  // another order.
  const plain = {
    now: goods.map(ID => cost.get(ID)?.toFixed(4)),
    sold: sold.map(({ ProductID, CostDate, Amount }) => cents(costOn(ProductID, CostDate) * Amount)),
  }
  expect({
    now: goods.map(ID => db.get<{ UnitCost: number }>('select UnitCost from product where ProductID = ?', ID)?.UnitCost.toFixed(4)),
    sold: sold.map(({ Cost }) => Cost),
  }).toEqual(plain)
})
