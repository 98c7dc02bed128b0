import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { linesPerSale, popularProductID, regularCustomerID, totalSales } from './largeStore.ts'
import { median, measureMedianTime, createTimeRow, type Row } from './row.ts'

type CallServer = (path: string, body?: string, method?: 'DELETE') => Promise<{ Data: unknown }>

const formatDayInPast = (daysAgo: number) => new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10)

/** Measures rare actions, because the whole store waits until the server has finished them. */
export const measureRareActions = async (callServer: CallServer): Promise<Row[]> => {
  const deletions: number[] = []
  for (let run = 0; run < 5; run++) {
    const { Data: unit } = await callServer('/unit', JSON.stringify({ UnitName: `桶${run}` }))
    deletions.push(await measureMedianTime(1, () => callServer(`/unit/${unit}`, undefined, 'DELETE')))
  }
  const statement = await measureMedianTime(9, () => callServer('/customer/checkorder/statisandlist', JSON.stringify({
    CustomerID: regularCustomerID, Start: formatDayInPast(800), End: formatDayInPast(0), Page: 1, PageSize: 20,
  })))
  let Price = 5
  const lateEntry = await measureMedianTime(5, () => callServer('/purchaseorder', JSON.stringify({
    PurchaseOrder: { OrderDate: formatDayInPast(30), TotalPriceFinal: 1e6 * ++Price, Pay: 1e6 * Price, SettleAccountID: 1 },
    PurchaseOrderProducts: [{ ProductID: popularProductID, Amount: 1e6, Price, TotalPrice: 1e6 * Price, TotalPriceFinal: 1e6 * Price }],
  })))
  return [
    createTimeRow(`deleting a unit that none of ${totalSales * linesPerSale} lines has`, median(deletions), 200),
    createTimeRow('the first page of a statement, a customer with 5000 sales', statement, 50),
    createTimeRow('a purchase of a bestseller, entered a month late at another price', lateEntry, 500),
  ]
}

/**
 * Measures the first start of the server after an update from the first release, and from the last one before the sale lines
 * got new indexes.
 */
export const measureStartsAfterUpdate = async (folder: string, startServer: () => ChildProcess): Promise<Row[]> => {
  const rows: Row[] = []
  for (const [version, limit] of [[1, 30_000], [15, 5000]] as const) {
    const db = new DatabaseSync(join(folder, 'store.db'))
    // These versions didn't store yet which stores are linked, so the update has to find the links.
    db.exec(`delete from storelink; pragma user_version = ${version}`)
    db.close()
    const startedAt = performance.now()
    const server = startServer()
    if (server.stdout) await once(server.stdout, 'data')
    rows.push(createTimeRow(`the first start after an update from data of version ${version}`, performance.now() - startedAt, limit))
    server.kill()
    await once(server, 'exit')
  }
  return rows
}
