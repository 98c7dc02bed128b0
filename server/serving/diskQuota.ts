import type { Db } from '#server/data/db.ts'
import { refuse } from '#server/requests/replies.ts'
import { dayOf } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { maxRecordBytesPerDay } from '#server/requests/limits.ts'

/** Measures how much each user's requests make the database grow, and refuses more than a day's limit. */
export const createDiskQuotaRunner = (db: Db) => {
  const sizeOf = () => db.get<{ Size: number }>('select page_count * page_size as Size from pragma_page_count, pragma_page_size')?.Size ?? 0
  const addedBytesByUser = new Map<number, number>()
  let day = ''
  let last = { UserID: 0, size: sizeOf() }

  /**
   * Counts the growth since the previous call for the user whom that call named, because their request has run since. The
   * growth is negative if that request was undone.
   */
  const countGrowth = (UserID: number) => {
    const size = sizeOf()
    const all = (addedBytesByUser.get(last.UserID) ?? 0) + size - last.size
    addedBytesByUser.set(last.UserID, all)
    last = { UserID, size }
    return all
  }

  return <T>({ UserID, now }: Call, work: () => T): T => {
    const today = dayOf(now)
    if (today !== day) addedBytesByUser.clear()
    day = today
    countGrowth(UserID)
    const size = last.size
    const reply = work()
    // Callers without a sign-in have `UserID` 0. Their number of attempts is limited instead.
    if (countGrowth(UserID) > maxRecordBytesPerDay && last.size > size && UserID) refuse('今天保存的内容太多了，请明天再试')
    return reply
  }
}
