/** Chance that is the same on every machine and in every run. */
export const chance = (seed: number) => {
  let state = seed
  /** From 0 to just below 1. */
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const whole = (from: number, to: number) => from + Math.floor(next() * (to - from + 1))

  /** Some of a list, each once; the heavier, the likelier. */
  const some = <T>(list: readonly T[], count: number, weight: (item: T) => number = () => 1) => {
    const left = [...list]
    const chosen: T[] = []
    while (chosen.length < count && left.length) {
      let mark = next() * left.reduce((sum, item) => sum + weight(item), 0)
      const index = left.findIndex(item => (mark -= weight(item)) < 0)
      chosen.push(...left.splice(Math.max(index, 0), 1))
    }
    return chosen
  }
  return { next, whole, some, happens: (share: number) => next() < share }
}

export type Chance = ReturnType<typeof chance>
