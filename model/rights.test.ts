import { expect, test } from 'vitest'
import { Right, rolejudge } from './rights.ts'

test.each([
  ['an owner without rights', 1, false, '', Right.sell, true],
  ['an owner, asked for owner or master', '1', false, '', undefined, true],
  ['a master', 2, true, '', Right.sell, true],
  ['staff who hold it', 2, false, '16,17', '16', true],
  ['staff who hold a longer number', 2, false, '16,17', 6, false],
  ['staff without rights', 2, false, undefined, Right.sell, false],
  ['staff, asked for owner or master', 2, false, '0,16', undefined, false],
  ['staff, asked for number 0', 2, false, '0,16', 0, false],
])('%s', (_, role, isMaster, roleStr, number, may) => {
  expect(rolejudge(role, isMaster, roleStr, number)).toBe(may)
})
