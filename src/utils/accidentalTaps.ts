/** In milliseconds: a second tap on the same row within this time is taken for an accidental double tap. */
export const doubleTapTime = 500

/**
 * For lists whose rows move up when one is deleted. Returns a function that tells whether a tap was intended, or was the
 * second one of a double tap, which would hit the next row.
 */
export const createIntendedTapCheck = () => {
  let last = { row: -1, time: 0 }
  return (row: number) => {
    // If the phone's clock is set back between two taps, the second one still counts.
    const isMeant = row !== last.row || Math.abs(Date.now() - last.time) >= doubleTapTime
    // Ignored taps don't restart the time: otherwise a user who taps steadily would delete only one row.
    if (isMeant) last = { row, time: Date.now() }
    return isMeant
  }
}

/** Returns a function that deletes the row with an index, and ignores accidental double taps. */
export const createRowRemover = <Row>(rows: { value: Row[] }) => {
  const isMeant = createIntendedTapCheck()
  return (index: number) => { if (isMeant(index)) rows.value = rows.value.toSpliced(index, 1) }
}

/** Wraps a task so that further taps are ignored until it has finished, including the notice at its end. */
export const ignoreWhileRunning = <Args extends unknown[]>(task: (...args: Args) => Promise<unknown>) => {
  let isRunning = false
  return async (...args: Args) => {
    if (isRunning) return
    isRunning = true
    await task(...args).finally(() => { isRunning = false })
  }
}
