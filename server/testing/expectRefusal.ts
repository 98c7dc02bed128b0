import { expect } from 'vitest'
import type { Reply } from '#model/reply.ts'
import type { Db } from '#server/data/db.ts'

type Request = () => Promise<Reply>

/** A row for `test.each`. */
export type Refusal = [situation: string, refused: Request, ret: number, text: string, allowed: Request]

/** Refused requests may write to these tables, but to no others. */
const requestTables = ['answer', 'attempt', 'clock']

const readStoredData = (db: Db) => Object.fromEntries(db.all<{ name: string }>(`select name from sqlite_master where type = 'table'`)
  .filter(({ name }) => !requestTables.includes(name))
  .map(({ name }) => [name, db.all(`select * from "${name}"`)]))

/**
 * Expects that `refused` is refused and changes nothing, and that `allowed` succeeds. The two requests should differ only in
 * the reason for the refusal.
 */
export const expectRefusal = async (db: Db, refused: Request, ret: number, text: string, allowed: Request) => {
  const before = readStoredData(db)
  expect(await refused()).toMatchObject({ ret, Msg: text })
  expect(readStoredData(db)).toEqual(before)
  expect(await allowed()).toMatchObject({ ret: expect.toBeOneOf([200, 201, 204]) })
}
