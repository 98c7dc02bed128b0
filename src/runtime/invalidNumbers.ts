/** Counts how often a field was left with an invalid number in it. */
let invalidCount = 0
export const countInvalidNumber = () => { invalidCount++ }

/** Call this when a finger touches a button. The returned function tells whether a field was left with an invalid number since then. */
export const createInvalidNumberCheck = () => {
  const before = invalidCount
  return () => invalidCount > before
}
