/*
 * Checks periods, formats, time zones and the limits for reports against a faked clock, so that
 * "today" is a fixed day. Most tests set the day first and then call the functions, which read it
 * through `serverNow`. The shop's time zone is kept in a variable of `dates.ts` and outlives a
 * test: whoever sets it must set it back to an empty text at the end. The phone's own zone is
 * changed through the variable TZ.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  calculateDate, checkDate, dateFormat, setShopTimeZone, formatTime, getAssignMonth, getAssignYear, getlastWeek, getMonthDays, getQuarter,
  getThisWeek, getTimeDiff, gettTime, addMonths, timeToString, timeToYYYYMMDD, transDate,
} from './dates.ts'

/**
 * Without a "Z" the text is local time, so the day is the same in whatever zone the tests run. The
 * one-digit hour, minute and second show whether zeros are added.
 */
const setToday = (day: string) => vi.setSystemTime(new Date(`${day}T09:05:07`))

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  // Gives TZ its former value back, even if the test that changed it has failed.
  vi.unstubAllEnvs()
})

// The periods are functions because the table is built before `setToday` runs. Several days are at
// the end of a month: one month back from 2024-05-31 would be April 31, which rolls over to May 1,
// so months must be counted from their first day. 2024-05-12 is a Sunday, the last day of its
// week, and 2024-05-13 a Monday, so that week has only one day so far.
test.each([
  ['2024-05-31', 'last month', '2024-04-01', '2024-04-30', () => getAssignMonth('', 2)],
  ['2024-05-31', 'the month before last', '2024-03-01', '2024-03-31', () => getAssignMonth('', '3')],
  ['2024-03-31', 'last month', '2024-02-01', '2024-02-29', () => getAssignMonth('', 2)],
  ['2024-01-15', 'the month before last', '2023-11-01', '2023-11-30', () => getAssignMonth('', 3)],
  ['2024-05-10', 'from the first of this month until a later day', '2024-05-01', '2024-05-10', () => getAssignMonth(new Date(2024, 4, 20))],
  ['2024-05-10', 'from the first of the month until 2024-04-20', '2024-04-01', '2024-04-20', () => getAssignMonth('2024-04-20')],
  ['2024-05-10', 'from the first of the month until 2023-05-31', '2023-05-01', '2023-05-31', () => getAssignMonth('2023-05-31')],
  ['2024-01-15', 'last quarter', '2023-10-01', '2023-12-31', () => getQuarter(2)],
  ['2024-10-31', 'this quarter', '2024-10-01', '2024-12-31', () => getQuarter()],
  ['2024-10-31', 'last quarter', '2024-07-01', '2024-09-30', () => getQuarter(2)],
  ['2024-05-12', 'this week', '2024-05-06', '2024-05-12', getThisWeek],
  ['2024-05-12', 'last week', '2024-04-29', '2024-05-05', getlastWeek],
  ['2024-05-13', 'this week', '2024-05-13', '2024-05-13', getThisWeek],
  ['2024-05-13', 'the year 2023', '2023-01-01', '2023-12-31', () => getAssignYear(2023)],
])('if today is %s, the period "%s" is from %s to %s', (day, _, startDate, endDate, range) => {
  setToday(day)
  expect(range()).toEqual({ startDate, endDate })
})

test('if no time zone is set for the shop, dates are calculated and formatted in the phone\'s time zone', () => {
  setToday('2024-05-31')
  // Day 0 counts as missing and gives today. Month index 12 rolls over into January of the next
  // year.
  expect([calculateDate(), calculateDate(0), calculateDate(1, 3, 2024), calculateDate(1, 12, 2024)])
    .toEqual(['2024-05-31', '2024-05-31', '2024-04-01', '2025-01-01'])
  expect([transDate('2024-02-03T23:59:59'), transDate(), transDate('', '/')]).toEqual(['2024-02-03 09:05:07', '2024-05-31', '2024/05/31'])
  expect([getMonthDays(2024, 1), getMonthDays(2023, 1), getMonthDays(2024, 11)]).toEqual([29, 28, 31])
  expect(dateFormat(new Date(), 'yy/M-dd hh:m q')).toBe('24/5-31 09:5 2')
  // Numbers below 1e10 are taken for seconds, so both calls mean the same moment.
  expect(timeToYYYYMMDD(Date.now() / 1000)).toBe(timeToYYYYMMDD(Date.now()))
  expect([timeToString('2024-05-03'), timeToString(0)]).toEqual([{ date: '2024-05-03', time: '00:00:00' }, undefined])
})

// These zones are 14 hours ahead of UTC and 11 hours behind it, so one moment falls on two
// different days.
test.each([
  ['Pacific/Kiritimati', '2024-06-01 02:05:07', '2024-06-01'],
  ['Pacific/Pago_Pago', '2024-05-31 01:05:07', '2024-05-31'],
])('if the shop is in the time zone %s, a phone elsewhere shows 2024-05-31 12:05:07 UTC as %s', (zone, time, day) => {
  vi.setSystemTime('2024-05-31T12:05:07Z')
  setShopTimeZone(zone)
  expect([formatTime(), transDate(), timeToYYYYMMDD(Date.now() / 1000), timeToString(Date.now())?.date]).toEqual([time, day, day, day])
  expect(getAssignMonth(new Date())).toEqual({ startDate: `${day.slice(0, 7)}-01`, endDate: day })
  expect(gettTime(time)).toBe(Date.now())
  setShopTimeZone('')
})

test('a phone abroad converts times to the shop\'s time zone and back without errors when summer time begins or ends in either place', () => {
  const formatAndParse = (zone: string, moments: string[]) => {
    setShopTimeZone(zone)
    return moments.map(moment => {
      const time = formatTime(new Date(moment))
      // Both texts are cut to month, day, hour and minute, such as "03-29 02:30".
      return [time.slice(5, 16), new Date(gettTime(time)).toISOString().slice(5, 16)]
    })
  }
  vi.stubEnv('TZ', 'Europe/Berlin')
  // In Berlin, 02:30 doesn't exist on 2026-03-29 and comes twice on 2026-10-25. The shop's clock
  // shows just these times, so they would shift if they were stored as the phone's local time.
  const abroad = formatAndParse('Asia/Ho_Chi_Minh', ['2026-03-28T17:00Z', '2026-03-28T19:30Z', '2026-03-29T01:30Z', '2026-10-24T19:30Z'])
  vi.stubEnv('TZ', 'Asia/Shanghai')
  // For 01:30 on March 29, the first pass of `gettTime` uses the offset at 01:30 UTC, already two
  // hours, and gets 23:30 UTC. There the offset is one hour, so the second pass gives the right
  // 00:30 UTC.
  const there = formatAndParse('Europe/Berlin', ['2026-03-29T00:30Z', '2026-03-29T01:30Z', '2026-10-25T02:30Z'])
  setShopTimeZone('')
  expect(abroad).toEqual([
    ['03-29 00:00', '03-28T17:00'], ['03-29 02:30', '03-28T19:30'], ['03-29 08:30', '03-29T01:30'], ['10-25 02:30', '10-24T19:30'],
  ])
  expect(there).toEqual([['03-29 01:30', '03-29T00:30'], ['03-29 03:30', '03-29T01:30'], ['10-25 03:30', '10-25T02:30']])
})

test('getTimeDiff rounds the difference between two times down to whole minutes, days or seconds, so -90 seconds are -2 minutes', () => {
  const [from, to] = ['2024-05-03 10:00:00', '2024-05-03T09:58:30']
  // -90 seconds are -1.5 minutes and a small part of a day below zero; rounding down gives -2 and
  // -1.
  expect([getTimeDiff(from, to), getTimeDiff(from, to, 'dd'), getTimeDiff(from, to, 'ss')]).toEqual([-2, -1, -90])
  expect(gettTime('no date')).toBeNaN()
})

// 2024 is a leap year, so 2024-01-01 to 2026-01-01 are 366 + 365 = 731 days. Months have six
// digits and days eight, which is how a mixed period is noticed. Month 13 gives NaN, and no
// comparison with NaN exceeds the limit.
test.each([
  ['that ends 731 days after its start is refused', '2024-01-01', '2026-01-01', '查询区间不能超过730天！'],
  ['that ends 730 days after its start is accepted', '2024-01-01', '2025-12-31', 0],
  ['that ends before its start is accepted', '2025-12-31', '2024-01-01', 0],
  ['that ends 24 months after its start is accepted', '202201', '202401', 0],
  ['that ends 25 months after its start is refused', '202201', '202402', '查询区间不能超过24个月！'],
  ['from a month to a day is refused', '2024-01', '2024-01-05', '开始日期与结束日期格式不一致！'],
  ['whose days are followed by a time is accepted', '2024-05-03T10:00:00', '2024-05-20 09:00:00', 0],
  ['whose first and last day don\'t exist is accepted', '20241301', '20991301', 0],
])('a report %s', (_, start, end, answer) => {
  expect(checkDate(start, end)).toBe(answer)
})

test('addMonths continues in the next year after December, and in the previous year before January', () => {
  // May has index 4, and 4 - 6 = -2 is November of the previous year.
  expect([addMonths('2026-12', 1), addMonths('2027-01', -1), addMonths('2026-05', -6)]).toEqual(['2027-01', '2026-12', '2025-11'])
})
