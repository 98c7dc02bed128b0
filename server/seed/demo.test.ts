import { expect, test } from 'vitest'
import { createDemoStoreWithHistory } from '#server/seed/demo.ts'
import { startTestStore } from '#server/testing/testStore.ts'

test.each([
  ['2026-03-31T00:01:00', '2026-03-31'],
  ['2025-05-31T16:20:00', '2025-05-31'],
])('a demo store created at %s has profitable sales every day until today, and no negative balance', async (now, today) => {
  const { db, services, StoreID } = startTestStore()
  await createDemoStoreWithHistory(db, services, { mobile: '13800138000', password: 'abc123' }, new Date(now))
  expect(db.all('select Account, ItemID from balance where StoreID <> ? and Units < 0', StoreID)).toEqual([])
  const sales = db.all<{ day: string }>(
    'select substr(OrderDate, 1, 10) as day from salesorder where OrderDate <= ? group by day having count(*) > 5 and sum(Profit) > 0',
    now,
  )
  expect(sales.at(-1)?.day).toBe(today)
  expect(sales.length).toBeGreaterThan(88)
  expect(db.get('select 1 from salesorder where OrderDate > ?', now)).toBeUndefined()
})
