/*
 * Checks which names `goodsRefusal` accepts, and what `goodsToSend` changes in a product before it
 * goes to the server.
 */
import { expect, test } from 'vitest'
import { goodsToSend, goodsRefusal, newGoods, safetyStockText } from './goods.ts'

test.each([
  ['without a name is refused', { ProductName: '  ' }, '请输入货品名称'],
  ['with a symbol in its name is refused', { ProductName: '©' }, '不能输入特殊字符'],
  ['with a name of 31 characters is refused', { ProductName: '米'.repeat(31) }, '货品名称不能超过30位'],
  ['with a name of 30 characters and spaces around it is accepted', { ProductName: ` ${'米'.repeat(30)} `, unitName: 'thùng' }, undefined],
])('a product %s', (_, typed, refusal) => {
  // Each case lays its fields over an empty product. The name of 30 characters passes with its
  // spaces because it is trimmed before it is measured.
  expect(goodsRefusal({ ...newGoods(), ...typed })).toBe(refusal)
})

test('a product without stock tracking is sent without stock figures, but with its purchase price', () => {
  const typed = { ...newGoods(), ProductName: ' 送货 ', Amount: 3, MinStock: 1, MaxStock: 9.456, PurchaseCost: 5, RetailPrice: 10 }
  // The upper bound 9.456 is shown with two decimals, as 9.46.
  expect(safetyStockText(typed)).toBe('1-9.46')
  // The empty code becomes SH, the initials of the trimmed name.
  expect(goodsToSend({ ...typed, IsZeroStock: 1 })).toMatchObject({
    ProductName: '送货', Code: 'SH', Amount: 0, MinStock: 0, MaxStock: 0, PurchaseCost: 5, RetailPrice: 10,
  })
  expect(goodsToSend(typed)).toMatchObject({ Amount: 3, MinStock: 1, PurchaseCost: 5 })
})
