/** How many milliseconds the server's clock is ahead of the phone's; undefined until the server has sent its time. */
let serverAhead: number | undefined
let onClockChange: (ahead: number) => void = () => {}

/** The current time on the server's clock: the dates of documents and the meaning of "today" depend on it. */
export const serverNow = () => Date.now() + (serverAhead ?? 0)

/** Starts with the difference between the clocks that was known when the app ended. `onChange` gets each new difference. */
export const initClock = (lastServerDifference: number | undefined, onChange: typeof onClockChange) => {
  serverAhead ??= lastServerDifference
  onClockChange = onChange
}

/**
 * The server read `serverTime` at some moment between `sentAt` and now, so the difference between the two clocks is known only roughly.
 * The difference that was known before stays if it is still possible. Otherwise the smallest possible one counts, so that the server never
 * waits longer for a request than the phone does.
 */
export const updateServerTime = (serverTime: number, sentAt: number) => {
  const [minAhead, maxAhead] = [serverTime - Date.now(), serverTime - sentAt]
  if (!serverTime || serverAhead !== undefined && serverAhead >= minAhead && serverAhead <= maxAhead) return
  serverAhead = minAhead
  onClockChange(serverAhead)
}
