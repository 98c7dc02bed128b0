import { expect, test, vi } from 'vitest'
import { openDb } from '#server/data/db.ts'
import { clockTable, steadyTime } from '#server/data/steadyTime.ts'

test.each([
  ['was set back by an hour logs a warning', 3_600_000, /clock shows .+ and has shown/],
  ['is right logs nothing', -3_600_000, undefined],
])('the start of a server whose clock %s', (_name, ahead, told) => {
  const db = openDb(':memory:')
  db.exec(clockTable)
  db.insert('clock', { ID: 1, Passed: Date.now(), Shown: Date.now() + ahead })
  const heard = vi.spyOn(console, 'error').mockImplementation(() => {})
  heard.mockClear()
  steadyTime(db)
  expect(heard.mock.calls).toEqual(told ? [[expect.stringMatching(told)]] : [])
})
