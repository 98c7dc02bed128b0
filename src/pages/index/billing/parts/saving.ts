import type { Reply, SavedID } from '#model/reply.ts'
import { translateTxt } from '#src/app/language.ts'
import { oftenGoodsName, rememberCustomer, rememberGoods } from '#src/app/often.ts'
import { isStoredCustomer } from '#src/app/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { reasonOf } from '#src/datas/http.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showModal, whileLoading } from '#src/runtime/dialogs.ts'
import type { ChosenCustomer, PrintOrderInfo } from '#src/runtime/handovers.ts'
import { currentPage, navigateBack, navigateTo, redirectTo, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { useToast } from '#src/runtime/toast.ts'
import { txt } from '#src/utils/written.ts'
import { clearForm, termsOf, type Billing } from './billing.ts'
import type { Refusal } from './checks.ts'
import type { Choices } from './documents.ts'
import { saveExpress } from './expressNote.ts'
import type { GoodsForm, SettleForm } from './forms.ts'
import type { Savable } from './kinds.ts'
import { accountOf, operatorOf, type StoreLists } from './storeLists.ts'
import { storePictures } from './uploads.ts'

/** What follows a saved document: leave, begin the next one, print it or hand on its link. */
export type Ending = 'back' | 'again' | 'print' | 'share'

/** Milliseconds for which a second press is taken for a slip. */
const pressPause = 5000

const noAnswer: Reply<SavedID> = { ret: 0 }

/** The one way in which every kind of document is saved. */
export const useSaving = (bill: Billing, lists: StoreLists) => {
  const page = usePage()
  const toast = useToast()
  const tell = (text: string) => toast.show({ type: 'text', text: translateTxt(text) })
  let isSaving = false
  let pausedUntil = 0

  const refuse = ({ text, short, again }: Refusal) => {
    if (again) pausedUntil = 0
    if (short) void showModal({ content: `【${short.ProductName}】${translateTxt(text)}:${short.Amount}`, cancel: false, confirmText: translateTxt('知道了') })
    else void tell(text)
  }

  /** What a saved sale changed is read again before the next one to the same customer. */
  const refreshCustomer = async (customer: ChosenCustomer) => {
    if (!isStoredCustomer(customer)) return
    const { CustomerID } = customer
    const { ret, Data } = await httpCustomer.getCustomerById(CustomerID)
    if (ret === 200 && Data && bill.customer.CustomerID === CustomerID) bill.customer = Data
  }

  const end = (ending: Ending, OrderID: number, printed?: PrintOrderInfo) => {
    // The person has gone elsewhere meanwhile.
    if (currentPage()?.id !== page.id) return
    if (ending === 'back') navigateBack()
    if (ending === 'share') navigateTo(pageUrl('/pages/share/shareSalesOrder', { orderID: OrderID }))
    if (ending === 'print' && printed) {
      storage.set('printOrderInfo', printed)
      redirectTo('/pages/print/print')
    }
  }

  return async <Form extends GoodsForm | SettleForm>(kind: Savable<Form>, form: Form, ending: Ending) => {
    if (isSaving || Date.now() < pausedUntil) return void tell(txt('提交频率过快，请稍后再试!'))
    pausedUntil = Date.now() + pressPause
    const terms = termsOf(bill, kind.isReturn)
    const refusal = kind.refusal(form, terms)
    if (refusal) return refuse(refusal)
    if (kind.isBelowCost?.(form)) {
      if (!await showModal({ content: translateTxt('siml_销售小于采购开单') })) return
    } else {
      const owing = kind.balanceRefusal?.(form, terms)
      if (owing) return refuse(owing)
    }

    isSaving = true
    const chosen: Choices = {
      customer: bill.customer,
      OperatorID: operatorOf(lists, form.OperatorID)?.id ?? 0,
      WarehouseID: 'WarehouseID' in form ? form.WarehouseID : 0,
      SettleAccountID: accountOf(lists, bill.buttonAccount)?.SettleAccountID ?? 0,
    }
    const { reply, printed } = await whileLoading(translateTxt('保存中'), async () => {
      if ('imgArr' in form && !await storePictures(form)) return { reply: noAnswer }
      const { send, printed } = kind.prepare(form, chosen)
      return { reply: await send(), printed }
    })
    isSaving = false
    // A lost answer may be asked for again at once: the entry keeps its name.
    if (reply.ret === 0) return refuse({ text: txt('网络异常，请稍后再试'), again: true })
    if (reply.ret !== 200 && reply.ret !== 201) return refuse({ text: reply.ret < 0 && reasonOf(reply) || txt('保存单据失败') })

    const told = tell(txt('保存单据成功'))
    const OrderID = Number(reply.Data)
    pausedUntil = 0
    clearForm(bill, kind.form)
    // Stock and debts in the phone's own lists are those from before.
    storage.remove('productList', 'customersList')
    rememberCustomer(chosen.customer)
    if ('items' in form && kind.from) rememberGoods(oftenGoodsName(kind.from, chosen.WarehouseID), form.items)
    if (ending === 'again') void refreshCustomer(chosen.customer)
    const sms = 'items' in form && form.expressItem && await saveExpress(form.expressItem, OrderID)
    await told
    if (sms) await tell(sms)
    end(ending, OrderID, printed?.(OrderID))
  }
}
