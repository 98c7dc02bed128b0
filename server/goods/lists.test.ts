import { DatabaseSync } from 'node:sqlite'
import { expect, test, vi } from 'vitest'
import { startTestStore } from '#server/testing/testStore.ts'

test('the list of products finds the last purchase of each by its product, also before SQLite has measured the tables', async () => {
  const prepared = vi.spyOn(DatabaseSync.prototype, 'prepare')
  const { api, db } = startTestStore()
  await api('POST', '/product/warehouse/list/page', {})
  const plan = prepared.mock.calls.filter(([sql]) => sql.includes('LastPaid'))
    .flatMap(([sql]) => db.all<{ detail: string }>(`explain query plan ${sql}`).map(({ detail }) => detail))
  expect(plan.filter(step => /SEARCH (bought|purchaseorder) /.test(step)))
    .toEqual(['SEARCH bought USING INDEX purchaseorderproductProduct (StoreID=? AND ProductID=?)'])
})
