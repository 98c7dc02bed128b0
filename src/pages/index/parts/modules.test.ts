import { expect, test } from 'vitest'
import { rolejudge } from '#model/rights.ts'
import { gridModules, offeredModules, sortChoice } from './modules.ts'

interface Person { role?: 1 | 2, isMaster?: boolean, rights?: string }

const offered = ({ role = 2, isMaster = false, rights = '' }: Person) =>
  offeredModules(isMaster, right => rolejudge(role, isMaster, rights, right))

const all = '1,2,3,4,5,6,7,8,9,10,11,13,14,15,16,17'

test.each<[string, Person, string | undefined, boolean, number[]]>([
  ['a choice of 10 does not choose 1', {}, '10', false, [10, 12]],
  ['staff without rights', {}, all, true, [1, 7, 10, 12, 13, 14, 15, 16, 17]],
  ['profit needs both statistics rights', { rights: '36,38' }, '4,5', false, [12]],
  ['staff with their rights', { rights: '26,47,36,33' }, all, false, [1, 2, 3, 4, 7, 10, 12, 13, 16, 17]],
  ['an owner who is no master', { role: 1 }, all, false, [1, 2, 3, 4, 5, 7, 10, 12, 13, 16, 17]],
  ['a master who never chose', { isMaster: true }, '', true, [1, 2, 3, 4, 5, 7, 8, 9, 10, 11, 12]],
  ['numbers that name nothing', { isMaster: true }, '6,99', true, [12]],
])('the grid: %s', (_name, person, homePage, stockDocuments, shown) => {
  expect(gridModules(offered(person), homePage, stockDocuments).map(({ id }) => id)).toEqual(shown)
})

test('a choice is saved in the order of the grid, with what the person can no longer see', () => {
  expect(sortChoice([10, 1, 4, 2, 6, 12])).toEqual([1, 2, 4, 10])
})
