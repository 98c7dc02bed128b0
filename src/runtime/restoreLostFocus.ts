/**
 * Finds the element that gets the focus after `formerFocus` has vanished from `nearestElement`, where it stood behind
 * `previousNode`. That is something near it, otherwise the beginning of its sheet or page.
 */
const findNextFocus = (formerFocus: Element, nearestElement: Element, previousNode: Node | null, usesKeyboard: boolean) => {
  while (previousNode && !(previousNode instanceof Element)) previousNode = previousNode.previousSibling
  if (previousNode?.matches('[aria-expanded]')) return previousNode
  // Only for keyboard users: on a phone the focus in a field would open the on-screen keyboard.
  const field = usesKeyboard && nearestElement.closest('label')?.querySelector('input:enabled')
  if (field) return field
  const buttonsBeside = [...nearestElement.closest('[data-keeps-cursor]')?.querySelectorAll('button:enabled') ?? []]
  const sheet = nearestElement.closest('.van-popup')
  const page = nearestElement.closest('.page')
  return buttonsBeside.find(({ ariaLabel }) => ariaLabel === formerFocus.ariaLabel) ?? buttonsBeside[0]
    ?? (sheet ? sheet.querySelector('[tabindex="-1"]') : page?.querySelector('[data-begins]') ?? page?.querySelector('h1'))
}

/**
 * Moves the focus on if the focused button vanishes or is disabled, often by its own press. Otherwise users with a keyboard
 * or screen reader would be back at the top of the app without notice. The focus goes to the first of these that exists: the
 * row that had opened the button (`aria-expanded`), the field in whose row it stood, a button beside it
 * (`data-keeps-cursor`), the beginning of the page's work (`data-begins`), the heading. If something else has taken the
 * focus already, it stays there.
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
    const removal = changes.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(lost)))
    const around = lost.isConnected ? lost : removal?.target
    const next = around instanceof Element ? findNextFocus(lost, around, removal?.previousSibling ?? null, isByKeys) : null
    if (next instanceof HTMLElement) next.focus({ preventScroll: true })
  }).observe(document.body, { childList: true, subtree: true, attributes: true, attributeFilter: ['disabled'] })
}
