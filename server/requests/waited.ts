import { late } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'
import { steadyTime } from '#server/data/steadyTime.ts'
import { refuse } from '#server/requests/answers.ts'

/** Milliseconds for which a phone waits at most: it gives a picture a minute, and clocks differ by a little. */
const longestWait = 61_000

/** Nothing was done. A phone that hears it still waits: it asks again, with the clock that comes with this answer. */
export const refuseLate = () => refuse('网络异常，请稍后再试', late)

/**
 * Until when the phone waits that asks; empty where it doesn't say. A request for which nobody waits any more is refused: its person
 * has gone on. So is one that names a time far ahead: that phone doesn't know the server's clock yet.
 */
export const waitedUntil = (db: Db, until: unknown) => {
  if (!until) return ''
  const left = Number(until) - Date.now()
  // The machine's clock may be set at any time: what is kept goes by the steady one.
  return left >= 0 && left <= longestWait ? steadyTime(db, -left / 60_000) : refuseLate()
}
