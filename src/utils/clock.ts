/** By how many milliseconds the server's clock is ahead of the phone's; the phone's own counts until the server has told its time. */
let serverAhead: number | undefined
let onClockChange: (ahead: number) => void = () => {}

/** Now, by the server's clock: for all that is booked, and for what "today" means. */
export const serverNow = () => Date.now() + (serverAhead ?? 0)

/** Goes on with what was known when the app ended, and hands on what changes. */
export const initClock = (known: number | undefined, keep: typeof onClockChange) => {
  serverAhead ??= known
  onClockChange = keep
}

/**
 * Takes the time that came with an answer to what was sent at `sent`. It was told somewhere between then and now: what is known stays
 * while that can be. Else the earliest that can be counts, so that the server never waits for longer than the phone does.
 */
export const updateServerTime = (serverTime: number, sentAt: number) => {
  const [least, most] = [serverTime - Date.now(), serverTime - sentAt]
  if (!serverTime || serverAhead !== undefined && serverAhead >= least && serverAhead <= most) return
  serverAhead = least
  onClockChange(serverAhead)
}
