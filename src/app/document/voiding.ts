import type { Reply } from '#model/reply.ts'
import { Right } from '#model/rights.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { may } from '#src/app/rights.ts'
import { errorText } from '#src/datas/http.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { txt } from '#src/utils/txt.ts'

/**
 * Voids a transfer, an assembly, or the warehouse's own document about products that left or entered, and goes back. If the
 * document is void already, that counts as success: the reply to an earlier attempt may have got lost.
 */
export const useVoiding = ({ question = txt('是否作废此单据'), laterDocumentText }: {
  question?: string
  /** The message if later documents have to be voided first. */
  laterDocumentText?: string
} = {}) => {
  const { tell, send, finish } = useFormSubmit({ isPageForm: false })

  /** `fee` is what a transfer or an assembly has cost. Voiding returns it to its account, which needs a right. */
  return async (call: () => Promise<Reply>, { refusal, fee = 0 }: { refusal?: string, fee?: number }) => {
    if (refusal) return void tell(refusal)
    if (fee && !may(Right.otherExpense)) return void tell(txt('没有相关权限'))
    const refusalOf = (reply: Reply) => errorText(reply, reply.ret === 205 ? laterDocumentText : undefined)
    if (!await showModal({ content: translateTxt(question), confirmText: translateTxt('siml_作废答复'), danger: true })) return
    let isRepeated = false
    const isVoid = await send(async () => {
      const reply = await call()
      isRepeated = reply.ret === 203
      return isRepeated ? { ret: 200 } : reply
    }, refusalOf)
    if (isVoid) await finish(isRepeated ? txt('单据已作废，无需重复操作') : txt('已作废'))
  }
}
