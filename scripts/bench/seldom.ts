import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { linesPerSale, popular, regular, sales } from './largeStore.ts'
import { middle, typical, within, type Row } from './row.ts'

type Ask = (path: string, body?: string, method?: 'DELETE') => Promise<{ Data: unknown }>

const day = (daysAgo: number) => new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10)

/** What people do now and then: the whole shop waits as long as they do. */
export const measureSeldom = async (ask: Ask): Promise<Row[]> => {
  const deletions: number[] = []
  for (let run = 0; run < 5; run++) {
    const { Data: unit } = await ask('/unit', JSON.stringify({ UnitName: `桶${run}` }))
    deletions.push(await typical(1, () => ask(`/unit/${unit}`, undefined, 'DELETE')))
  }
  const statement = await typical(9, () => ask('/customer/checkorder/statisandlist', JSON.stringify({
    CustomerID: regular, Start: day(800), End: day(0), Page: 1, PageSize: 20,
  })))
  let Price = 5
  const late = await typical(5, () => ask('/purchaseorder', JSON.stringify({
    PurchaseOrder: { OrderDate: day(30), TotalPriceFinal: 1e6 * ++Price, Pay: 1e6 * Price, SettleAccountID: 1 },
    PurchaseOrderProducts: [{ ProductID: popular, Amount: 1e6, Price, TotalPrice: 1e6 * Price, TotalPriceFinal: 1e6 * Price }],
  })))
  return [
    within(`deleting a unit that none of ${sales * linesPerSale} lines has`, middle(deletions), 200),
    within('the first page of a statement, a customer with 5000 sales', statement, 50),
    within('a purchase of a bestseller, entered a month late at another price', late, 500),
  ]
}

/** The first start after an update: from the first release, and from the one before the lines of sales were indexed anew. */
export const measureUpdates = async (folder: string, start: () => ChildProcess): Promise<Row[]> => {
  const rows: Row[] = []
  for (const [version, limit] of [[1, 30_000], [15, 5000]] as const) {
    const db = new DatabaseSync(join(folder, 'store.db'))
    // Which stores know one another wasn't kept yet.
    db.exec(`delete from storelink; pragma user_version = ${version}`)
    db.close()
    const began = performance.now()
    const server = start()
    if (server.stdout) await once(server.stdout, 'data')
    rows.push(within(`the first start after an update from data of version ${version}`, performance.now() - began, limit))
    server.kill()
    await once(server, 'exit')
  }
  return rows
}
