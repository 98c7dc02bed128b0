import { computed, reactive, shallowRef } from 'vue'
import { isDone } from '#model/reply.ts'
import { confirmFutureDate } from '#src/app/confirmFutureDate.ts'
import { spreadTotalOverUnpricedLines } from '#src/app/document/amounts.ts'
import type { Refusal } from '#src/app/document/refusals.ts'
import { invalidateCachedStockAndDebts, maybeSavedText, saveFailureText, useDocumentSubmit } from '#src/app/document/documentSubmit.ts'
import { oftenGoodsKey, rememberCustomer, rememberGoods } from '#src/app/document/frequentChoices.ts'
import type { Choices } from '#src/app/document/records.ts'
import { saveExpressAndSendSms } from '#src/app/document/sale/expressNote.ts'
import { confirmOverpayment } from '#src/app/document/settle/overpayment.ts'
import { accountOrDefault, operatorOf, operatorOptionsWithSellerFirst, warehouseIDOrMainIfZero, readAccounts, type StoreLists } from '#src/app/document/storeLists.ts'
import { findLatestRefusal } from '#src/app/formSubmit.ts'
import { uploadPictures } from '#src/app/pictures.ts'
import type { PrintOrderInfo } from '#src/app/print/printData.ts'
import { askIfCorrectingLastDocument } from '#src/components/askIfCorrectingLastDocument.ts'
import { errorText } from '#src/datas/http.ts'
import { hasQueuedCodes } from '#src/device/scannedCodes.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { showModal, whileSaving } from '#src/runtime/dialogs.ts'
import { isOnTop, navigateBack, navigateTo, redirectTo, usePage } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { copy } from '#src/utils/lists.ts'
import { txt } from '#src/utils/txt.ts'
import { kindsWithInput, clearForm, selectBillingKind, refreshPartyBalances } from './billingState.ts'
import type { BillingState } from './kinds/billingForms.ts'
import { hasGoods, isSettleKind, type BillingKind } from './kinds/kind.ts'
import { billTerms } from './kinds/terms.ts'
import { treatAsNextDocument, mayAlreadyBeNextDocument, pickPartyAndGoods } from './nextDocument.ts'
import { refreshRefusedForm, adjustPaymentsAndLinkedDebts, refreshBalancesAndStock } from './availability.ts'

/** What happens after saving: go back, begin the next document, print, or share a link. */
export type AfterSave = 'back' | 'again' | 'print' | 'share'

/** Saves all kinds of documents. `resetAfterSave` empties what a page doesn't keep for the next document. */
export const useSaving = (bill: BillingState, lists: StoreLists, resetAfterSave = () => {}) => {
  const page = usePage()
  /** A copy of the saved form, shown until the page closes. */
  const lastSaved = shallowRef<BillingState>()
  const formSubmit = useDocumentSubmit({ forms: () => kindsWithInput(bill).map(({ form }) => bill.forms[form]), noAnswer: maybeSavedText })
  formSubmit.resume(...Object.values(bill.forms))
  const { tell } = formSubmit
  let isBusy = false

  const refuse = (refusal: Refusal) => {
    void formSubmit.refuse(refusal)
    return false
  }

  /** If an unanswered form may hold the next document by now, asks which one is meant. Returns false if the user cancels. */
  const confirmWhichDocument = async (kind: BillingKind) => {
    const form = bill.forms[kind.form]
    if (!mayAlreadyBeNextDocument(form)) return true
    const choice = await askIfCorrectingLastDocument()
    if (choice === 'last') form.sent = pickPartyAndGoods(form)
    if (choice === 'next') {
      treatAsNextDocument(form)
      await whileSaving(() => refreshPartyBalances(bill, kind))
    }
    return choice !== undefined
  }

  const passesAllChecks = async (kind: BillingKind) => {
    if (!await confirmWhichDocument(kind)) return false
    const { isUnanswered } = bill.forms[kind.form]
    const refresh = () => refreshBalancesAndStock(bill, kind)
    const refusal = await findLatestRefusal(() => kind.refusal(bill), refresh, isUnanswered)
    // If linked debts have changed, a dialog has just said so. No notice is needed then.
    if (refusal?.mayBeOutdated && await adjustPaymentsAndLinkedDebts(bill, kind)) return false
    if (refusal) return refuse(refusal)
    if (!formSubmit.hasValidTexts() || !await confirmFutureDate(bill.forms[kind.form], bill.forms[kind.form].date)) return false
    const question = await kind.question?.(bill)
    if (question && !await showModal({ content: question })) return false
    if (isSettleKind(kind)) {
      await whileSaving(() => refreshPartyBalances(bill, kind))
      if (!await confirmOverpayment(bill.forms[kind.form], bill.forms[kind.form].party)) return false
    }
    const balanceRefusal = await findLatestRefusal(() => kind.balanceRefusal?.(bill), refresh, isUnanswered)
    return balanceRefusal ? refuse(balanceRefusal) : true
  }

  const operatorOptionsFor = (form: BillingState['forms'][BillingKind['form']]) => operatorOptionsWithSellerFirst(lists.operators, 'items' in form ? form : {})

  const resolveChoices = (form: BillingState['forms'][BillingKind['form']]): Choices => ({
    OperatorID: operatorOf(operatorOptionsFor(form), form.OperatorID)?.id ?? 0,
    WarehouseID: 'WarehouseID' in form ? warehouseIDOrMainIfZero(form.WarehouseID, lists.warehouses) : 0,
    SettleAccountID: accountOrDefault(lists.accounts, form.buttonAccount)?.SettleAccountID ?? 0,
  })

  /** Reads the balances, debts and points that the saved document has changed. */
  const refreshBalances = (kind: BillingKind) => {
    void readAccounts(lists)
    void refreshPartyBalances(bill, kind)
  }

  const continueAfterSave = (kind: BillingKind, afterSave: AfterSave, printed: PrintOrderInfo | undefined, OrderID: number) => {
    // The user may have left the page meanwhile.
    if (afterSave === 'again' || !isOnTop(page)) return
    // Stay on the page if products for the next customer were already scanned, or if a form on another tab was begun.
    const next = hasQueuedCodes() ? kind : kindsWithInput(bill)[0]
    if (next) {
      selectBillingKind(bill, next)
      refreshBalances(kind)
    }
    if (afterSave === 'back' && !next) navigateBack()
    if (afterSave === 'share') navigateTo(pageUrl('/pages/share/shareSalesOrder', { orderID: OrderID }))
    if (afterSave === 'print' && printed) {
      storage.set('printOrderInfo', printed)
      const open = next ? navigateTo : redirectTo
      open('/pages/print/print')
    }
  }

  /** The name of the chosen operator, for the print slip. */
  const findOperatorName = (form: BillingState['forms'][BillingKind['form']]) => form.OperatorID ? operatorOf(operatorOptionsFor(form), form.OperatorID)?.name : undefined

  /** Saves a document. Returns what to show and print, or nothing if it wasn't saved. */
  const send = async (kind: BillingKind, afterSave: AfterSave) => {
    if (hasGoods(kind)) Object.assign(bill.forms[kind.form], spreadTotalOverUnpricedLines(bill.forms[kind.form], billTerms(bill, kind)))
    if (!await passesAllChecks(kind) || !isOnTop(page)) return undefined

    const form = bill.forms[kind.form]
    const uploadError = 'imgArr' in form && form.imgArr.length > 0 && await whileSaving(() => uploadPictures(form, 'document'))
    if (uploadError) return void refuse({ text: errorText(uploadError) })
    const UserName = findOperatorName(form)
    const choices = resolveChoices(form)
    if (!form.isUnanswered) form.sent = pickPartyAndGoods(form)
    const reply = await formSubmit.sendForm(form, async () => {
      const { send: post, toPrintInfo } = kind.prepare(bill, choices)
      return { ...await post(), printed: toPrintInfo }
    }, () => {
      if (afterSave !== 'again') lastSaved.value = reactive(copy(bill))
      clearForm(bill, kind.form, { clearsParty: afterSave !== 'again' })
      resetAfterSave()
    })
    if (reply.ret && !isDone(reply)) void refreshRefusedForm(bill, kind)
    if (!isDone(reply)) return void refuse({ text: reply.ret && kind.failureText?.(reply) || saveFailureText(reply) })

    const OrderID = Number(reply.Data)
    invalidateCachedStockAndDebts()
    if (form.party && 'CustomerID' in form.party) rememberCustomer(form.party)
    if ('items' in form && hasGoods(kind)) rememberGoods(oftenGoodsKey(kind.from, choices.WarehouseID), form.items)
    // Block taps for another second. An impatient second tap on "save" would save what was already scanned for the next customer.
    if (hasQueuedCodes()) await whileSaving(() => new Promise(done => setTimeout(done, 1000)))
    if (afterSave === 'again') refreshBalances(kind)
    const sms = 'items' in form && form.expressItem && await saveExpressAndSendSms(form.expressItem, OrderID)
    return { OrderID, sms, printed: reply.printed && { ...reply.printed(OrderID), UserName } }
  }

  const save = async (kind: BillingKind, afterSave: AfterSave) => {
    if (isBusy) return void tell(txt('提交频率过快，请稍后再试!'))
    isBusy = true
    const saved = await send(kind, afterSave).finally(() => { isBusy = false })
    if (!saved) return
    const stays = afterSave === 'again' || hasQueuedCodes()
    const noticeClosed = tell(kind.savedText ?? txt('保存单据成功'), undefined, stays ? 'leaves' : 'onlyEnds')
    if (saved.sms || !stays) await noticeClosed
    if (saved.sms) await tell(saved.sms, undefined, stays ? 'ends' : 'onlyEnds')
    continueAfterSave(kind, afterSave, saved.printed, saved.OrderID)
    lastSaved.value = undefined
  }

  return {
    save,
    /** The data to draw. While the page closes it is the saved document, since an empty form would look like the next one. */
    shown: computed(() => lastSaved.value ?? bill),
  }
}
