/** How many fields were left with what is no figure. */
let refused = 0
let leave = () => {}

/** Hands down how the field that is typed in is left if it holds no figure. */
export const typingFigure = (leaving: typeof leave) => { leave = leaving }
export const figureRefused = () => { refused++ }

/** Watches a press from its first touch. The answer says whether it has left a field with what is no figure; some phones leave none by a tap, so that it is left here. */
export const watchFigures = () => {
  const before = refused
  return () => {
    leave()
    return refused > before
  }
}
