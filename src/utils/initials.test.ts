import { expect, test } from 'vitest'
import { groupByInitial, initials, queryFilter } from './initials.ts'

test('names are found and grouped by their pinyin initials', () => {
  const customers = ['张三', '重庆火锅', 'zs商行', '7天超市', '曾小明'].map(Name => ({ Name }))
  const found = (search: string) => queryFilter(customers, ['Name'], search).map(({ Name }) => Name)
  expect(initials('重庆火锅')).toBe('CQHG')
  expect([found('zs'), found('张'), found('zxm'), found('').length]).toEqual([['张三', 'zs商行'], ['张三'], ['曾小明'], 5])
  expect(groupByInitial(customers, 'Name').map(({ tag, textArray }) => tag + textArray.length)).toEqual(['#1', 'C1', 'Z3'])
})
