export interface Clipboard {
  /** Resolves to whether the text was copied. */
  copy(text: string): Promise<boolean>
}

/** The only way to copy on pages that came over plain http. */
const copyThroughTextField = (text: string) => {
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  field.style.cssText = 'position: fixed; opacity: 0'
  document.body.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  return copied
}

export const clipboard: Clipboard = {
  async copy(text) {
    try {
      await navigator.clipboard.writeText(text)
      return true
    } catch {
      return copyThroughTextField(text)
    }
  },
}
