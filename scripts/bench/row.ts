/** A line that the benchmark prints. */
export interface Row {
  title: string
  measured: string
  target: string
  isReached: boolean
}

/** A row for a time and its limit in milliseconds. */
export const createTimeRow = (title: string, time: number, limit: number): Row =>
  ({ title, measured: `${time.toFixed(0)} ms`, target: `within ${limit} ms`, isReached: time <= limit })

export const median = (times: readonly number[]) => times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0

/** The median duration of several runs, in milliseconds. */
export const measureMedianTime = async (runs: number, work: () => Promise<unknown>) => {
  const times: number[] = []
  for (let run = 0; run < runs; run++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return median(times)
}
