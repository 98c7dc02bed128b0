/*
 * Runs a table of cases through `rolejudge`: owners and managers pass whatever their list says,
 * while others depend on the lookup in `roleStr`.
 */
import { expect, test } from 'vitest'
import { Right, rolejudge } from './rights.ts'

// Roles and rights come both as numbers and as strings, since `rolejudge` compares them after
// `Number()`.
test.each([
  ['an owner has every right', 1, false, '', Right.sell, true],
  ['an owner passes the check for owners and managers', '1', false, '', undefined, true],
  ['a manager has every right', 2, true, '', Right.sell, true],
  ['an employee has a right that is in their list', 2, false, '16,17', '16', true],
  ['an employee with right 16 doesn\'t have right 6', 2, false, '16,17', 6, false],
  ['an employee without a list of rights has none', 2, false, undefined, Right.sell, false],
  ['an employee doesn\'t pass the check for owners and managers', 2, false, '0,16', undefined, false],
  ['an employee never has right 0, even if it is in their list', 2, false, '0,16', 0, false],
])('%s', (_, role, isMaster, roleStr, number, may) => {
  // `toBe` demands a real boolean: without a list the lookup yields undefined, which `rolejudge`
  // must turn into false.
  expect(rolejudge(role, isMaster, roleStr, number)).toBe(may)
})
