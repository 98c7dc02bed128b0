import { expect, test } from 'vitest'
import { mergeLabelIDs } from './customer.ts'

test.each([
  ['1,2', '1', '1,3', '1,2,3'],
  ['1,2', '1', '', '2'],
  // Both people removed the same label, or both added it.
  ['', '1', '', ''],
  ['1,2', '1', '2,1', '1,2'],
  ['3', '1', '1', '3'],
])('the labels %o, changed by a second person from %o to %o, are merged to %o', (latest, shown, typed, merged) =>
  expect(mergeLabelIDs(latest, shown, typed)).toBe(merged))
