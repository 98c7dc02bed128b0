import { useEntry } from '#src/app/entry.ts'
import { translateTxt } from '#src/app/language.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import type { Refusal } from './checks.ts'

/** `useEntry` for documents: that goods run short is to be acknowledged. */
export const useDocumentEntry = (options?: Parameters<typeof useEntry>[0]) => {
  const entry = useEntry(options)
  const refuse = ({ text, short }: Refusal) => short
    ? showModal({ content: `【${short.ProductName}】${translateTxt(text)}:${short.Amount}`, cancel: false, confirmText: translateTxt('知道了') })
    : entry.tell(text)
  return { ...entry, refuse }
}
