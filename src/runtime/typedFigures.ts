/** How many fields were left with what is no figure. */
let refused = 0
export const figureRefused = () => { refused++ }

/** Watches a press from its first touch. The answer says whether it has left a field with what is no figure. */
export const watchFigures = () => {
  const before = refused
  return () => refused > before
}
