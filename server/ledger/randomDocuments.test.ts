/*
 * Sends 1,500 random requests that create, edit or delete documents to a test store, then
 * recalculates balances and costs from the `movement` table and compares them with the stored
 * ones. `saved` lists the documents that exist on the server, and edits, deletions and the final
 * cleanup draw from it. Once the figures agree, every saved document is deleted, which must leave
 * only movements of kind `QC`.
 */
import { expect, test } from 'vitest'
import { cents } from '#model/rounding.ts'
import { seededRandom } from '#model/seededRandom.fake.ts'
import { startFilledTestStore } from '#server/testing/testBooks.ts'

interface Moved {
  ItemID: number
  OrderDate: string
  Units: number
  Price: number | null
}

/** The average cost of a product from each date on, calculated in the simplest way: from all its movements. */
const calculateCostsSimply = (movements: readonly Moved[]) => {
  // NaN means that no price has been seen yet.
  let [held, cost] = [0, NaN]
  const costs = new Map<string, number>()
  for (const { OrderDate, Units, Price } of movements) {
    // Stock below zero has no weight in the average: with -5 held, 10 units at 4 make the cost
    // exactly 4.
    const met = Math.max(held, 0)
    if (Price !== null) {
      // With 10 held at 3, another 5 at 6 give (30 + 30) / 15 = 4. A first price, or a priced
      // movement that adds no units, replaces the cost outright.
      cost = Units > 0 && !Number.isNaN(cost) ? (met * cost + Units * Price) / (met + Units) : Price
      // Several changes at one date leave only the last, and a date keeps its first position in
      // the map, so the result stays sorted if the movements were.
      costs.set(OrderDate, cost)
    }
    held += Units
  }
  return [...costs]
}

test('after 1,500 random changes of documents, all balances equal the sum of their movements, and all costs are correct', async () => {
  const { api, db, StoreID, customer, supplier, goods, service, cash, bank } = await startFilledTestStore()
  const other = Number((await api('POST', '/customer', { Name: '李四' })).Data)
  const rice = Number((await api('POST', '/product', { ProductName: '大米', Amount: 500, PurchaseCost: 3 })).Data)
  const store = Number((await api('POST', '/warehouse', { WarehouseName: '分仓', Status: 1 })).Data ?? 0)

  // The fixed seed makes a failure repeatable. Adding, removing or reordering a call of `random`
  // changes all documents after it.
  const random = seededRandom(7)
  // An empty list gives undefined despite the cast; the main loop relies on this while nothing is
  // saved.
  const pick = <T>(items: readonly T[]) => items[Math.floor(random() * items.length)] as T
  const money = (most: number) => Math.round(random() * most * 100) / 100
  // Months 1 to 9, days 10 to 18 and hours 10 to 18 keep a fixed width, so dates compare correctly
  // as text. There are only 729 moments, so many documents share one, and they are entered out of
  // order.
  const date = () => `2024-0${1 + Math.floor(random() * 9)}-1${Math.floor(random() * 9)} 1${Math.floor(random() * 9)}:00:00`

  const lines = () => Array.from({ length: 1 + Math.floor(random() * 4) }, () => {
    const Price = money(20)
    // Up to 8 with four decimals, which is the ledger's resolution of ten-thousandths.
    const Amount = Math.round(random() * 80_000) / 10_000
    return { ProductID: pick([goods, rice, service]), Amount, Price, TotalPrice: Price * Amount, TotalPriceFinal: Price * Amount * 0.9 }
  })
  const amounts = () => ({
    TotalPriceFinal: money(300), Pay: money(200), SettleAccountID: pick([cash, bank]),
    OrderDate: date(), WarehouseID: pick([0, store]),
  })
  const trade = (header: string, rows: string, party: object) => (OrderID: number) => ({
    [header]: {
      OrderID, ...amounts(), ...party,
      CardPay: pick([0, 0, money(20)]), Point: Math.floor(random() * 9), IsArrival: pick([0, 1, 1]),
    },
    [rows]: lines(),
  })
  const sale = (OrderID: number) => trade('SalesOrder', 'SaleOrderProducts', {
    CustomerID: pick([1, customer, other]), ReserveOrderID: pick([0, 0, 1, 2, 3]),
  })(OrderID)
  /** A return of a fifth of a saved sale, or of any products without a sale. */
  const saleReturn = (OrderID: number) => {
    const free = sale(OrderID)
    // The undefined entry lets some returns have no sale, and all of them as long as no sale is
    // stored.
    const from = pick([undefined, ...db.all<{ OrderID: number, CustomerID: number, TotalPriceFinal: number }>(
      'select OrderID, CustomerID, TotalPriceFinal from salesorder',
    )])
    if (!from) return free
    const sold = db.all<{ ProductID: number, Amount: number, Price: number }>(
      'select ProductID, Amount, Price from saleorderproduct where OrderID = ?',
      from.OrderID,
    )
    const worth = cents(from.TotalPriceFinal / 10)
    return {
      SalesOrder: {
        ...free.SalesOrder, CustomerID: from.CustomerID, SalesOrderID: from.OrderID,
        TotalPriceFinal: worth, Pay: worth, CardPay: 0, Point: 0,
      },
      SaleOrderProducts: sold.map(line => ({
        ...line, Amount: line.Amount / 5,
        TotalPrice: line.Price * line.Amount / 5, TotalPriceFinal: line.Price * line.Amount / 5,
      })),
    }
  }
  const purchase = (OrderID: number) => trade('PurchaseOrder', 'PurchaseOrderProducts', { SupplierID: pick([0, supplier]) })(OrderID)
  const fund = (OrderID: number) => ({
    OrderID, ...amounts(),
    CustomerID: customer, SupplierID: supplier, Counterparty: 1, CounterpartyID: customer,
  })

  /** A receipt that settles up to three unpaid sales of the customer. */
  const settlingReceipt = (OrderID: number) => {
    // When a receipt is edited, sales carrying its own number in `SettledBy` qualify too. A new
    // receipt has no number yet, so -1 is passed instead.
    const open = db.all<{ OrderID: number, OpenAmount: number }>(
      'select OrderID, OpenAmount from salesorder where CustomerID = ? and OpenAmount > 0 and SettledBy in (0, ?) limit 3',
      customer, OrderID || -1,
    )
    return {
      ...fund(OrderID),
      Pay: open.reduce((sum, { OpenAmount }) => sum + OpenAmount, 0),
      SalesOrderIDs: open.map(sale => sale.OrderID).join(),
    }
  }
  const reservation = (OrderID: number) => ({
    ReserveOrder: { OrderID, CustomerID: customer, EarnestMoney: money(50), SettleAccountID: cash, IsUpdate: OrderID ? 1 : 0 },
    ReserveOrderProducts: lines(),
  })

  // `removal` defaults to `path` and `edit` to PUT. With a `header`, the number to delete goes
  // into the request body under that name, otherwise into the URL.
  const kinds: { path: string, body: (OrderID: number) => object, removal?: string, edit?: 'POST', header?: string }[] = [
    { path: '/salesorderinfo', body: sale, removal: '/salesorder', header: 'SalesOrder' },
    { path: '/salesreturnorderinfo', body: saleReturn, removal: '/salesreturnorderdelete', header: 'SalesOrder' },
    { path: '/purchaseorder', body: purchase, removal: '/purchaseorder', header: 'PurchaseOrder' },
    { path: '/purchasereturnorder', body: purchase, removal: '/purchasereturnorder', header: 'PurchaseOrder' },
    { path: '/collectionorder', body: settlingReceipt },
    { path: '/paymentorder', body: fund },
    { path: '/otherincome', body: fund },
    { path: '/otherexpenditure', body: fund },
    { path: '/sales/reserveorder/v2', body: reservation, removal: '/sales/reserveorder', edit: 'POST' },
  ]
  const saved: { kind: typeof kinds[number], OrderID: number }[] = []
  const remove = ({ kind: { path, removal = path, header }, OrderID }: typeof saved[number]) =>
    header ? api('DELETE', removal, { [header]: { OrderID } }) : api('DELETE', `${removal}/${OrderID}`)

  const count = { created: 0, edited: 0, deleted: 0, refused: 0 }
  for (let turn = 0; turn < 1500; turn++) {
    const known = pick(saved)
    // Undefined while nothing is saved, which forces a creation. Later about 45% of turns create,
    // 30% edit and 25% delete.
    const act = known && random()
    const kind = pick(kinds)
    const reply = !act || act < 0.45
      ? await api('POST', kind.path, kind.body(0))
      : act < 0.75
        ? await api(known.kind.edit ?? 'PUT', known.kind.path, known.kind.body(known.OrderID))
        : await remove(known)
    // `push` returns the new length, so `created` is the number of documents saved after the
    // latest creation, not a running total.
    if (reply.ret === 201) count.created = saved.push({ kind, OrderID: Number(reply.Data) })
    else if (reply.ret === 204) count.edited++
    else if (reply.ret === 200) count.deleted += saved.splice(saved.indexOf(known), 1).length
    else count.refused++
    // Random documents may be refused, but must not make the server fail.
    expect(reply.ret).not.toBe(500)
  }
  // Makes sure that each outcome, refusals included, occurred often enough for the checks below to
  // mean something.
  expect(Math.min(...Object.values(count))).toBeGreaterThan(50)

  // The full join also finds balances without movements and movements without a balance; a missing
  // side counts as 0.
  const findWrongBalances = () => db.all(`
    select Account, ItemID, PlaceID, Units, Sum
    from (select Account, ItemID, PlaceID, sum(Units) as Sum from movement where StoreID = ?1 group by 1, 2, 3)
    full join (select Account, ItemID, PlaceID, Units from balance where StoreID = ?1) using (Account, ItemID, PlaceID)
    where coalesce(Units, 0) <> coalesce(Sum, 0)`, StoreID)
  expect(findWrongBalances()).toEqual([])

  // In whatever order documents were entered, the costs must follow from the movements: the current ones, and those on the
  // day of each sale.
  const movements = Map.groupBy(
    db.all<Moved>(`select * from movement where StoreID = ? and Account = 'stock' order by OrderDate, Kind, OrderID, Line`, StoreID),
    ({ ItemID }) => ItemID,
  )
  const costs = new Map([...movements].map(([ProductID, moved]) => [ProductID, calculateCostsSimply(moved)]))
  // Takes the latest cost at or before the date. A date before the first cost gets that first
  // cost, and a product without any gets 0.
  const costOn = (ProductID: number, date: string) =>
    (costs.get(ProductID)?.findLast(([from]) => from <= date) ?? costs.get(ProductID)?.[0])?.[1] ?? 0
  for (const { ProductID, UnitCost } of db.all<{ ProductID: number, UnitCost: number }>('select * from product')) {
    // '9999' sorts after all the dates used here, so this is the current cost. Averages are
    // fractions, hence the tolerance.
    expect(UnitCost).toBeCloseTo(costOn(ProductID, '9999'), 9)
  }

  // A return linked to a sale is valued at the sale's date, a free one at its own. Returns whose
  // sale no longer exists are left out.
  const sold = db.all<{ ProductID: number, Amount: number, Cost: number, SoldOn: string }>(`
    select ProductID, Amount, line.Cost, OrderDate as SoldOn from saleorderproduct as line join salesorder using (StoreID, OrderID)
    union all
    select ProductID, Amount, line.Cost, coalesce(sale.OrderDate, own.OrderDate)
    from salesreturnorderproduct as line join salesreturnorder as own using (StoreID, OrderID)
    left join salesorder as sale on sale.StoreID = own.StoreID and sale.OrderID = own.SalesOrderID
    where own.SalesOrderID = 0 or sale.OrderID is not null`)
  expect(sold.length).toBeGreaterThan(50)
  expect(sold.map(({ Cost }) => Cost)).toEqual(sold.map(({ ProductID, Amount, SoldOn }) => cents(costOn(ProductID, SoldOn) * Amount)))
  for (const table of ['salesorder', 'salesreturnorder']) {
    expect(db.all(`
      select * from ${table}
      where Cost <> (select round(sum(line.Cost), 2)
        from ${table === 'salesorder' ? 'saleorderproduct' : 'salesreturnorderproduct'} as line where line.OrderID = ${table}.OrderID)
        or Profit <> round(TotalPriceFinal - Cost, 2)`)).toEqual([])
  }

  // Delete in an order that the server accepts: receipts and returns before their sales, sales before the reservations that they delivered.
  for (const path of ['/collectionorder', '/salesreturnorderinfo', '/salesorderinfo', '']) {
    // The empty path matches whatever is left. `filter` makes a copy, so removing from `saved`
    // inside the loop skips nothing.
    for (const document of saved.filter(({ kind }) => !path || kind.path === path)) {
      expect(await remove(document)).toMatchObject({ ret: 200 })
      saved.splice(saved.indexOf(document), 1)
    }
  }
  expect(db.all(`select * from movement where Kind <> 'QC'`)).toEqual([])
  expect(findWrongBalances()).toEqual([])
})
