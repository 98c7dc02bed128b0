import type { IncomingHttpHeaders } from 'node:http'
import { requestExpired } from '#model/requestExpired.ts'
import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { refuse } from '#server/requests/replies.ts'

/** Nothing was saved. A phone that is still waiting for its reply tries again, and uses the server's time from this refusal. */
export const refuseLateRequest = () => refuse('网络异常，请稍后再试', requestExpired)

/** In minutes: the clocks of phone and server may differ by one second. */
const clockTolerance = 1 / 60

/**
 * Returns when the phone sent the request; empty if the phone doesn't say. Refuses a request whose phone has stopped
 * waiting: the user has moved on. Also refuses one with a time in the future: that phone doesn't know the server's clock
 * yet.
 */
export const requireValidSendTime = (db: Db, { sent, until }: IncomingHttpHeaders) => {
  if (!sent || !until) return ''
  const minutesAgo = (Date.now() - Number(sent)) / 60_000
  const isValid = minutesAgo > -clockTolerance && minutesAgo < minutesPerDay && Date.now() <= Number(until)
  // The machine's clock may be changed at any time, so stored times come from `steadyTime`.
  return isValid ? steadyTime(db, minutesAgo) : refuseLateRequest()
}

const tryIDFormat = /^[0-9a-f]{32}$/

/** More than enough, because a try has to be remembered only while it may still arrive. */
const maxRemembered = 10_000

/**
 * Refuses tries that their phones have given up on. When a phone loses its connection, the network may still hold a request.
 * The user is told that it failed, and may enter everything again. So the phone's next request names the failed tries, and
 * if one arrives later, it isn't saved.
 */
export const createAbandonedTryTracker = () => {
  const tries = new Set<string>()
  return {
    remember: ({ 'given-up': named = '' }: IncomingHttpHeaders) => {
      for (const tryID of String(named).slice(0, 4000).split(',')) if (tryIDFormat.test(tryID)) tries.add(tryID)
      for (const oldest of tries) {
        if (tries.size <= maxRemembered) break
        tries.delete(oldest)
      }
    },
    check: ({ try: tryID = '' }: IncomingHttpHeaders) => { if (tries.has(String(tryID))) refuseLateRequest() },
  }
}
