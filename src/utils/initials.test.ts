/*
 * Checks the initials of Chinese names and the search and grouping built on them, mostly with one
 * list of staff.
 */
import { expect, test } from 'vitest'
import { groupByInitial, initials, queryFilter } from './initials.ts'

const staff = ['张三', '重庆火锅', 'zs商行', '7天超市', '单小明', 'كېرىم'].map(name => ({ name }))

// No pinyin syllable begins with I, U or V, so these letters are absent. Characters that aren't
// Chinese stay as they are.
test.each([
  ['重庆火锅', 'CQHG'],
  ['阿八擦大鹅发嘎哈鸡咖拉妈拿哦怕七然撒他挖西呀杂', 'ABCDEFGHJKLMNOPQRSTWXYZ'],
  ['奥布错堆二富过货军阔落木诺欧普群若所拖雾寻云做', 'ABCDEFGHJKLMNOPQRSTWXYZ'],
  ['A4纸 😀', 'A4Z 😀'],
])('the pinyin initials of %s are %s', (text, letters) => {
  expect(initials(text)).toBe(letters)
})

// 单 has two readings, and a search may use either one.
test.each([
  ['zs', 'names with these Latin letters or pinyin initials', ['张三', 'zs商行']],
  ['张', 'names that contain this character', ['张三']],
  ['dxm', '单小明, since 单 can be read as dan', ['单小明']],
  ['SXM', '单小明, since 单 can be read as shan', ['单小明']],
  ['cqhgx', 'nothing, since 重庆火锅 has only the initials CQHG', []],
  ['کېریم', 'the Uyghur name كېرىم, although it is typed with other characters for the same letters', ['كېرىم']],
  ['', 'all names', staff.map(({ name }) => name)],
])('a search for "%s" finds %s', (search, _, names) => {
  expect(queryFilter(staff, search).map(({ name }) => name)).toEqual(names)
})

test('names are grouped by their Latin or pinyin initial; names without one come first, under "#"', () => {
  // "#" holds 7天超市 and the Uyghur name. 单小明 is listed once, under D, although a search with S
  // finds it too.
  expect(groupByInitial(staff, 'name').map(({ tag, textArray }) => tag + textArray.length)).toEqual(['#2', 'C1', 'D1', 'Z2'])
})
