import { expect, test } from 'vitest'
import { mergeLabelIDs } from './customer.ts'

test.each([
  ['one adds label 2, the other label 3', '1,2,3', '1,2', '1', '1,3'],
  ['one adds label 2, the other removes label 1', '2', '1,2', '1', ''],
  ['both remove label 1', '', '', '1', ''],
  ['both add label 2', '1,2', '1,2', '1', '2,1'],
  ['one replaces label 1 by 3, the other changes nothing', '3', '3', '1', '1'],
])('if two people edit a customer with label 1 at the same time, and %s, the customer then has the labels "%s"', (_, merged, latest, shown, selected) =>
  expect(mergeLabelIDs(latest, shown, selected)).toBe(merged))
