import { cents } from '#model/rounding.ts'
import type { ReasonLossStat, ScrapType } from '#model/stock.ts'

/** What was written off for one reason in a month, and in the month before. */
interface LossReason {
  id: number
  name: string
  ScrapCount: number
  now: number
  before: number
}

/** The reasons of two months together, the largest of the later month first; each says how many pieces that month has, else the one before. */
export const lossReasons = (types: readonly ScrapType[], now: readonly ReasonLossStat[], before: readonly ReasonLossStat[]): LossReason[] => {
  const reasons = new Map<number, LossReason>()
  const add = (rows: readonly ReasonLossStat[], month: 'now' | 'before') => {
    for (const { ScrapTypeID: id, ScrapCount, LossMoney } of rows) {
      const name = types.find(({ ScrapTypeID }) => ScrapTypeID === id)?.ScrapTypeName ?? ''
      const reason = reasons.get(id) ?? { id, name, ScrapCount, now: 0, before: 0 }
      reasons.set(id, { ...reason, [month]: cents(reason[month] + LossMoney) })
    }
  }
  add(now, 'now')
  add(before, 'before')
  return [...reasons.values()].sort((one, other) => other.now - one.now || one.id - other.id)
}
