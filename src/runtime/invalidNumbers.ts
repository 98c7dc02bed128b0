/** How many fields were left with what is no figure. */
let invalidCount = 0
export const countInvalidNumber = () => { invalidCount++ }

/** Watches a press from its first touch. The answer says whether it has left a field with what is no figure. */
export const watchInvalidNumbers = () => {
  const before = invalidCount
  return () => invalidCount > before
}
