import { expect, it } from 'vitest'
import type { PagedList } from '#src/app/pagedList.ts'
import type { Listed } from './documentList.ts'
import { claimRange } from './lists/claims.ts'
import { numberIn } from './lists/queries.ts'
import { shownLabels, soughtSale } from './lists/sales.ts'
import { patch } from './patch.ts'

it.each([
  ['张三', 0, { selectTypeID: 1, OrderID: 0, Name: '张三' }],
  ['123', 0, { selectTypeID: 1, OrderID: 0, Name: '123' }],
  ['123', 1, { selectTypeID: '', OrderID: 123, Name: '' }],
  ['XSD123', 1, { selectTypeID: '', OrderID: 0, Name: 'XSD123' }],
  ['五楼', 5, { selectTypeID: 5, OrderID: 0, Name: '五楼' }],
])('looks for %s in search field %i', (text, field, asked) => {
  expect(soughtSale({ text, field })).toEqual(asked)
})

it.each([['', 0], ['12', 12], ['PDD12', 12], ['米', -1]])('reads the number in "%s"', (text, number) => {
  expect(numberIn(text)).toBe(number)
})

it.each([
  [',1,6', 0, [1, 6]],
  [',1,6', 1, [1, 2]],
  [',16', 1, [16]],
  ['', 1, []],
] as const)('a sale with the labels "%s", settled: %i', (LabelID, IsRepayment, labels) => {
  expect(shownLabels({ LabelID, IsRepayment })).toEqual(labels)
})

it('asks for claims of any day until a range is chosen', () => {
  expect(claimRange({ startDate: '', endDate: '' })).toEqual({ Start: 0, End: 0 })
  expect(claimRange({ startDate: '2024-03-01', endDate: '2024-03-15' })).toEqual({ Start: 1709251200, End: 1710518400 })
})

it('corrects the sums with the row that changed, and takes a deleted one out of them', () => {
  const row = (id: number, amount: number, group: string, day: Listed['day']): Listed => ({ id, amount, group, day, title: '', notes: [], open: () => {}, changed: () => row(id, 50, group, undefined) })
  const today = { Day: '05-03', Count: 2, Sum: 125 }
  const yesterday = { Day: '05-02', Count: 1, Sum: 30 }
  const list: Pick<PagedList<Listed>, 'rows' | 'answer' | 'replace' | 'remove'> = {
    rows: [row(1, 80, '05-03', today), row(2, 45, '05-03', today), row(3, 30, '05-02', yesterday)],
    answer: { ret: 200, Sum: 155 },
    replace: now => { list.rows = list.rows.map(old => old.id === now.id ? now : old) },
    remove: gone => { list.rows = list.rows.filter(({ id }) => id !== gone.id) },
  }
  const read = () => [list.answer.Sum, ...list.rows.map(({ amount, day }) => `${amount} of ${day?.Count}: ${day?.Sum}`)]
  const second = () => list.rows[1] as Listed
  patch(list, second(), second().changed({}))
  expect(read()).toEqual([160, '80 of 2: 130', '50 of 2: 130', '30 of 1: 30'])
  patch(list, second())
  expect(read()).toEqual([110, '80 of 1: 80', '30 of 1: 30'])
})
