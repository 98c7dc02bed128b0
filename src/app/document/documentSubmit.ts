import type { Reply } from '#model/reply.ts'
import { saveExpressAndSendSms } from '#src/app/document/sale/expressNote.ts'
import { useFormSubmit } from '#src/app/formSubmit.ts'
import { goodsName } from '#src/app/goods/goods.ts'
import { detailTxt, translateTxt } from '#src/app/language.ts'
import { errorText } from '#src/datas/http.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { storage } from '#src/runtime/storage.ts'
import { wholeListKeys } from '#src/runtime/storageKeys.ts'
import { txt } from '#src/utils/txt.ts'
import type { Refusal } from './refusals.ts'
import type { GoodsForm } from './forms.ts'
import { scrollToField } from './scrollToField.ts'

/** Shown if a new document was sent and no reply came. */
export const maybeSavedText = txt('网络异常，单据可能已保存，再次保存不会重复')

/**
 * The notice if a new document wasn't saved or, without a reply, may have been saved. The form keeps its `RequestID`, so
 * sending it again can't create a second document.
 */
export const saveFailureText = (reply: Reply) => reply.ret ? errorText(reply, txt('保存单据失败')) : maybeSavedText

/** Every saved document changes stock and debts, so the lists stored on the phone are out of date. */
export const invalidateCachedStockAndDebts = () => {
  storage.remove(...wholeListKeys)
  storage.set('toInventoryHasSave', true)
}

/** `useFormSubmit` for documents: a dialog lists products that run short, and a refused field scrolls into view. */
export const useDocumentSubmit = (options?: Parameters<typeof useFormSubmit>[0]) => {
  const formSubmit = useFormSubmit(options)
  const refuse = ({ text, short, field }: Refusal) => {
    if (field) scrollToField(field)
    return short
      ? showModal({
          content: short.map(line => `【${goodsName(line)}】${detailTxt(text, line.Amount, ':')}`).join('\n'),
          cancel: false,
          confirmText: translateTxt('知道了'),
        })
      : formSubmit.tell(text)
  }

  /** Call it once the sale is saved: it saves the express note, shows a notice about both, and leaves the page or calls `next`. */
  const finishSale = async ({ expressItem }: GoodsForm, OrderID: number, next?: () => void) => {
    const smsText = expressItem && await saveExpressAndSendSms(expressItem, OrderID)
    if (smsText) await formSubmit.tell(txt('保存单据成功'))
    await formSubmit.finish(smsText || txt('保存单据成功'), next)
  }

  return { ...formSubmit, refuse, finishSale }
}
