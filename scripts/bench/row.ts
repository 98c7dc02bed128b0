/** One line of the benchmark: what was measured, what came out, and what is to be reached. */
export interface Row {
  what: string
  measured: string
  target: string
  reached: boolean
}

/** The middle of several runs, in milliseconds. */
export const typical = async (runs: number, work: () => Promise<unknown>) => {
  const times: number[] = []
  for (let run = 0; run < runs; run++) {
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  return times.sort((one, other) => one - other)[Math.floor(runs / 2)] ?? 0
}
