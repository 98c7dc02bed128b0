import { removeInvisibleCharacters } from '#model/textNormalization.ts'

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

/**
 * Removes invisible characters from text that the user selects and copies. The app adds them to Uyghur text to keep numbers in
 * their order, but other programs may not recognise a phone number that contains them.
 */
export const cleanCopiedText = () => addEventListener('copy', event => {
  // Firefox keeps the page's last selection beside that of a field. Text that is being edited contains no such characters.
  if (document.activeElement?.matches('input, textarea')) return
  const selection = getSelection()
  const selected = String(selection)
  const text = removeInvisibleCharacters(selected)
  // If whole fields are selected, the browser copies their values too, but `selected` lacks them.
  const hasFields = [...document.querySelectorAll('input, textarea')].some(field => selection?.containsNode(field))
  if (text === selected || hasFields) return
  event.clipboardData?.setData('text/plain', text)
  event.preventDefault()
})
