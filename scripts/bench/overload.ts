import { once } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { openDb } from '#server/data/db.ts'
import { createStore } from '#server/stores/createStore.ts'
import { floods, type SmallStore } from './floods.ts'
import { measureProcessMemory } from './memory.ts'
import type { Row } from './row.ts'

export const createSmallStore = (folder: string): SmallStore => {
  const db = openDb(join(folder, 'store.db'))
  const owner = addUser(db, { UserName: '李四', Mobile: '13800000002' })
  const StoreID = createStore(db, owner, { ShopName: '街角' })
  const ProductID = db.insert('product', { StoreID, ProductName: '茶', IsZeroStock: 1, Created: '' })
  const SettleAccountID = db.get<{ SettleAccountID: number }>(
    'select SettleAccountID from settleaccount where StoreID = ?',
    StoreID,
  )?.SettleAccountID ?? 0
  const token = openSession(db, owner, StoreID)
  const bestseller = db.insert('product', { StoreID, ProductName: '糖', Created: '' })
  const supplier = addUser(db, { UserName: '王五', Mobile: '13800000003', IsProved: 1 })
  const supplierStoreID = createStore(db, supplier, { ShopName: '批发' })
  const numbersSql = (to: number) => `with recursive n (i) as (select 0 union all select i + 1 from n where i < ${to - 1})`
  const lines = 500
  const dateSql = (sale: string) => `strftime('%Y-%m-%dT%H:%M:%S', '2026-01-01', '+' || (${sale}) || ' minutes')`
  db.transaction(() => db.exec(`
    ${numbersSql(200)} insert into salesorder (StoreID, OrderID, OrderDate, Created, OperatorID, WarehouseID, SettleAccountID,
        ProductNames, Count, TotalPrice, TotalPriceFinal, Pay, OpenAmount, CustomerID, CustomerName, Cost, Profit)
      select ${StoreID}, 1 + i, ${dateSql('i')}, '', ${owner}, 0, ${SettleAccountID},
        '糖', ${lines}, ${lines}, ${lines}, ${lines}, 0, 1, '', 0, ${lines} from n;
    ${numbersSql(200 * lines)} insert into saleorderproduct (StoreID, OrderID, OrderProductID, ProductID, ProductName,
        Amount, Price, TotalPrice, TotalPriceFinal, Cost, Profit, CostDate)
      select ${StoreID}, 1 + i / ${lines}, i, ${bestseller}, '糖',
        1, 1, 1, 1, 0, 1, ${dateSql(`i / ${lines}`)} from n;
    insert into movement (StoreID, Kind, OrderID, Line, OrderDate, Account, ItemID, PlaceID, Units)
      select StoreID, 'XSD', OrderID, OrderProductID, CostDate, 'stock', ProductID, 1, -10000
      from saleorderproduct where StoreID = ${StoreID};
    insert into balance select StoreID, Account, ItemID, PlaceID, sum(Units) from movement where StoreID = ${StoreID} group by 1, 2, 3, 4;
    insert into lastnumber values (${StoreID}, 'XSD', 200);

    ${numbersSql(5000)} insert into customer (StoreID, Name, LabelID, Created) select ${StoreID}, '客户' || i, '1', '' from n;
    ${numbersSql(200)} insert into supplier (StoreID, SupplierName, Mobile, Created)
      select ${StoreID}, '供应商' || i, iif(i = 0, '13800000003', ''), '' from n;
    ${numbersSql(200_000)} insert into customer (StoreID, Name, CustomerStoreID, Created)
      select ${supplierStoreID}, '街角' || i, ${StoreID}, '' from n;
    insert into storelink (StoreID, SellerID, Since) values (${StoreID}, ${supplierStoreID}, '')`))
  db.close()
  return { token, ProductID, bestseller, SettleAccountID }
}

const saleCount = 100

/** Measures the slowest sale, and the server's memory, while 100 phones repeat one of the `floods`. */
export const measureSalesInFloods = async (api: string, sell: () => Promise<unknown>, store: SmallStore, pid?: number): Promise<Row[]> => {
  const rows: Row[] = []
  for (const { title } of floods) {
    const flood = new Worker(new URL('./floodWorker.ts', import.meta.url), { workerData: { title, api, store } })
    await once(flood, 'message')
    let [slowest, memory] = [0, 0]
    for (let sold = 0; sold < saleCount; sold++) {
      const start = performance.now()
      await sell()
      slowest = Math.max(slowest, performance.now() - start)
      memory = Math.max(memory, measureProcessMemory(pid).ownMegabytes)
    }
    await flood.terminate()
    rows.push({
      title: `the slowest of ${saleCount} sales during a flood: ${title}`,
      measured: `${slowest.toFixed(0)} ms, ${memory.toFixed(0)} MB`,
      target: 'within 200 ms, 400 MB',
      isReached: slowest <= 200 && memory < 400,
    })
  }
  return rows
}
