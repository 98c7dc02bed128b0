import { cents } from '#model/rounding.ts'

export const sumOf = <T>(items: readonly T[], amount: (item: T) => number) => items.reduce((sum, item) => sum + amount(item), 0)

/** Shares out an amount in proportion to weights, so that the shares add up to it exactly. */
export const shareOut = (total: number, weights: readonly number[]) => {
  const all = sumOf(weights, weight => weight)
  const fair = all ? weights : weights.map(() => 1)
  let reached = 0
  let sharedOut = 0
  return fair.map(weight => {
    reached += weight
    const upTo = cents(total * reached / (all || weights.length))
    const share = cents(upTo - sharedOut)
    sharedOut = upTo
    return share
  })
}
