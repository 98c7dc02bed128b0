/** The field that most people come for: the next key goes there. */
export const vFirst = { mounted: (row: HTMLElement) => row.querySelector('input')?.focus({ preventScroll: true }) }
