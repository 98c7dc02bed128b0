import { expect, test } from 'vitest'
import { firstButton, firstTab } from './tabs.ts'

test.each([
  ['purchase returns only', [19, 21], 1, 2],
  ['sales without a kind of their own', [15], 0, 1],
  ['expenses', [25], 3, 1],
  ['reservations, which open on purpose only', [47, 51], undefined, 1],
  ['nothing', [], undefined, 1],
])('whoever may bill %s begins there', (_, rights, tab, button) => {
  const may = (right: number) => rights.includes(right)
  const hover = firstTab(may)
  expect([hover, firstButton(hover, may)]).toEqual([tab, button])
})
