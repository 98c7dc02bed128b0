import { expect, test } from 'vitest'
import { documentDate, ids, longText, money, dateRange, parseDateTime, stamp, text, requiredText } from '#server/requests/fields.ts'

test.each([
  ['2024-05-03', '2024-05-03'],
  ['2024/5/3 9:05', '2024-05-03T09:05:00'],
  ['2024-05-03T23:59:59', '2024-05-03T23:59:59'],
  [20240503, '2024-05-03'],
  ['202405', '2024-05'],
  [1714700000, stamp(new Date(1714700000000))],
  ['2024-05-03T10:00:00.000Z', stamp(new Date('2024-05-03T10:00:00Z'))],
  [0, ''],
  ['', ''],
  ['gestern', undefined],
  ['2024-13-01', undefined],
  [20240231, '2024-02-31'],
])('a date that is sent as %j is read as %j', (value, moment) => {
  expect(parseDateTime(value)).toBe(moment)
})

test.each([
  ['2024-05-01', '2024-05-03', '2024-05-03T23:59:59'],
  ['2024-05', '2024-05', '2024-05-31T23:59:59'],
  // The app also sends the last day as the time at which it begins.
  ['', '2024-05-31T00:00:00', '2024-05-31T23:59:59'],
  ['', '', '9999-12-31T23:59:59'],
])('a date range from "%s" to "%s" ends at %s', (start, end, to) => {
  expect(dateRange(start, end).to).toBe(to)
})

test.each([
  ['12.345', 12.35],
  ['', 0],
  [6901234567892, undefined],
  ['1e308', undefined],
  ['NaN', undefined],
  [[5], undefined],
])('an amount of money that is sent as %j is read as %j', (sent, amount) => {
  expect(money.safeParse(sent).data).toBe(amount)
})

test.each([
  ['a name copied from a web page', '\u2067ئالما 1-\u2060دەرىجىلىك\u2069', 'ئالما 1-دەرىجىلىك'],
  ['a name copied from a chat', '\ufeff八\u200d宝\u00ad粥\u200b', '八宝粥'],
  ['a bar code copied from a chat', '\u202d6901234567892\u202c', '6901234567892'],
  ['a form as JSON', JSON.stringify({ name: '\u200eTrà\u200f', size: 2 }), '{"name":"Trà","size":2}'],
  ['except those that join emojis or letters', '👨‍👩‍👧 می‌خواهم ❤️', '👨‍👩‍👧 می‌خواهم ❤️'],
  ['a text of nothing else becomes empty', '\u2066\u200e\u2069', ''],
])('invisible characters are removed from texts: %s', (_, sent, read) => {
  for (const kind of [text, longText, requiredText]) expect(kind.parse(sent)).toBe(read)
})

test('a document\'s date is refused if the day doesn\'t exist, such as 29 February 2027', () => {
  expect(documentDate('2028-02-29', new Date())).toBe('2028-02-29T00:00:00')
  for (const day of ['2027-02-29', '2027-04-31T10:00:00', '2027-02']) expect(() => documentDate(day, new Date())).toThrow('这个日期不存在')
})

test('a list of IDs with the same ID a thousand times is read as one ID', () => {
  expect(ids.parse(`7,${'1,'.repeat(999)}`)).toEqual([7, 1])
})
