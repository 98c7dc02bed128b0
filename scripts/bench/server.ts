import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { apiRoot } from '#server/app.ts'
import { openDb, type Db } from '#server/db.ts'
import { buildLargeStore, goods, linesPerSale } from './largeStore.ts'
import { typical, type Row } from './row.ts'

const measuredSales = 1000
const phones = 4

const sale = () => {
  const lines = Array.from({ length: linesPerSale }, () => {
    const ProductID = 1 + Math.floor(Math.random() * goods)
    return {
      OrderProductID: 0, OrderID: 0, GroupID: 0, StoreID: 0, OldAmount: 0, BarCode: '6901234567892', UnitID: 1, ProductID, ProductName: `货品${ProductID}`,
      ProductPic: 'uploadfile/1/picture.jpg', Spec: '500ml', Amount: 2, Price: '10.00', TotalPrice: '20.00', TotalPriceFinal: 20, Desc: '', Cost: 10, Profit: 10, MinStock: 0,
    }
  })
  return JSON.stringify({
    SalesOrder: { OrderID: 0, CustomerID: 3 + Math.floor(Math.random() * 1000), CustomerName: '客户', TotalPrice: '400.00', TotalPriceFinal: 400, Pay: 400, SettleAccountID: 1, OperatorID: 1 },
    SaleOrderProducts: lines,
    SalesOtherIncomeExpend: null,
  })
}

const digits = (date: Date) => date.getFullYear() * 10_000 + (date.getMonth() + 1) * 100 + date.getDate()

/** Last month, whole. */
const monthlyReports = () => {
  const now = new Date()
  const [first, last] = [digits(new Date(now.getFullYear(), now.getMonth() - 1, 1)), digits(new Date(now.getFullYear(), now.getMonth(), 0))]
  return [
    'salesindex/0', `sales/${first}/${last}`, `sales/product/${first}/${last}`, `user/sales/${first}/${last}`,
    `profit/${first}/${last}`, `profit/product/detail/${first}/${last}`, `incomemonth/${first}/${last}`,
  ]
}

/** Starts the server just as `npm start` does, with the same limits to its memory. */
const startServer = (folder: string) => {
  const { scripts } = JSON.parse(readFileSync('package.json', 'utf8'))
  const [, options = ''] = /&& node (.+)$/.exec(scripts.start) ?? []
  return spawn(process.execPath, options.split(' '), { env: { ...process.env, DATA_DIR: folder, PORT: '0', DEMO: 'off' }, stdio: ['ignore', 'pipe', 'inherit'] })
}

/** What the server wrote for its last sales, table by table, with the balances that they changed. */
const readWritten = (db: Db, after: number) => {
  const written = (table: string, condition: string) => {
    const rows = db.all<Record<string, number | string | null> & { OrderID: number }>(`select * from ${table} where ${condition} and OrderID > ?`, after)
    return { table, columns: Object.keys(rows[0] ?? {}), byOrder: Map.groupBy(rows, ({ OrderID }) => OrderID) }
  }
  return [written('salesorder', 'true'), written('saleorderproduct', 'true'), written('posting', `Kind = 'XSD'`), written('movement', `Kind = 'XSD'`)]
}

/** Writes the very same rows once more, under new numbers and with nothing around it. Milliseconds for each sale. */
const bareLoop = (db: Db, after: number) => {
  const tables = readWritten(db, after)
  const orders = [...tables[0]?.byOrder.keys() ?? []]
  const inserts = tables.map(({ table, columns }) => `insert into ${table} values (${columns.map(() => '?').join()})`)
  const start = performance.now()
  for (const order of orders) {
    db.transaction(() => tables.forEach(({ table, byOrder }, place) => {
      for (const row of byOrder.get(order) ?? []) {
        db.run(inserts[place] ?? '', ...Object.values({ ...row, OrderID: order + 1_000_000 }))
        if (table === 'movement') {
          db.run('update balance set Units = Units + ? where StoreID = ? and Account = ? and ItemID = ? and PlaceID = ?', Number(row.Units), Number(row.StoreID), String(row.Account), Number(row.ItemID), Number(row.PlaceID))
        }
      }
    }))
  }
  return (performance.now() - start) / orders.length
}

export const measureServer = async (): Promise<Row[]> => {
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-bench-'))
  try {
    console.log('Writing a store with 1,000,000 sale lines …')
    const token = buildLargeStore(folder)
    const server = startServer(folder)
    const [greeting] = await once(server.stdout, 'data')
    const api = `${/http:\S+/.exec(String(greeting))?.[0]}${apiRoot}`

    const ask = async (path: string, body?: string) => {
      const reply = await (await fetch(`${api}${path}/${token}`, body ? { method: 'POST', body } : {})).json()
      if (reply.ret !== 200 && reply.ret !== 201) throw new Error(`${path}: ${JSON.stringify(reply)}`)
      return reply
    }
    const sell = (count: number) => Promise.all(Array.from({ length: phones }, async () => {
      for (let sold = 0; sold < count / phones; sold++) await ask('/salesorderinfo', sale())
    }))
    await sell(200)
    const { Data: next } = await ask('/salesorderid')
    const start = performance.now()
    await sell(measuredSales)
    const saving = (performance.now() - start) / measuredSales

    const reports: number[] = []
    for (const path of monthlyReports()) reports.push(await typical(5, () => ask(`/stat/${path}`)))
    const memory = Number(execFileSync('ps', ['-o', 'rss=', '-p', String(server.pid)])) / 1024
    server.kill()
    await once(server, 'exit')

    const db = openDb(join(folder, 'store.db'))
    const bare = bareLoop(db, next - 1)
    db.close()
    const slowest = Math.max(...reports)
    return [
      {
        what: `a sale of ${linesPerSale} lines, against its rows in a bare loop`,
        measured: `${(bare / saving).toFixed(2)} (${saving.toFixed(1)} ms / ${bare.toFixed(1)} ms)`, target: 'at least 0.5', reached: bare / saving >= 0.5,
      },
      { what: `a month's statistics, the slowest of ${reports.length} reports`, measured: `${slowest.toFixed(0)} ms`, target: 'within 100 ms', reached: slowest <= 100 },
      { what: 'memory of the server after all that', measured: `${memory.toFixed(0)} MB`, target: 'below 200 MB', reached: memory < 200 },
    ]
  } finally {
    rmSync(folder, { recursive: true })
  }
}
