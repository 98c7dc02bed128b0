import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { apiRoot } from '#server/serving/app.ts'
import { buildLargeStore, totalGoods, linesPerSale, popularProductID } from './largeStore.ts'
import { measureProcessMemory } from './memory.ts'
import { measureReports } from './reports.ts'
import { median, measureMedianTime, createTimeRow, type Row } from './row.ts'
import { measureRareActions, measureStartsAfterUpdate } from './rareActions.ts'
import { measureSalesInFloods, createSmallStore } from './overload.ts'

const measuredSales = 1000
const phoneCount = 4

const createSaleBody = () => {
  const lines = Array.from({ length: linesPerSale }, () => {
    const ProductID = 1 + Math.floor(Math.random() * totalGoods)
    return {
      OrderProductID: 0, OrderID: 0, GroupID: 0, StoreID: 0, OldAmount: 0, BarCode: '6901234567892', UnitID: 1,
      ProductID, ProductName: `货品${ProductID}`, ProductPic: 'uploadfile/1/picture.jpg', Spec: '500ml',
      Amount: 2, Price: '10.00', TotalPrice: '20.00', TotalPriceFinal: 20, Desc: '', Cost: 10, Profit: 10, MinStock: 0,
    }
  })
  return JSON.stringify({
    SalesOrder: {
      OrderID: 0, CustomerID: 3 + Math.floor(Math.random() * 1000), CustomerName: '客户',
      TotalPrice: '400.00', TotalPriceFinal: 400, Pay: 400, SettleAccountID: 1, OperatorID: 1,
    },
    SaleOrderProducts: lines,
    SalesOtherIncomeExpend: null,
  })
}

const createPurchaseBody = (ProductID: number) => JSON.stringify({
  PurchaseOrder: { TotalPriceFinal: 50, Pay: 50, SettleAccountID: 1 },
  PurchaseOrderProducts: [{ ProductID, Amount: 10, Price: 5, TotalPrice: 50, TotalPriceFinal: 50 }],
})

/** Searches for documents. They cover a year, the longest period that people choose with one tap. */
const searches: [path: string, query: object][] = [
  ...[
    {}, { OrderID: 777 }, { LabelID: '1,2,6' },
    ...['客户999', '送货', '139', '7', '五楼', '货品2'].map((Name, index) => ({ Name, selectTypeID: index + 1 })),
  ].map((query): [string, object] => ['/salesorder/statis/list/check', query]),
  ['/incomeandexpenses/orders/statis/search/1', {}],
  ['/incomeandexpenses/orders/statis/search/2', {}],
  ['/incomeandexpenses/orders/statis/search/1', { CounterpartyName: '客户99' }],
]

/** Starts the server with the data in `folder`, as `npm start` does and with the same memory limits. */
export const spawnServer = (folder: string, settings: Record<string, string> = {}) => {
  const { scripts } = JSON.parse(readFileSync('package.json', 'utf8'))
  const [, options = ''] = /&& node (.+)$/.exec(scripts.start) ?? []
  return spawn(process.execPath, options.split(' '), {
    env: { ...process.env, DATA_DIR: folder, PORT: '0', DEMO: 'off', ...settings },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
}

/**
 * Measures how fast the database alone could be: writes the rows of the server's last sales again, under new numbers.
 * Returns milliseconds a sale.
 */
const measureCopyingSalesInDatabase = (file: string, afterOrderID: number) => {
  const db = new DatabaseSync(file)
  db.exec('pragma journal_mode = wal; pragma synchronous = full; pragma cache_size = -32000')
  const tables = ['salesorder', 'saleorderproduct', 'posting', 'movement'].map(table => {
    const rows = db
      .prepare(`select * from ${table} where OrderID > ? ${table === 'posting' || table === 'movement' ? `and Kind = 'XSD'` : ''}`)
      .all(afterOrderID)
    const insert = db.prepare(`insert into ${table} values (${Object.keys(rows[0] ?? {}).map(() => '?').join()})`)
    const copies = rows.map(row => ({ order: row.OrderID, values: Object.values({ ...row, OrderID: Number(row.OrderID) + 1_000_000 }) }))
    return { insert, byOrder: Map.groupBy(copies, ({ order }) => order) }
  })
  const balance = db.prepare('update balance set Units = Units - 1 where StoreID = 1 and Account = ? and ItemID = ? and PlaceID = ?')
  const [sales, , , movements] = tables
  const orders = [...sales?.byOrder.keys() ?? []]
  const start = performance.now()
  for (const order of orders) {
    db.exec('begin')
    for (const { insert, byOrder } of tables) for (const { values } of byOrder.get(order) ?? []) insert.run(...values)
    for (const { values } of movements?.byOrder.get(order) ?? []) balance.run(...values.slice(5, 8))
    db.exec('commit')
  }
  const timePerSale = (performance.now() - start) / orders.length
  db.close()
  return timePerSale
}

export const measureServer = async (): Promise<Row[]> => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
  console.log('Writing a store with 1,000,000 sale lines …')
  const token = buildLargeStore(folder)
  const smallStore = createSmallStore(folder)
  const server = spawnServer(folder)
  try {
    const [greeting] = await once(server.stdout, 'data')
    const api = `${/http:\S+/.exec(String(greeting))?.[0]}${apiRoot}`

    const callServer = async (path: string, body?: string, method = body ? 'POST' : 'GET') => {
      const reply = await (await fetch(`${api}${path}/${token}`, { method, body })).json()
      if (reply.ret !== 200 && reply.ret !== 201) throw new Error(`${path}: ${JSON.stringify(reply)}`)
      return reply
    }
    const sell = (count: number) => Promise.all(Array.from({ length: phoneCount }, async () => {
      for (let sold = 0; sold < count / phoneCount; sold++) await callServer('/salesorderinfo', createSaleBody())
    }))
    await sell(200)
    const { Data: next } = await callServer('/salesorderid')
    const start = performance.now()
    await sell(measuredSales)
    const savingTime = (performance.now() - start) / measuredSales

    // Alternate between the two products, so that a slow disk affects both.
    const purchaseTimes: { often: number, seldom: number }[] = []
    for (let run = 0; run < 50; run++) {
      const buy = (ProductID: number) => measureMedianTime(1, () => callServer('/purchaseorder', createPurchaseBody(ProductID)))
      purchaseTimes.push({ often: await buy(popularProductID), seldom: await buy(popularProductID + 1 + run) })
    }
    const [often, seldom] = [median(purchaseTimes.map(run => run.often)), median(purchaseTimes.map(run => run.seldom))]

    const [yearAgo, today] = [365, 0].map(days => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10))
    const lists: number[] = []
    for (const [path, query] of searches) {
      lists.push(await measureMedianTime(9, () => callServer(path, JSON.stringify({
        Page: 1, PageSize: 20, StartDate: yearAgo, EndDate: today, ...query,
      }))))
    }

    const reports = await measureReports(callServer)
    const rareActions = await measureRareActions(callServer)
    const memory = measureProcessMemory(server.pid)
    const floods = await measureSalesInFloods(api, () => callServer('/salesorderinfo', createSaleBody()), smallStore, server.pid)
    server.kill()
    await once(server, 'exit')

    const bareTime = measureCopyingSalesInDatabase(join(folder, 'store.db'), next - 1)
    return [
      {
        title: `a sale of ${linesPerSale} lines, against its rows in a bare loop`,
        measured: `${(bareTime / savingTime).toFixed(2)} (${savingTime.toFixed(1)} ms / ${bareTime.toFixed(1)} ms)`,
        target: 'at least 0.5',
        isReached: bareTime / savingTime >= 0.5,
      },
      {
        title: 'a purchase of goods with 300,000 movements, against goods with 140',
        measured: `${(often / seldom).toFixed(2)} (${often.toFixed(1)} ms / ${seldom.toFixed(1)} ms)`,
        target: 'below 2',
        isReached: often / seldom < 2,
      },
      createTimeRow(`looking for documents in a year of sales, the slowest of ${searches.length} ways`, Math.max(...lists), 50),
      ...reports,
      {
        title: 'memory of the server after all that, and of the reader while somebody looks at reports',
        measured: `${memory.ownMegabytes.toFixed(0)} MB, ${memory.childMegabytes.toFixed(0)} MB`,
        target: 'below 200 MB each',
        isReached: Math.max(memory.ownMegabytes, memory.childMegabytes) < 200,
      },
      ...rareActions,
      ...floods,
      ...await measureStartsAfterUpdate(folder, () => spawnServer(folder)),
    ]
  } finally {
    server.kill()
    rmSync(folder, { recursive: true, maxRetries: 5 })
  }
}
