import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { newSubmission, restoreSubmissionAfterReload } from '#src/runtime/submission.ts'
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
  ['asked if December is selected in January without changing the year', '2027-12-31', undefined, {}, 1],
  ['asked for a date more than a week ahead', '2027-01-10', undefined, {}, 1],
  ['not asked for a date up to a week ahead', '2027-01-09', undefined, {}, 0],
  ['not asked if a correction keeps the date', '2027-12-31', '2027-12-31 18:00:00', {}, 0],
  ['asked if a correction changes the date', '2027-12-31', '2026-12-31 18:00:00', {}, 1],
  ['not asked if the form may be saved already', '2027-12-31', undefined, { isUnanswered: true }, 0],
])('the question about a date in the future is %s', async (_name, date, before, how, times) => {
  asked.length = 0
  expect(await confirmFutureDate({ ...newSubmission(), ...how }, date, before)).toBe(true)
  expect(asked).toHaveLength(times)
})

it('the question about a date in the future is asked until the user agrees, and again only if the date or the form changes', async () => {
  asked.length = 0
  const sent = newSubmission()
  answer = false
  expect(await confirmFutureDate(sent, '2027-12-31')).toBe(false)
  answer = true
  for (const day of ['2027-12-31', '2027-12-31', '2027-11-30']) expect(await confirmFutureDate(sent, day)).toBe(true)
  restoreSubmissionAfterReload(sent)
  await confirmFutureDate(sent, '2027-11-30')
  await confirmFutureDate(newSubmission(), '2027-11-30')
  expect(asked).toEqual(['2027-12-31', '2027-12-31', '2027-11-30', '2027-11-30'])
})
