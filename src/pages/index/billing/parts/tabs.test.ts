import { expect, test } from 'vitest'
import { firstButton, firstTab } from './tabs.ts'

test.each([
  ['only purchase returns', 1, 2, [19, 21]],
  ['sales, but has no right for one of its buttons,', 0, 1, [15]],
  ['other expenses', 3, 1, [25]],
  ['only reservations', undefined, 1, [47, 51]],
  ['no documents', undefined, 1, []],
])('the billing page of a person who may enter %s opens with tab %s and button %i', (_, tab, button, rights) => {
  const may = (right: number) => rights.includes(right)
  const hover = firstTab(may)
  expect([hover, firstButton(hover, may)]).toEqual([tab, button])
})
