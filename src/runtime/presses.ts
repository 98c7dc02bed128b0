let take = (press: () => unknown) => press()

/** Whoever reads codes hands down how buttons wait for them: what has only buttons loads none of it. */
export const setPresses = (taker: typeof take) => { take = taker }

/** Does what a press on a button asks for, once what was read before it has had its turn. */
export const takePress = (press: () => unknown) => take(press)
