/** Scrolls to the visible field with this `data-field`, and highlights it for a moment. */
export const scrollToField = (field: string) => {
  const target = [...document.querySelectorAll<HTMLElement>(`.page [data-field=${field}]`)].find(({ offsetParent }) => offsetParent)
  target?.scrollIntoView({ block: 'center' })
  target?.focus({ preventScroll: true })
  target?.closest('.row')?.animate([{ background: 'var(--brand-soft)' }, {}], 1500)
}
