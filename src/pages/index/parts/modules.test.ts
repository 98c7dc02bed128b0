import { expect, test } from 'vitest'
import { rolejudge } from '#model/rights.ts'
import { gridModules, allowedModules, sortChosenModules } from './modules.ts'

interface Person { role?: 1 | 2, isMaster?: boolean, rights?: string }

const offered = ({ role = 2, isMaster = false, rights = '' }: Person) =>
  allowedModules(isMaster, right => rolejudge(role, isMaster, rights, right))

const all = '1,2,3,4,5,6,7,8,9,10,11,13,14,15,16,17'

test.each<[string, Person, string | undefined, boolean, number[]]>([
  ['the choice "10" shows link 10, but not link 1', {}, '10', false, [10, 12]],
  ['an employee without rights sees the links that need none', {}, all, true, [1, 7, 10, 12, 13, 14, 15, 16, 17]],
  ['the link to the profit needs both rights for statistics', { rights: '36,38' }, '4,5', false, [12]],
  ['an employee with rights also sees the links that need these', { rights: '26,47,36,33' }, all, false, [1, 2, 3, 4, 7, 10, 12, 13, 16, 17]],
  ['an owner who isn\'t a manager sees no links that are for managers only', { role: 1 }, all, false, [1, 2, 3, 4, 5, 7, 10, 12, 13, 16, 17]],
  ['a manager who has never chosen links sees the default ones', { isMaster: true }, '', true, [1, 2, 3, 4, 5, 7, 8, 9, 10, 11, 12]],
  ['unknown ids are ignored', { isMaster: true }, '6,99', true, [12]],
])('on the home screen\'s grid, %s', (_name, person, homePage, stockDocuments, shown) => {
  expect(gridModules(offered(person), homePage, stockDocuments).map(({ id }) => id)).toEqual(shown)
})

test('links for the home screen\'s grid are saved in the order of the grid, not in the order in which they were chosen', () => {
  expect(sortChosenModules([10, 1, 4, 2, 6, 12])).toEqual([1, 2, 4, 10])
})
