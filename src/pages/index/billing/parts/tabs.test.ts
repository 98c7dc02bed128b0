import { expect, test } from 'vitest'
import { firstButton, firstTab } from './tabs.ts'

test.each([
  ['purchase returns if the user may enter nothing else', 1, 2, [19, 21]],
  ['the tab for sales if the user may see that tab, but enter none of its documents', 0, 1, [15]],
  ['other expenses if the user may enter nothing else', 3, 1, [25]],
  ['no open tab if the user may enter only reservations', undefined, 1, [47, 51]],
  ['no open tab if the user may enter no documents', undefined, 1, []],
])('the billing page begins with %s', (_, tab, button, rights) => {
  const may = (right: number) => rights.includes(right)
  const hover = firstTab(may)
  expect([hover, firstButton(hover, may)]).toEqual([tab, button])
})
