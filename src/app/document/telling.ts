import { translateTxt } from '#src/app/language.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { useToast } from '#src/runtime/toast.ts'
import type { Refusal } from './checks.ts'

/** How the pages of documents speak: in passing, and, where goods run short, to be acknowledged. */
export const useTelling = () => {
  const toast = useToast()
  const tell = (text: string) => toast.show({ type: 'text', text: translateTxt(text) })
  const refuse = ({ text, short }: Refusal) => short
    ? showModal({ content: `【${short.ProductName}】${translateTxt(text)}:${short.Amount}`, cancel: false, confirmText: translateTxt('知道了') })
    : tell(text)
  return { tell, refuse }
}
