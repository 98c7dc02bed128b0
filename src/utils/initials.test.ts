import { expect, test } from 'vitest'
import { groupByInitial, initials, queryFilter } from './initials.ts'

const staff = ['张三', '重庆火锅', 'zs商行', '7天超市', '单小明', 'كېرىم'].map(name => ({ name }))

test.each([
  ['重庆火锅', 'CQHG'],
  ['阿八擦大鹅发嘎哈鸡咖拉妈拿哦怕七然撒他挖西呀杂', 'ABCDEFGHJKLMNOPQRSTWXYZ'],
  ['奥布错堆二富过货军阔落木诺欧普群若所拖雾寻云做', 'ABCDEFGHJKLMNOPQRSTWXYZ'],
  ['A4纸 😀', 'A4Z 😀'],
])('the pinyin initials of %s are %s', (text, letters) => {
  expect(initials(text)).toBe(letters)
})

test.each([
  ['zs', ['张三', 'zs商行']],
  ['张', ['张三']],
  ['dxm', ['单小明']],
  ['SXM', ['单小明']],
  ['cqhgx', []],
  ['کېریم', ['كېرىم']],
  ['', staff.map(({ name }) => name)],
])('the search for "%s", a part of a name or its pinyin initials, finds the names %j', (search, names) => {
  expect(queryFilter(staff, search).map(({ name }) => name)).toEqual(names)
})

test('names are grouped by their Latin or pinyin initial; names without one come first, under "#"', () => {
  expect(groupByInitial(staff, 'name').map(({ tag, textArray }) => tag + textArray.length)).toEqual(['#2', 'C1', 'D1', 'Z2'])
})
