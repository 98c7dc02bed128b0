/** Random numbers that are the same on every machine and in every run. */
export const createRandom = (seed: number) => {
  let state = seed
  /** From 0 to just below 1. */
  const randomNumber = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const randomInteger = (from: number, to: number) => from + Math.floor(randomNumber() * (to - from + 1))

  /** Picks `count` different items. An item with a higher weight is more likely. */
  const pickRandom = <T>(list: readonly T[], count: number, weight: (item: T) => number = () => 1) => {
    const remaining = [...list]
    const chosen: T[] = []
    while (chosen.length < count && remaining.length) {
      let remainingWeight = randomNumber() * remaining.reduce((sum, item) => sum + weight(item), 0)
      const index = remaining.findIndex(item => (remainingWeight -= weight(item)) < 0)
      chosen.push(...remaining.splice(Math.max(index, 0), 1))
    }
    return chosen
  }
  return { randomNumber, randomInteger, pickRandom, happens: (share: number) => randomNumber() < share }
}

export type Random = ReturnType<typeof createRandom>
