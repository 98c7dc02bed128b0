/** For the most important field of a form: it gets the cursor when the form appears. */
export const vFirst = { mounted: (row: HTMLElement) => row.querySelector('input')?.focus({ preventScroll: true }) }
