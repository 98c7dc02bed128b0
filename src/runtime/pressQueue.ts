let runPress = (press: () => unknown) => press()
let hasQueuedCodes = () => false

/**
 * The scanner's code registers here how buttons wait for scanned codes, and whether any are waiting. So a page that only has
 * buttons doesn't load that code.
 */
export const registerScannedCodeQueue = (runAfterCodes: typeof runPress, hasCodes: typeof hasQueuedCodes) => {
  runPress = runAfterCodes
  hasQueuedCodes = hasCodes
}

/** Runs `press` after the codes that were scanned before it. */
export const runAfterScannedCodes = (press: () => unknown) => runPress(press)

/** Whether scanned codes are still waiting to be handled. */
export const hasPendingScannedCodes = () => hasQueuedCodes()
