import { expect, test } from 'vitest'
import type { SettleAccount } from '#model/finance.ts'
import type { User } from '#model/user.ts'
import { startNewDataSetsAfterRestore } from '#server/serving/restoredBackup.ts'
import { startTestStore } from '#server/testing/testStore.ts'

test('each restored backup begins a new data set, and leaves 1,000 numbers unused for documents that were entered after the backup', async () => {
  const { api, db } = startTestStore()
  const [cash] = (await api<SettleAccount[]>('GET', '/settleaccounts')).Data ?? []
  const enter = async (path: string, record: object) => (await api<number>('POST', path, record)).Data ?? 0
  const spend = () => enter('/otherexpenditure', { Pay: 30, SettleAccountID: cash?.SettleAccountID })
  const book = async () => (await api<User>('GET', '/user/info')).Data?.Book
  const restart = ({ isRestored = false } = {}) => {
    if (isRestored) db.exec('pragma application_id = 1')
    startNewDataSetsAfterRestore(db)
  }
  const customer = await enter('/customer', { Name: '老顾客' })
  expect(await spend()).toBe(1)

  restart({ isRestored: true })
  const first = await book()
  expect(first).toMatch(/^restored/)
  expect(await spend()).toBe(1002)
  // The store had neither an income nor a label at the time of the backup, but may have added some since.
  expect(await enter('/otherincome', { Pay: 30, SettleAccountID: cash?.SettleAccountID })).toBe(1001)
  expect(await enter('/customer/customerlabelpost', { LabelName: '熟客' })).toBe(1001)
  expect(await enter('/customer', { Name: '新顾客' })).toBe(customer + 1001)

  restart()
  expect([await book(), await spend()]).toEqual([first, 1003])
  restart({ isRestored: true })
  expect(await book()).not.toBe(first)
  expect([await spend(), await enter('/otherincome', { Pay: 30, SettleAccountID: cash?.SettleAccountID })]).toEqual([2004, 2002])
})
