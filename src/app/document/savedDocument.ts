import { ref, watch } from 'vue'
import type { Flag, Reply, IDOrRefusal } from '#model/reply.ts'
import { findLatestRefusal } from '#src/app/formSubmit.ts'
import { translateTxt } from '#src/app/language.ts'
import { uploadPictures } from '#src/app/pictures.ts'
import { may, showNoPermission } from '#src/app/rights.ts'
import { readStoreConfig } from '#src/app/storeInfo.ts'
import { showModal, showToast } from '#src/runtime/dialogs.ts'
import { useLeaveGuard, ifStillOnPage } from '#src/runtime/leaveGuard.ts'
import { useAutoRefresh } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { txt } from '#src/utils/txt.ts'
import { invalidateCachedStockAndDebts, useDocumentSubmit } from './documentSubmit.ts'
import { deletionShortageQuestion, type ReceivedGoods } from './stockShortage.ts'
import { readAccounts, type StoreLists } from './storeLists.ts'

/** A row of the documents list. The document's page updates it after a change. */
export interface ListedDocument {
  OrderID?: number
  OrderDate?: string
  CustomerID?: number
  CustomerName?: string
  SupplierID?: number
  SupplierName?: string
  /** Some lists have the name of the customer or supplier in one of these fields. */
  CounterpartyName?: string
  Name?: string
  name?: string
  Pay?: number
  CardPay?: number
  TotalPriceFinal?: number
  SalesOtherIncome?: number
  SalesOtherExpend?: number
  LabelID?: string
  IsRepayment?: Flag
  IsArrival?: Flag
  /** Only for card recharges: the member, the account and the bonus. Their page shows the row without reading the document. */
  personName?: string
  SettleAccountID?: number
  SettleAccountName?: string
  GrantMoney?: number
  GrantPoints?: number
  /** The icon of the item under which an income or expense is booked. */
  Icon?: string
  /** Only for expense claims: the amount, and the status (1 = paid, 2 = unpaid). */
  Price?: number
  Status?: number
  /** Only for stock checks: the value of all differences. */
  tatal?: number
  /** Only for products that are offered to other stores: the name of the offer, and when it was made, in Unix seconds. */
  OfferName?: string
  Created?: number | string
  /** The document was deleted. */
  IsDelStatus?: boolean
}

/** Tells the page of a settled sale what happened to its receipt. */
interface ReceiptChange {
  fromPayment: true
  /** True = the receipt was deleted; false = it was saved. */
  delPayment: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The row of the documents list whose document is open; `isSeeDetail` = that document was only looked at, not changed. */
    detailOrder: ListedDocument
    isSeeDetail: boolean
    fromPayment: ReceiptChange
  }
}

/**
 * Reasons why a document can't be changed: a missing right, the receipt or payment that settled it, or two-step stock, where
 * the warehouse has documents of its own.
 */
type Obstacle = 'right' | 'link' | 'stockInOut'

interface ChangeRule {
  right: number
  /** Checked in this order: the user is told the first one that applies. */
  obstacles: Obstacle[]
  /** The message if a receipt or payment has settled the document. */
  linked?: string
}

/** When documents of one kind can be edited and deleted. */
export interface ChangeRules {
  edit: ChangeRule
  remove: ChangeRule
}

const twoStepStockTexts = { edit: txt('siml_whOrd已开启不能修改'), remove: txt('siml_whOrd已开启不能删除') }

/** Updates the row of the documents list from which this document was opened. */
export const updateListedDocument = (changes: ListedDocument) => {
  storage.set('isSeeDetail', false)
  storage.set('detailOrder', { ...storage.get('detailOrder'), ...changes })
}

/** The part of a `useRecord` that `useSavedDocumentActions` needs. */
interface SavedRecord<Item> {
  item?: Item
  loaded?: Item
  load: () => Promise<unknown>
  isEditing: boolean
  hasChanges: () => boolean
  refusal: () => string | undefined
  showConflict: () => Promise<unknown>
}

/** The message for a refusal without a reason, or a function that finds the message. */
type FailureText = string | ((reply: Reply) => string | undefined)

interface SavedDocumentOptions<Item> {
  /** The date on which the document is booked. */
  date?: (item: Item) => string
  /** Lists whose accounts are updated whenever the page is shown, since balances change. */
  lists?: StoreLists
  /** Whether a receipt or payment has settled the document. */
  isLinked?: () => boolean
  /** The products that the document has put into its warehouse. */
  receivedGoods?: () => ReceivedGoods | undefined
  /** Called after a refusal, to read again the data that may have caused it. */
  refreshAfterRefusal?: () => Promise<unknown>
  /**
   * Whether the products are still on their way. Two-step stock forbids editing documents, but not these: the user has to
   * mark them as arrived.
   */
  isUnderway?: () => boolean
}

/**
 * Shared by the pages of all saved documents: checks whether the user may change the document, saves it, deletes it, and
 * asks before edits are lost. If another user has changed the document, it is read again, together with the accounts.
 */
export const useSavedDocumentActions = <Item>(
  kind: ChangeRules,
  record: SavedRecord<Item>,
  { date, lists, isLinked = () => false, isUnderway = () => false, receivedGoods, refreshAfterRefusal }: SavedDocumentOptions<Item> = {},
) => {
  const refreshAccounts = async () => { if (lists) await readAccounts(lists) }
  useAutoRefresh(refreshAccounts, { isPulled: false })
  const formSubmit = useDocumentSubmit({
    onConflict: () => Promise.all([refreshAccounts(), record.showConflict()]),
    onRefused: () => Promise.all([refreshAccounts(), refreshAfterRefusal?.()]),
  })

  const isSaved = ref(false)
  watch(() => record.isEditing, () => { isSaved.value = false })
  useLeaveGuard(() => record.isEditing && !isSaved.value && record.hasChanges())

  /** The first reason why the user can't edit or delete the document; undefined if they can. */
  const obstacleTo = (action: keyof ChangeRules) => {
    const { right, obstacles } = kind[action]
    const applies = {
      right: !may(right),
      link: isLinked(),
      stockInOut: storage.get('storeConfig')?.StockInOut === 1 && !(action === 'edit' && isUnderway()),
    }
    return obstacles.find(each => applies[each])
  }

  /**
   * Whether the user can edit or delete the document; if not, a notice says why. The latest data decides: the receipt that
   * settled the document may be deleted by now, or two-step stock switched off.
   */
  const mayChange = async (action: keyof ChangeRules) => {
    const { linked = '' } = kind[action]
    const findObstacle = () => {
      const obstacle = obstacleTo(action)
      return { obstacle, mayBeOutdated: obstacle === 'link' || obstacle === 'stockInOut' }
    }
    const { obstacle } = await findLatestRefusal(findObstacle, () => Promise.all([record.load(), readStoreConfig()])) ?? {}
    if (obstacle === 'right') showNoPermission()
    if (obstacle === 'link') void formSubmit.tell(linked)
    if (obstacle === 'stockInOut') showToast(translateTxt(twoStepStockTexts[action]))
    return !obstacle
  }

  /** Resolves to whether the server has accepted the change; if not, a notice says why. */
  const send = async (call: () => Promise<Reply>, failed?: FailureText) => {
    isSaved.value = await formSubmit.send(call, failed) !== undefined
    if (isSaved.value) invalidateCachedStockAndDebts()
    return isSaved.value
  }

  /**
   * Whether the form is valid, and the user confirms a changed date if it is far ahead. `save` checks this too; pages with
   * questions of their own call it before those.
   */
  const isAccepted = async () => {
    const refusal = record.refusal()
    if (refusal) void formSubmit.tell(refusal)
    return !refusal && formSubmit.isAccepted(record.item && date?.(record.item), record.loaded && date?.(record.loaded))
  }

  /** Uploads new pictures first, then saves the document. */
  const save = async (call: () => Promise<Reply<IDOrRefusal>>, form?: { imgArr: string[] }, failed?: FailureText) =>
    await isAccepted() && send(async () => (form && await uploadPictures(form, 'document')) ?? call(), failed)

  /** Resolves to whether the document is deleted. */
  const remove = async (call: () => Promise<Reply>, failed: string = txt('删除失败'), question: string = txt('删除后不能恢复单据，是否删除')) => {
    if (!await mayChange('remove')) return false
    // If the reply to an earlier attempt got lost, the products may have left the stock already: then don't ask about them again.
    const goods = formSubmit.isMaybeSaved() ? undefined : receivedGoods?.()
    const content = goods && await ifStillOnPage(deletionShortageQuestion(goods)) || translateTxt(question)
    if (!await showModal({ content, danger: true })) return false
    return send(call, failed)
  }

  return { ...formSubmit, isAccepted, obstacleTo, mayChange, save, remove }
}
