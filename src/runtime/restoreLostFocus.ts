/** Where the cursor goes on when `lost` stood in `around`, after `before`: what is near, and else where its sheet or page begins. */
const findNextFocus = (lost: Element, around: Element, before: Node | null, isByKeys: boolean) => {
  while (before && !(before instanceof Element)) before = before.previousSibling
  if (before?.matches('[aria-expanded]')) return before
  // On a phone a tap would bring up the keyboard.
  const field = isByKeys && around.closest('label')?.querySelector('input:enabled')
  if (field) return field
  const beside = [...around.closest('[data-keeps-cursor]')?.querySelectorAll('button:enabled') ?? []]
  const sheet = around.closest('.van-popup')
  const page = around.closest('.page')
  return beside.find(({ ariaLabel }) => ariaLabel === lost.ariaLabel) ?? beside[0]
    ?? (sheet ? sheet.querySelector('[tabindex="-1"]') : page?.querySelector('[data-begins]') ?? page?.querySelector('h1'))
}

/**
 * A button that vanishes with its own press, or can't be pressed again, would leave the cursor of keys and screen readers at the top of
 * everything, without a word. It goes on in the row that had opened the button (`aria-expanded`), in the field whose row it stands in,
 * beside it (`data-keeps-cursor`), where the page's work begins (`data-begins`), or at the heading.
 * Whatever takes the cursor itself keeps it.
 */
export const restoreLostFocus = () => {
  let focused: Element | null = null
  let isByKeys = false
  addEventListener('focusin', ({ target }) => {
    focused = target instanceof Element ? target : null
    isByKeys = focused?.matches(':focus-visible') ?? false
  })
  new MutationObserver(changes => {
    const lost = focused
    if (!lost || lost.isConnected && !lost.matches(':disabled')) return
    focused = null
    if (![document.body, lost].includes(document.activeElement ?? document.body)) return
    const place = changes.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(lost)))
    const around = lost.isConnected ? lost : place?.target
    const next = around instanceof Element ? findNextFocus(lost, around, place?.previousSibling ?? null, isByKeys) : null
    if (next instanceof HTMLElement) next.focus({ preventScroll: true })
  }).observe(document.body, { childList: true, subtree: true, attributes: true, attributeFilter: ['disabled'] })
}
