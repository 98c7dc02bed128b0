import { reactive, watch } from 'vue'
import { expect, it, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { sendSubmission, newSubmission, restoreSubmissionAfterReload, type Submission } from './submission.ts'

it('a form that is refused at 9:00, and sent at 10:00 just before the app ends, keeps the time 10:00 when it is sent again', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const sent = reactive<Submission>(newSubmission())
  vi.setSystemTime('2026-12-29T09:00:00')
  await sendSubmission(sent, async () => ({ ret: -1 }))

  let kept: Submission = sent
  watch(() => sent.isOnItsWay, isOnItsWay => { if (isOnItsWay) kept = { ...sent } }, { flush: 'sync' })
  vi.setSystemTime('2026-12-29T10:00:00')
  void sendSubmission(sent, () => new Promise<Reply>(() => {}))
  vi.setSystemTime('2026-12-29T11:00:00')
  restoreSubmissionAfterReload(kept)
  await sendSubmission(kept, async () => ({ ret: 0 }))
  expect(kept.at).toContain('10:00:00')
})

it.each([
  ['then a refusal, gets the time of its next attempt', [['09:00', 0], ['10:00', -1], ['11:00', 201]], '29 11:00'],
  ['but no refusal, keeps the time of its first attempt', [['09:00', 0], ['11:00', 201]], '29 09:00'],
  ['then a refusal, then again no reply, keeps the time of its third attempt',
    [['09:00', 0], ['10:00', -1], ['11:00', 0], ['12:00', 201]], '29 11:00'],
  ['then a refusal, keeps the date of its first attempt when it is sent again after midnight', [['23:57', 0], ['23:58', -1], ['24:05', 201]], '29 23:57'],
] as const)('a form that got no reply, %s', async (_name, presses, at) => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const sent = newSubmission()
  let last = ''
  for (const [time, ret] of presses) {
    const [hour = 0, minute] = time.split(':').map(Number)
    vi.setSystemTime(new Date(2026, 11, 29, hour, minute))
    await sendSubmission(sent, async () => {
      last = sent.at ?? ''
      return { ret }
    })
  }
  expect(last).toBe(`2026-12-${at}:00`)
})
