import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import { allGoods } from './categories.ts'
import { searchGoods } from './goodsList.ts'

const namesOf = (goods: readonly Product[]) => goods.map(({ ProductName, Spec }) => ProductName + (Spec ?? '')).join()

test('search results are sorted by initials, then by name, then the newest first, whatever the order of the list', () => {
  const goods = ([[1, '大米', 'DM', '10kg'], [4, '大麦', 'DM', ''], [2, '冬瓜', 'DG', ''], [3, '大米', 'DM', '5kg']] as const)
    .map(([ProductID, ProductName, Initials, Spec]) => ({ ProductID, ProductName, Initials, Spec, ProductNumber: '' }) as Product)
  for (const rows of [goods, goods.toReversed()]) {
    expect(namesOf(searchGoods(rows, { search: 'd', category: allGoods }, [], []))).toBe('冬瓜,大米5kg,大米10kg,大麦')
  }
})

test('a search for a product\'s whole number shows this product before those whose bar code begins with it', () => {
  const goods = ([['阿胶', 'AJ', '', '6901028'], ['芝麻', 'ZM', 'B690', ''], ['枣', 'Z', '690', '']] as const)
    .map(([ProductName, Initials, ProductNumber, BarCode]) => ({ ProductName, Initials, ProductNumber, BarCode }) as Product)
  const found = (search: string) => namesOf(searchGoods(goods, { search, category: allGoods }, [], []))
  expect([found('690'), found('b690'), found('69')]).toEqual(['枣,阿胶,芝麻', '芝麻', '阿胶,枣,芝麻'])
})
