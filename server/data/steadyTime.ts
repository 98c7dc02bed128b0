import type { Db } from '#server/data/db.ts'

export const clockTable = `
  create table if not exists clock (
    ID integer primary key check (ID = 1),
    Passed integer not null,
    Shown integer not null
  );`

const minute = 60_000

/** Minutes, as `steadyTime` takes them. */
export const minutesPerDay = 24 * 60

/** In milliseconds. Only the machine's clock knows how long the server was off. It may be wrong, so a week is the most that counts. */
const longestPause = 7 * minutesPerDay * minute

const createSteadyClock = (db: Db) => {
  const last = db.get<{ Passed: number, Shown: number }>('select Passed, Shown from clock')
  if (last && last.Shown > Date.now() + minute) {
    const [now, before] = [Date.now(), last.Shown].map(time => new Date(time).toLocaleString('sv'))
    console.error(`This machine's clock shows ${now}, and has shown ${before} before: unless it is set right, documents get the wrong day`)
  }
  const pause = last ? Math.min(Math.max(Date.now() - last.Shown, 0), longestPause) : 0
  const timeAtStart = (last?.Passed ?? Date.now()) + pause - performance.now()
  let lastSaved = 0
  return () => {
    const passed = timeAtStart + performance.now()
    if (passed > lastSaved + minute) {
      lastSaved = passed
      db.tryRun('insert or replace into clock (ID, Passed, Shown) values (1, ?, ?)', Math.round(passed), Date.now())
    }
    return passed
  }
}

const clocks = new WeakMap<Db, () => number>()

/**
 * The present time, or the time some minutes ago, for everything that expires: sign-ins, codes, limits. It follows the time
 * that has really passed, so nothing expires too early or too late when the machine's clock is changed.
 */
export const steadyTime = (db: Db, minutesAgo = 0): string => {
  const clock = clocks.get(db) ?? createSteadyClock(db)
  clocks.set(db, clock)
  return new Date(clock() - minutesAgo * minute).toISOString().slice(0, 19)
}
