export interface Phone {
  /** Opens the phone's dialler with the number. */
  call(number: string): void
}

export const phone: Phone = {
  call(number) {
    const link = document.createElement('a')
    link.href = `tel:${number.replace(/[^\d+*#,;]/g, '')}`
    link.click()
  },
}
