import { round } from '#model/rounding.ts'
import type { ReasonLossStat, ScrapType } from '#model/stock.ts'

/** What was written off for one reason in a month, and in the month before. */
interface LossReason {
  id: number
  name: string
  ScrapCount: number
  now: number
  before: number
}

/**
 * The reasons of two months together, the largest of the later month first; each says how many pieces that month has,
 * else the one before. `figure` is what the months are compared by.
 */
export const compareLossReasons = (
  types: readonly ScrapType[],
  now: readonly ReasonLossStat[],
  before: readonly ReasonLossStat[],
  figure: 'LossMoney' | 'ScrapCount',
): LossReason[] => {
  const reasons = new Map<number, LossReason>()
  const add = (rows: readonly ReasonLossStat[], month: 'now' | 'before') => {
    for (const row of rows) {
      const { ScrapTypeID: id, ScrapCount } = row
      const name = types.find(({ ScrapTypeID }) => ScrapTypeID === id)?.ScrapTypeName ?? ''
      const reason = reasons.get(id) ?? { id, name, ScrapCount, now: 0, before: 0 }
      reasons.set(id, { ...reason, [month]: round(reason[month] + row[figure], 4) })
    }
  }
  add(now, 'now')
  add(before, 'before')
  return [...reasons.values()].sort((one, other) => other.now - one.now || one.id - other.id)
}
