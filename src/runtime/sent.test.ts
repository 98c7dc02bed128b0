import { reactive, watch } from 'vue'
import { expect, it, vi } from 'vitest'
import type { Reply } from '#model/reply.ts'
import { deliver, newSent, resumeSent, type Sent } from './sent.ts'

it('a form that was refused goes out with its own time, also if the app ends right then', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const sent = reactive<Sent>(newSent())
  vi.setSystemTime('2026-12-29T09:00:00')
  await deliver(sent, async () => ({ ret: -1 }))

  let kept: Sent = sent
  watch(() => sent.isOnItsWay, isOnItsWay => { if (isOnItsWay) kept = { ...sent } }, { flush: 'sync' })
  vi.setSystemTime('2026-12-29T10:00:00')
  void deliver(sent, () => new Promise<Reply>(() => {}))
  vi.setSystemTime('2026-12-29T11:00:00')
  resumeSent(kept)
  await deliver(kept, async () => ({ ret: 0 }))
  expect(kept.at).toContain('10:00:00')
})
