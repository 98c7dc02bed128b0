/**
 * On iPhones a tap on something else leaves the cursor in its field: here the tap takes it out first, as on all other phones, so that what
 * the field does when it is left comes before what the tap does.
 * Whatever holds its own press back (`@pointerdown.prevent`) keeps the cursor there.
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
    // Enter in a field presses the button of its form: whoever goes by keys is there afterwards.
    if (!detail && target instanceof HTMLElement) target.focus({ preventScroll: true })
  }, { capture: true })
}
