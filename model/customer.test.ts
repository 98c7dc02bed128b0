import { expect, test } from 'vitest'
import { mergeLabelIDs } from './customer.ts'

test.each([
  ['one adds 2, the other 3', '1,2,3', '1,2', '1', '1,3'],
  ['one adds 2, the other removes 1', '2', '1,2', '1', ''],
  ['both remove 1', '', '', '1', ''],
  ['both add 2', '1,2', '1,2', '1', '2,1'],
  ['one replaces 1 by 3, the other changes nothing', '3', '3', '1', '1'],
])('two people edit a customer with label 1 at the same time: if %s, the labels are "%s"', (_, merged, latest, shown, selected) =>
  expect(mergeLabelIDs(latest, shown, selected)).toBe(merged))
