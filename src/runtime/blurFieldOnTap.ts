/**
 * Takes the cursor out of a field when the user taps elsewhere. Other phones do this by themselves, but iPhones leave the
 * cursor there. The field's `blur` event then comes before the tap is handled, as on all phones. Elements with
 * `@pointerdown.prevent` leave the cursor where it is.
 */
export const blurFieldOnTap = () => {
  let isKept = false
  addEventListener('pointerdown', press => { isKept = press.defaultPrevented })
  addEventListener('click', ({ target, detail }) => {
    const field = document.activeElement
    if (isKept || !(target instanceof Element) || !(field instanceof HTMLElement) || !field.matches('input, textarea')) return
    const isAtField = target.contains(field) || target.closest('label')?.contains(field)
    if (isAtField) return
    field.blur()
    // A click without `detail` comes from a key: Enter in a field presses the form's button. That button gets the focus, so
    // that keyboard users continue from there.
    if (!detail && target instanceof HTMLElement) target.focus({ preventScroll: true })
  }, { capture: true })
}
