import { expect, test } from 'vitest'
import { mergeLabelIDs } from './customer.ts'

test.each([
  ['1,2', '1', '1,3', '1,2,3'],
  ['1,2', '1', '', '2'],
  // Both people removed the same label, or both added it.
  ['', '1', '', ''],
  ['1,2', '1', '2,1', '1,2'],
  ['3', '1', '1', '3'],
])('of the labels %o, which one person saw as %o and left as %o, %o stay', (today, shown, typed, both) =>
  expect(mergeLabelIDs(today, shown, typed)).toBe(both))
