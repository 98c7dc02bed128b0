import type { IncomingHttpHeaders } from 'node:http'
import { requestExpired } from '#model/requestExpired.ts'
import type { Db } from '#server/data/db.ts'
import { minutesPerDay, steadyTime } from '#server/data/steadyTime.ts'
import { refuse } from '#server/requests/replies.ts'

/** Nothing was done. A phone that hears it still waits: it asks again, with the clock that comes with this answer. */
export const refuseLate = () => refuse('网络异常，请稍后再试', requestExpired)

/** Clocks differ by a little. */
const clockTolerance = 1 / 60

/**
 * When a phone has sent what it still waits for; empty where it doesn't say. Once nobody waits any more, the request is refused: its
 * person has gone on. So is one that comes before it was sent: that phone doesn't know the server's clock yet.
 */
export const checkedSendTime = (db: Db, { sent, until }: IncomingHttpHeaders) => {
  if (!sent || !until) return ''
  const ago = (Date.now() - Number(sent)) / 60_000
  // The machine's clock may be set at any time: what is kept goes by the steady one.
  return ago > -clockTolerance && ago < minutesPerDay && Date.now() <= Number(until) ? steadyTime(db, ago) : refuseLate()
}

/** What phones call a try. */
const tryIDFormat = /^[0-9a-f]{32}$/

/** How many of them are remembered: far more than phones give up while one may still arrive. */
const maxRemembered = 10_000

/**
 * A phone may hear that its line is gone while that still holds what was sent. Its person is told, and may enter it anew: the next request
 * names the tries that were given up, and nothing is done of them any more.
 */
export const trackAbandonedTries = () => {
  const tries = new Set<string>()
  return {
    remember: ({ 'given-up': named = '' }: IncomingHttpHeaders) => {
      for (const each of String(named).slice(0, 4000).split(',')) if (tryIDFormat.test(each)) tries.add(each)
      for (const first of tries) {
        if (tries.size <= maxRemembered) break
        tries.delete(first)
      }
    },
    check: ({ try: name = '' }: IncomingHttpHeaders) => { if (tries.has(String(name))) refuseLate() },
  }
}
