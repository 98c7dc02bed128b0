/** Milliseconds within which a second tap on the same place is a slip of a hurried thumb. */
export const doubleTapTime = 500

/** For rows that move up when one is taken out: answers whether a tap on a place is meant, not the second of a double tap. */
export const createTapFilter = () => {
  let last = { place: -1, time: 0 }
  return (place: number) => {
    // A phone's clock may be set back meanwhile: that holds up no tap.
    const isMeant = place !== last.place || Math.abs(Date.now() - last.time) >= doubleTapTime
    // Who taps on steadily gets on: only taps that counted are held against the next one.
    if (isMeant) last = { place, time: Date.now() }
    return isMeant
  }
}

/** Takes rows out of a list, each with one tap on its place. */
export const createRowRemover = <Row>(rows: { value: Row[] }) => {
  const isMeant = createTapFilter()
  return (index: number) => { if (isMeant(index)) rows.value = rows.value.toSpliced(index, 1) }
}

/** A task that a further tap doesn't begin again while it runs, with the notice at its end. */
export const ignoreWhileRunning = <Args extends unknown[]>(task: (...args: Args) => Promise<unknown>) => {
  let isRunning = false
  return async (...args: Args) => {
    if (isRunning) return
    isRunning = true
    await task(...args).finally(() => { isRunning = false })
  }
}
