let take = (press: () => unknown) => press()
let wait = () => false

/** Whoever reads codes hands down how buttons wait for them, and whether any are on their way: what has only buttons loads none of it. */
export const setPresses = (taker: typeof take, waiting: typeof wait) => {
  take = taker
  wait = waiting
}

/** Does what a press on a button asks for, once what was read before it has had its turn. */
export const takePress = (press: () => unknown) => take(press)

/** Whether codes were read that are not yet where they belong. */
export const areCodesComing = () => wait()
