import { computed, reactive, shallowRef } from 'vue'
import { isDone, type Reply, type SavedID } from '#model/reply.ts'
import { pricedBySum } from '#src/app/document/amounts.ts'
import type { Refusal } from '#src/app/document/checks.ts'
import { forgetBalances, unsavedText, useDocumentEntry } from '#src/app/document/entry.ts'
import { saveExpress } from '#src/app/document/sale/expressNote.ts'
import { oftenGoodsName, rememberCustomer, rememberGoods } from '#src/app/document/often.ts'
import { mayOverpay } from '#src/app/document/settle/overpaid.ts'
import type { Choices } from '#src/app/document/records.ts'
import { accountOf, operatorOf, operatorsFor, placeOf, readAccounts, type StoreLists } from '#src/app/document/storeLists.ts'
import { heard, isUnsent, rememberSent } from '#src/app/entry.ts'
import { storePictures } from '#src/app/pictures.ts'
import type { PrintOrderInfo } from '#src/app/print/printing.ts'
import { askWhich } from '#src/components/askWhich.ts'
import { troubleOf } from '#src/datas/http.ts'
import { codesWait } from '#src/device/codes.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showModal, whileSaving } from '#src/runtime/dialogs.ts'
import { isOnTop, navigateBack, navigateTo, redirectTo, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { copy } from '#src/utils/lists.ts'
import { newRequestID } from '#src/utils/requestID.ts'
import { txt } from '#src/utils/written.ts'
import { begunKinds, clearForm, meetParty, openKind, readParty } from './bills.ts'
import type { Billing } from './kinds/forms.ts'
import { billTerms } from './kinds/terms.ts'
import { hasGoods, settles, type Kind } from './kinds/kind.ts'
import { beginNext, mayBeNext, sentNow } from './unanswered.ts'

/** What follows a saved document: leave, begin the next one, print it or hand on its link. */
export type Ending = 'back' | 'again' | 'print' | 'share'

/** What became of an attempt: nothing is sent while a picture can't be stored. */
type Attempt = { unstored: Reply } | { reply: Reply<SavedID>, printed?: (OrderID: number) => PrintOrderInfo }

/** The next tap ends a notice that people wait for, and does nothing else. */
const orTap = (notice: Promise<unknown>) => new Promise<void>(end => {
  const ended = new AbortController()
  const finish = () => {
    ended.abort()
    end()
  }
  addEventListener('click', tap => {
    tap.stopPropagation()
    tap.preventDefault()
    finish()
  }, { capture: true, signal: ended.signal })
  void notice.then(finish)
})

/** The one way in which every kind of document is saved. `clear` empties what a page doesn't keep for the next one. */
export const useSaving = (bill: Billing, lists: StoreLists, clear = () => {}) => {
  const page = usePage()
  /** The document that was saved last, until its page goes. */
  const left = shallowRef<Billing>()
  const entering = useDocumentEntry({ forms: () => begunKinds(bill).map(({ form }) => bill.forms[form]) })
  rememberSent(page, Object.values(bill.forms).filter(({ sent }) => sent))
  if (isUnsent(page)) for (const form of Object.values(bill.forms)) form.RequestID = newRequestID()
  const { tell } = entering
  let isBusy = false
  /** Meanwhile nobody presses again. */
  const alone = <T>(work: () => Promise<T>) => {
    isBusy = true
    return work().finally(() => { isBusy = false })
  }

  const refuse = (refusal: Refusal) => {
    void entering.refuse(refusal)
    return false
  }

  /** Whether the person says which document is to be saved, where an unanswered one may have given way to the next. */
  const isMeant = async (kind: Kind) => {
    const form = bill.forms[kind.form]
    if (!mayBeNext(form)) return true
    const meant = await askWhich()
    if (meant === 'last') form.sent = sentNow(form)
    if (meant === 'next') {
      beginNext(form)
      await readParty(bill, kind)
    }
    return meant !== undefined
  }

  const isAccepted = async (kind: Kind) => {
    if (!await isMeant(kind)) return false
    const refusal = await kind.refusal(bill)
    if (refusal) return refuse(refusal)
    if (!entering.fits()) return false
    const question = await kind.question?.(bill)
    if (question && !await showModal({ content: question })) return false
    if (settles(kind)) {
      await readParty(bill, kind)
      if (!await mayOverpay(bill.forms[kind.form], bill.forms[kind.form].party)) return false
    }
    const owing = kind.balanceRefusal?.(bill)
    return owing ? refuse(owing) : true
  }

  const staffFor = (form: Billing['forms'][Kind['form']]) => operatorsFor(lists.operators, 'items' in form ? form : {})

  const choicesOf = (form: Billing['forms'][Kind['form']]): Choices => ({
    OperatorID: operatorOf(staffFor(form), form.OperatorID)?.id ?? 0,
    WarehouseID: 'WarehouseID' in form ? placeOf(form.WarehouseID, lists.warehouses) : 0,
    SettleAccountID: accountOf(lists.accounts, form.buttonAccount)?.SettleAccountID ?? 0,
  })

  /** The next document begins with what this one left of balances, debts and points. */
  const refresh = (kind: Kind) => {
    void readAccounts(lists)
    void readParty(bill, kind)
  }

  const end = (kind: Kind, ending: Ending, printed: PrintOrderInfo | undefined, OrderID: number) => {
    // The person may have gone elsewhere meanwhile.
    if (ending === 'again' || !isOnTop(page)) return
    // What the next customer buys is being scanned already; else what was begun on another tab goes on.
    const next = codesWait() ? kind : begunKinds(bill)[0]
    if (next) {
      openKind(bill, next)
      refresh(kind)
    }
    if (ending === 'back' && !next) navigateBack()
    if (ending === 'share') navigateTo(pageUrl('/pages/share/shareSalesOrder', { orderID: OrderID }))
    if (ending === 'print' && printed) {
      storage.set('printOrderInfo', printed)
      const open = next ? navigateTo : redirectTo
      open('/pages/print/print')
    }
  }

  /** Whoever was chosen stands on the receipt of this document. */
  const sellerOf = (form: Billing['forms'][Kind['form']]) => form.OperatorID ? operatorOf(staffFor(form), form.OperatorID)?.name : undefined

  const save = async (kind: Kind, ending: Ending) => {
    if (isBusy) return void tell(txt('提交频率过快，请稍后再试!'))
    if (hasGoods(kind)) Object.assign(bill.forms[kind.form], pricedBySum(bill.forms[kind.form], billTerms(bill, kind)))
    if (!await alone(() => isAccepted(kind))) return

    const form = bill.forms[kind.form]
    const UserName = sellerOf(form)
    const choices = choicesOf(form)
    const attempt = await alone(() => whileSaving<Attempt>(async () => {
      const unstored = 'imgArr' in form && await storePictures(form, 'document')
      if (unstored) return { unstored }
      const { send, printed } = kind.prepare(bill, choices)
      form.sent ??= sentNow(form)
      const reply = await send()
      // Impatient taps go on for a moment: they would save what the next customer has on the counter.
      if (isDone(reply) && codesWait()) await new Promise(done => setTimeout(done, 1000))
      return { reply, printed }
    }, page))
    if ('unstored' in attempt) return void refuse({ text: troubleOf(attempt.unstored) })
    const { reply, printed } = attempt
    heard(form, reply)
    if (!form.isUnanswered) form.sent = undefined
    if (reply.ret && !isDone(reply)) void meetParty(bill, kind)
    if (!isDone(reply)) return void refuse({ text: reply.ret && kind.troubleOf?.(reply) || unsavedText(reply) })

    const OrderID = Number(reply.Data)
    if (ending !== 'again') left.value = reactive(copy(bill))
    clearForm(bill, kind.form, { isOthers: ending !== 'again' })
    clear()
    forgetBalances()
    if (form.party && 'CustomerID' in form.party) rememberCustomer(form.party)
    if ('items' in form && hasGoods(kind)) rememberGoods(oftenGoodsName(kind.from, choices.WarehouseID), form.items)
    if (ending === 'again') refresh(kind)
    const note = 'items' in form ? form.expressItem : undefined
    const sms = note && await alone(() => saveExpress(note, OrderID))
    const told = tell(kind.saved ?? txt('保存单据成功'))
    await (ending === 'again' || codesWait() ? sms && told : orTap(told))
    if (sms) await tell(sms)
    end(kind, ending, printed && { ...printed(OrderID), UserName }, OrderID)
    left.value = undefined
  }

  return {
    save,
    /** What the page draws: an emptied bill would look ready for the next one while the page goes. */
    shown: computed(() => left.value ?? bill),
  }
}
