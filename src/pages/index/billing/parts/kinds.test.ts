/*
 * Checks which kind of document opens first for given rights. Each list becomes a predicate for
 * `firstTab` and `firstButton`, and `kindOf` turns their tab and button into a kind.
 */
import { expect, test } from 'vitest'
import { firstButton, firstTab, kindOf } from './kinds.ts'

test.each([
  ['purchase returns only', [19, 21], '采购退货'],
  ['sales without a kind of their own', [15], '销售出货'],
  ['expenses', [25], '其他支出'],
  ['reservations, which open on purpose only', [47, 51], undefined],
  ['nothing', [], undefined],
])('whoever may bill %s begins there', (_, rights, title) => {
  const may = (right: number) => rights.includes(right)
  const hover = firstTab(may)
  // The `?.` lets the rows that expect `undefined` pass when no kind is found.
  expect(kindOf(hover, firstButton(hover, may))?.title).toBe(title)
})
