let runPress = (press: () => unknown) => press()
let hasQueuedCodes = () => false

/** Whoever reads codes hands down how buttons wait for them, and whether any are on their way: what has only buttons loads none of it. */
export const setPressQueue = (taker: typeof runPress, waiting: typeof hasQueuedCodes) => {
  runPress = taker
  hasQueuedCodes = waiting
}

/** Does what a press on a button asks for, once what was read before it has had its turn. */
export const queuePress = (press: () => unknown) => runPress(press)

/** Whether codes were read that are not yet where they belong. */
export const hasPendingCodes = () => hasQueuedCodes()
