import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { extract } from 'tar'
import { expect, test } from 'vitest'
import { digestOf } from '#server/accounts/passwords.ts'
import { openDb } from '#server/data/db.ts'
import { startServerProcess, createTestFolder } from '#server/testing/testServer.ts'

test('a backup that is made while phones are selling contains the pictures, and balances that match their movements', async () => {
  const folder = createTestFolder()
  const { url } = await startServerProcess(folder, { DEMO_PASSWORD: 'abc123' })
  const callApi = async (path: string, body: object) =>
    (await fetch(`${url}/salesapi/api${path}`, { method: 'POST', body: JSON.stringify(body) })).json()
  const { Data: { Token } } = await callApi(`/user/applet/login/${'0'.repeat(32)}`, { Mobile: '13800138000', Password: digestOf('abc123') })
  mkdirSync(join(folder, 'uploadfile/202612'))
  writeFileSync(join(folder, 'uploadfile/202612/picture.jpg'), 'picture')

  // An old backup that was killed has left its copy of the database.
  const leftover = join(folder, 'backup-1.db')
  writeFileSync(leftover, 'books')
  utimesSync(leftover, 0, 0)

  const sale = {
    SalesOrder: { CustomerID: 1, TotalPriceFinal: 5, Pay: 5, SettleAccountID: 1 },
    SaleOrderProducts: [{ ProductID: 1, Amount: 0.01, TotalPriceFinal: 5 }],
  }
  let isSelling = true
  const replies = new Set<number>()
  const phones = Array.from({ length: 20 }, async () => {
    while (isSelling) replies.add((await callApi(`/salesorderinfo/${Token}`, sale)).ret)
  })
  const file = join(createTestFolder(), 'store.tgz')
  // Another user who may write to this folder has put a link there, to get the data. On Windows only administrators can do that.
  if (process.platform !== 'win32') symlinkSync(leftover, `${file}.part`)
  const backup = spawn(process.execPath, ['scripts/backup.ts', file], {
    env: { ...process.env, DATA_DIR: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  expect(await Promise.all([text(backup.stdout), once(backup, 'exit')]))
    .toEqual([`The data in ${folder} is kept in ${file}\n`, [0, null]])
  isSelling = false
  expect(existsSync(leftover)).toBe(false)
  await Promise.all(phones)
  expect([...replies]).toEqual([201])

  const restored = createTestFolder()
  await extract({ file, cwd: restored })
  expect(existsSync(join(restored, 'uploadfile/202612/picture.jpg'))).toBe(true)
  const db = openDb(join(restored, 'store.db'))
  expect(db.get('pragma integrity_check')).toEqual({ integrity_check: 'ok' })
  expect(db.all(`
    select Account, ItemID, Units,
      (select total(Units) from movement
        where (StoreID, Account, ItemID, PlaceID) = (balance.StoreID, balance.Account, balance.ItemID, balance.PlaceID)) as Moved
    from balance where Units <> Moved`)).toEqual([])
  const { last = 0 } = db.get<{ last: number }>("select max(OrderID) as last from posting where Kind = 'XSD'") ?? {}
  expect(last).toBeGreaterThan(0)
  db.close()

  // Phones that kept selling after the backup stay signed in, but refer to data that are gone. The server refuses their
  // requests until they choose the store again. New sales get numbers that no lost sale can have.
  const restartedServer = await startServerProcess(restored, {})
  const sell = async (headers: Record<string, string>) =>
    (await fetch(`${restartedServer.url}/salesapi/api/salesorderinfo/${Token}`, { method: 'POST', body: JSON.stringify(sale), headers })).json()
  expect(await sell({ book: 'first' })).toMatchObject({ ret: -1, Msg: '门店已切换，请重新选择门店' })
  expect(await sell({})).toMatchObject({ ret: 201, Data: last + 1001 })
})
