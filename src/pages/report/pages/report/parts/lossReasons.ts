import { round } from '#model/rounding.ts'
import type { ReasonLossStat, ScrapType } from '#model/stock.ts'

/** The losses for one reason, in the selected month (`now`) and in the month before. */
interface LossReason {
  id: number
  name: string
  ScrapCount: number
  now: number
  before: number
}

/**
 * Compares two months by `figure`. The reason with the largest losses in the selected month comes first. `ScrapCount` is
 * from that month, or from the month before if the selected one has no such losses.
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
