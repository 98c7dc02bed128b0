/** Where the cursor goes on when what held it stood at this place: what is near, and else where its sheet or page begins. */
const goesOnAt = ({ target, previousSibling }: MutationRecord) => {
  if (!(target instanceof Element)) return null
  let before = previousSibling
  while (before && !(before instanceof Element)) before = before.previousSibling
  if (before?.matches('[aria-expanded]')) return before
  const sheet = target.closest('.van-popup')
  const page = target.closest('.page')
  return target.closest('[data-keeps-cursor]')?.querySelector('button:enabled')
    ?? (sheet ? sheet.querySelector('[tabindex="-1"]') : page?.querySelector('[data-begins]') ?? page?.querySelector('h1'))
}

/**
 * A button that vanishes with its own press would leave the cursor of keys and screen readers at the top of everything, without a word.
 * It goes on in the row that had opened the button (`aria-expanded`), beside it (`data-keeps-cursor`), where the page's work begins
 * (`data-begins`), or at the heading. Whatever takes the cursor itself keeps it.
 */
export const catchCursor = () => {
  let held: EventTarget | null = null
  addEventListener('focusin', ({ target }) => { held = target })
  new MutationObserver(changes => {
    if (!(held instanceof Element) || held.isConnected) return
    const lost = held
    held = null
    const place = changes.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(lost)))
    const next = place && document.activeElement === document.body ? goesOnAt(place) : null
    if (next instanceof HTMLElement) next.focus({ preventScroll: true })
  }).observe(document.body, { childList: true, subtree: true })
}
