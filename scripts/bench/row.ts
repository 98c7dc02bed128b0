/** One line of the benchmark: what was measured, what came out, and what is to be reached. */
export interface Row {
  title: string
  measured: string
  target: string
  isReached: boolean
}

/** A time in milliseconds beside its limit. */
export const timeRow = (title: string, time: number, limit: number): Row =>
  ({ title, measured: `${time.toFixed(0)} ms`, target: `within ${limit} ms`, isReached: time <= limit })

export const median = (times: readonly number[]) => times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0

/** The middle of several runs, in milliseconds. */
export const medianTime = async (runs: number, work: () => Promise<unknown>) => {
  const times: number[] = []
  for (let run = 0; run < runs; run++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return median(times)
}
