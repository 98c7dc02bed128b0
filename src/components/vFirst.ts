/** The field that most people come for: the next key goes there, also when its sheet is opened again. */
export const vFirst = {
  mounted: (row: HTMLElement) => {
    row.dataset.first = ''
    row.querySelector('input')?.focus({ preventScroll: true })
  },
}
