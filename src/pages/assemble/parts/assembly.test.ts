/*
 * Exercises the pure helpers of an assembly on cart lines made from product components: first the
 * scaling by a recipe, then the checks that refuse a form.
 */
import { expect, test } from 'vitest'
import type { ProductComponent } from '#model/goods.ts'
import type { CartLine } from '#src/app/document/cart.ts'
import { assemblyRefusal, scaleToPieces, lineFromComponent } from './assembly.ts'

const part = (ChildProductID: number, Amount: number): ProductComponent =>
  ({ ProductComponentID: 0, ParentProductID: 9, ChildProductID, Amount, Desc: '', StoreID: 1, ProductName: '茶叶', UnitID: 1 })

test('assembling more pieces multiplies the quantities of their parts, but not those of products that were added by hand', () => {
  const lines = [part(1, 0.3), part(2, 2), part(3, 5)].map(lineFromComponent)
  // Product 3 isn't in the recipe, so it stays at 5. Rounding matters for the first part: plain
  // 0.3 * 3 gives 0.8999999999999999.
  expect(scaleToPieces(lines, [{ ProductID: 1, count: 0.3 }, { ProductID: 2, count: 2 }], 3).map(({ count }) => count)).toEqual([0.9, 6, 5])
})

test('an assembly is refused without parts, with the product as its own part, with quantity 0, or beyond the stock', () => {
  // `Amount` of a cart line is the stock, whereas that of a component becomes `count`.
  const line = (ProductID: number, count: number, Amount?: number): CartLine => ({ ...lineFromComponent(part(ProductID, count)), Amount })
  // Each case passes the checks that come before the one it is about.
  const refusals = [
    [[], [line(9, 1)]],
    [[line(1, 1, 5)], [line(1, 1)]],
    [[line(1, 1, 5)], [line(9, 0)]],
    [[line(1, 6, 5)], [line(9, 1)]],
    // The stock isn't known yet: only the server can refuse this.
    [[line(1, 6)], [line(9, 1)]],
  ].map(([used = [], made = []]) => assemblyRefusal({ used, made })?.text)
  expect(refusals).toEqual(['请至少添加一件货品', '原货品与新货品不能是相同的货品', '货品数量不能为0', '库存数量不足，当前库存为', undefined])
})
