/** One line of the benchmark: what was measured, what came out, and what is to be reached. */
export interface Row {
  what: string
  measured: string
  target: string
  reached: boolean
}

/** A time in milliseconds beside its limit. */
export const within = (what: string, time: number, limit: number): Row =>
  ({ what, measured: `${time.toFixed(0)} ms`, target: `within ${limit} ms`, reached: time <= limit })

export const middle = (times: readonly number[]) => times.toSorted((one, other) => one - other)[Math.floor(times.length / 2)] ?? 0

/** The middle of several runs, in milliseconds. */
export const typical = async (runs: number, work: () => Promise<unknown>) => {
  const times: number[] = []
  for (let run = 0; run < runs; run++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return middle(times)
}
