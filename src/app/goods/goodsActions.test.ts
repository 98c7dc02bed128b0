import { expect, test, vi } from 'vitest'
import { buy, countStock } from '#src/app/goods/goodsActions.ts'
import { fakeStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'

const { flour, sugar } = vi.hoisted(() => ({
  flour: { ProductID: 5, ProductName: '面粉', Amount: 10, UnitCost: 0, PurchaseCost: 12, Status: true },
  sugar: { ProductID: 6, ProductName: '糖', Amount: 0, PurchaseCost: 0, LastPaid: 17, Status: true },
}))

fakeStorage()
vi.mock('#src/runtime/dialogs.ts', () => ({ whileLoading: (_: string, work: () => unknown) => work() }))
vi.mock('#src/runtime/pages.ts', () => ({ navigateTo: () => {} }))
vi.mock('#src/app/goods/latestGoods.ts', () => ({
  fetchLatestGoods: async () => ({ ret: 200, Data: new Map([flour, sugar].map(goods => [goods.ProductID, goods])) }),
}))

test('a stock check that starts from goods values them as any other does, also before the first purchase', async () => {
  await countStock(flour)
  expect(storage.get('shoppingArr')).toMatchObject([{ ProductID: 5, depositCount: 10, realCount: 10, cost: 12 }])
})

test('goods without a purchase price are bought for what was paid for them last', async () => {
  await buy(sugar)
  expect(storage.get('shoppingArr')).toMatchObject([{ ProductID: 6, price: 17 }])
})
