import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { newSubmission, resumeSubmission } from '#src/runtime/submission.ts'
import { confirmFutureDate } from './confirmFutureDate.ts'

const asked: string[] = []
let answer = true
vi.mock('#src/runtime/dialogs.ts', () => ({
  showModal: async ({ content }: { content: string }) => { asked.push(content.replaceAll('\u2060', '')); return answer },
}))
vi.mock('#src/app/language.ts', () => ({ fillTxt: (_text: string, day: string) => day }))
beforeEach(() => { vi.useFakeTimers({ now: new Date('2027-01-02T09:00:00') }) })
afterEach(() => { vi.useRealTimers() })

it.each([
  ['yesterday, with last year\'s day and this year', '2027-12-31', undefined, {}, 1],
  ['a day more than a week ahead', '2027-01-10', undefined, {}, 1],
  ['a day a week ahead', '2027-01-09', undefined, {}, 0],
  ['a correction that leaves the day', '2027-12-31', '2027-12-31 18:00:00', {}, 0],
  ['a correction that moves the day', '2027-12-31', '2026-12-31 18:00:00', {}, 1],
  ['a form that may be saved already', '2027-12-31', undefined, { isUnanswered: true }, 0],
])('asks as often as it has to about %s', async (_name, date, before, how, times) => {
  asked.length = 0
  expect(await confirmFutureDate({ ...newSubmission(), ...how }, date, before)).toBe(true)
  expect(asked).toHaveLength(times)
})

it('asks until somebody agrees, and then only about another day, or on another form', async () => {
  asked.length = 0
  const sent = newSubmission()
  answer = false
  expect(await confirmFutureDate(sent, '2027-12-31')).toBe(false)
  answer = true
  for (const day of ['2027-12-31', '2027-12-31', '2027-11-30']) expect(await confirmFutureDate(sent, day)).toBe(true)
  resumeSubmission(sent)
  await confirmFutureDate(sent, '2027-11-30')
  await confirmFutureDate(newSubmission(), '2027-11-30')
  expect(asked).toEqual(['2027-12-31', '2027-12-31', '2027-11-30', '2027-11-30'])
})
