import { computed, reactive, shallowRef } from 'vue'
import { isDone } from '#model/reply.ts'
import { isDayMeant } from '#src/app/dayAhead.ts'
import { pricedBySum } from '#src/app/document/amounts.ts'
import type { Refusal } from '#src/app/document/checks.ts'
import { forgetBalances, maybeSaved, unsavedText, useDocumentEntry } from '#src/app/document/entry.ts'
import { oftenGoodsName, rememberCustomer, rememberGoods } from '#src/app/document/often.ts'
import type { Choices } from '#src/app/document/records.ts'
import { saveExpress } from '#src/app/document/sale/expressNote.ts'
import { mayOverpay } from '#src/app/document/settle/overpaid.ts'
import { accountOf, operatorOf, operatorsFor, placeOf, readAccounts, type StoreLists } from '#src/app/document/storeLists.ts'
import { refusalToday } from '#src/app/entry.ts'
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
import { txt } from '#src/utils/written.ts'
import { begunKinds, clearForm, openKind, readParty } from './bills.ts'
import type { Billing } from './kinds/forms.ts'
import { hasGoods, settles, type Kind } from './kinds/kind.ts'
import { billTerms } from './kinds/terms.ts'
import { beginNext, mayBeNext, sentNow } from './lastOrNext.ts'
import { meetParty, meetStanding, readStanding } from './standing.ts'

/** What follows a saved document: leave, begin the next one, print it or hand on its link. */
export type Ending = 'back' | 'again' | 'print' | 'share'

/** The one way in which every kind of document is saved. `clear` empties what a page doesn't keep for the next one. */
export const useSaving = (bill: Billing, lists: StoreLists, clear = () => {}) => {
  const page = usePage()
  /** The document that was saved last, until its page goes. */
  const left = shallowRef<Billing>()
  const entering = useDocumentEntry({ forms: () => begunKinds(bill).map(({ form }) => bill.forms[form]), noAnswer: maybeSaved })
  entering.resume(...Object.values(bill.forms))
  const { tell } = entering
  let isBusy = false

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
      await whileSaving(() => readParty(bill, kind))
    }
    return meant !== undefined
  }

  const isAccepted = async (kind: Kind) => {
    if (!await isMeant(kind)) return false
    const { isUnanswered } = bill.forms[kind.form]
    const renew = () => readStanding(bill, kind)
    const refusal = await refusalToday(() => kind.refusal(bill), renew, isUnanswered)
    // The debts that it settles may be others by now: that is said instead.
    if (refusal?.mayPass && await meetStanding(bill, kind)) return false
    if (refusal) return refuse(refusal)
    if (!entering.fits() || !await isDayMeant(bill.forms[kind.form], bill.forms[kind.form].date)) return false
    const question = await kind.question?.(bill)
    if (question && !await showModal({ content: question })) return false
    if (settles(kind)) {
      await whileSaving(() => readParty(bill, kind))
      if (!await mayOverpay(bill.forms[kind.form], bill.forms[kind.form].party)) return false
    }
    const owing = await refusalToday(() => kind.balanceRefusal?.(bill), renew, isUnanswered)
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

  /** Answers what there is to tell and to print of the document, once the server has taken it. */
  const send = async (kind: Kind, ending: Ending) => {
    if (hasGoods(kind)) Object.assign(bill.forms[kind.form], pricedBySum(bill.forms[kind.form], billTerms(bill, kind)))
    if (!await isAccepted(kind) || !isOnTop(page)) return undefined

    const form = bill.forms[kind.form]
    const unstored = 'imgArr' in form && form.imgArr.length > 0 && await whileSaving(() => storePictures(form, 'document'))
    if (unstored) return void refuse({ text: troubleOf(unstored) })
    const UserName = sellerOf(form)
    const choices = choicesOf(form)
    if (!form.isUnanswered) form.sent = sentNow(form)
    const reply = await entering.sendForm(form, async () => {
      const { send: post, printed } = kind.prepare(bill, choices)
      return { ...await post(), printed }
    }, () => {
      if (ending !== 'again') left.value = reactive(copy(bill))
      clearForm(bill, kind.form, { isOthers: ending !== 'again' })
      clear()
    })
    if (reply.ret && !isDone(reply)) void meetParty(bill, kind)
    if (!isDone(reply)) return void refuse({ text: reply.ret && kind.troubleOf?.(reply) || unsavedText(reply) })

    const OrderID = Number(reply.Data)
    forgetBalances()
    if (form.party && 'CustomerID' in form.party) rememberCustomer(form.party)
    if ('items' in form && hasGoods(kind)) rememberGoods(oftenGoodsName(kind.from, choices.WarehouseID), form.items)
    // Impatient taps go on for a moment: they would save what the next customer has on the counter.
    if (codesWait()) await whileSaving(() => new Promise(done => setTimeout(done, 1000)))
    if (ending === 'again') refresh(kind)
    const sms = 'items' in form && form.expressItem && await saveExpress(form.expressItem, OrderID)
    return { OrderID, sms, printed: reply.printed && { ...reply.printed(OrderID), UserName } }
  }

  const save = async (kind: Kind, ending: Ending) => {
    if (isBusy) return void tell(txt('提交频率过快，请稍后再试!'))
    isBusy = true
    const saved = await send(kind, ending).finally(() => { isBusy = false })
    if (!saved) return
    const stays = ending === 'again' || codesWait()
    const told = tell(kind.saved ?? txt('保存单据成功'), undefined, stays ? 'leaves' : 'onlyEnds')
    if (saved.sms || !stays) await told
    if (saved.sms) await tell(saved.sms, undefined, stays ? 'ends' : 'onlyEnds')
    end(kind, ending, saved.printed, saved.OrderID)
    left.value = undefined
  }

  return {
    save,
    /** What the page draws: an emptied bill would look ready for the next one while the page goes. */
    shown: computed(() => left.value ?? bill),
  }
}
