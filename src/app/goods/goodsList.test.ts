import { expect, test } from 'vitest'
import type { Product } from '#model/goods.ts'
import { allGoods } from './categories.ts'
import { foundGoods } from './goodsList.ts'

test('goods whose number was typed whole come before those whose bar code begins with it', () => {
  const goods = ([['阿胶', 'AJ', '', '6901028'], ['芝麻', 'ZM', 'B690', ''], ['枣', 'Z', '690', '']] as const)
    .map(([ProductName, Initials, ProductNumber, BarCode]) => ({ ProductName, Initials, ProductNumber, BarCode }) as Product)
  const found = (search: string) => foundGoods(goods, { search, category: allGoods }, [], []).map(({ ProductName }) => ProductName).join()
  expect([found('690'), found('b690'), found('69')]).toEqual(['枣,阿胶,芝麻', '芝麻', '阿胶,枣,芝麻'])
})
