import { expect, test, vi } from 'vitest'
import { buy, countStock } from '#src/app/goods/goodsActions.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'
import { storage } from '#src/runtime/storage.ts'

const { flour, sugar } = vi.hoisted(() => ({
  flour: { ProductID: 5, ProductName: '面粉', Amount: 10, UnitCost: 0, PurchaseCost: 12, Status: true },
  sugar: { ProductID: 6, ProductName: '糖', Amount: 0, PurchaseCost: 0, LastPaid: 17, Status: true },
}))

stubLocalStorage()
vi.mock('#src/runtime/dialogs.ts', () => ({ whileLoading: (_: string, work: () => unknown) => work() }))
vi.mock('#src/runtime/pages.ts', () => ({ navigateTo: () => {} }))
vi.mock('#src/app/goods/latestGoods.ts', () => ({
  fetchLatestProducts: async () => ({ ret: 200, Data: new Map([flour, sugar].map(goods => [goods.ProductID, goods])) }),
}))

test('a stock check opened from a product\'s page values the product at its purchase price if it has no cost yet', async () => {
  await countStock(flour)
  expect(storage.get('shoppingArr')).toMatchObject([{ ProductID: 5, depositCount: 10, realCount: 10, cost: 12 }])
})

test('a purchase of a product without a purchase price uses the price that was paid last', async () => {
  await buy(sugar)
  expect(storage.get('shoppingArr')).toMatchObject([{ ProductID: 6, price: 17 }])
})
