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
import { clearCachedBalances, useDocumentSubmit } from './documentSubmit.ts'
import { deletionShortageQuestion, type ReceivedGoods } from './stockShortage.ts'
import { readAccounts, type StoreLists } from './storeLists.ts'

/** A row of the documents list. The view that it opened writes back what became of its document. */
export interface ListedDocument {
  OrderID?: number
  OrderDate?: string
  CustomerID?: number
  CustomerName?: string
  SupplierID?: number
  SupplierName?: string
  /** The party's name under the other names that lists give it. */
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
  /** The member, the account and the gifts of a recharge, which is shown without being read again. */
  personName?: string
  SettleAccountID?: number
  SettleAccountName?: string
  GrantMoney?: number
  GrantPoints?: number
  /** The icon of the item under which an income or expense is booked. */
  Icon?: string
  /** What a claim asks for, and whether it was paid back. */
  Price?: number
  Status?: number
  /** What a stock check came to. */
  tatal?: number
  /** What was offered to other stores, and when, in Unix seconds. */
  OfferName?: string
  Created?: number | string
  /** The document was deleted. */
  IsDelStatus?: boolean
}

/** What the view of a receipt did to it. */
interface ReceiptChange {
  fromPayment: true
  /** It was deleted, not only saved. */
  delPayment: boolean
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** The row of the documents list whose document is looked at, and whether that left it as it was. */
    detailOrder: ListedDocument
    isSeeDetail: boolean
    fromPayment: ReceiptChange
  }
}

/**
 * What may stand in the way of a change: a missing right, the document that settled this one,
 * or goods that move through documents of their own.
 */
type Obstacle = 'right' | 'link' | 'stockInOut'

interface ChangeRule {
  right: number
  /** In the order in which people hear of them. */
  obstacles: Obstacle[]
  /** What is said when another document settled this one. */
  linked?: string
}

/** How one kind of saved document may be changed. */
export interface ChangeRules {
  edit: ChangeRule
  remove: ChangeRule
}

const twoStepStockTexts = { edit: txt('siml_whOrd已开启不能修改'), remove: txt('siml_whOrd已开启不能删除') }

/** Tells the list that opened a document what became of it. */
export const writeBackToList = (changes: ListedDocument) => {
  storage.set('isSeeDetail', false)
  storage.set('detailOrder', { ...storage.get('detailOrder'), ...changes })
}

/** The part of a `useRecord` that `useSavedDocument` needs. */
interface SavedRecord<Item> {
  item?: Item
  loaded?: Item
  load: () => Promise<unknown>
  isEditing: boolean
  hasChanges: () => boolean
  refusal: () => string | undefined
  showConflict: () => Promise<unknown>
}

/** What is said of a refusal without a reason, or finds what is said. */
type FailureText = string | ((reply: Reply) => string | undefined)

interface SavedDocumentOptions<Item> {
  /** The day on which it is booked. */
  date?: (item: Item) => string
  /** What it may be paid from, with today's balances. */
  lists?: StoreLists
  /** Another document settled this one. */
  isLinked?: () => boolean
  /** What it has brought into its warehouse. */
  brought?: () => ReceivedGoods | undefined
  /** Reads anew what a refusal may have come from. */
  refused?: () => Promise<unknown>
  /** Its goods have not arrived yet. Somebody has to say so when they do, also where the warehouse confirms them afterwards. */
  isUnderway?: () => boolean
}

/**
 * What the views of saved documents do alike: ask for leave, send, delete, go back.
 * One that somebody else has changed is shown anew, with the accounts beside it.
 */
export const useSavedDocument = <Item>(
  kind: ChangeRules,
  record: SavedRecord<Item>,
  { date, lists, isLinked = () => false, isUnderway = () => false, brought, refused }: SavedDocumentOptions<Item> = {},
) => {
  const refreshAccounts = async () => { if (lists) await readAccounts(lists) }
  useAutoRefresh(refreshAccounts, { isPulled: false })
  const formSubmit = useDocumentSubmit({
    onConflict: () => Promise.all([refreshAccounts(), record.showConflict()]),
    onRefused: () => Promise.all([refreshAccounts(), refused?.()]),
  })

  const isSaved = ref(false)
  watch(() => record.isEditing, () => { isSaved.value = false })
  useLeaveGuard(() => record.isEditing && !isSaved.value && record.hasChanges())

  /** What keeps the person from changing the document now. */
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
   * Whether the person may change the document now; says why not.
   * The document that had settled it may be gone, or the two steps given up.
   */
  const mayChange = async (action: keyof ChangeRules) => {
    const { linked = '' } = kind[action]
    const find = () => {
      const obstacle = obstacleTo(action)
      return { obstacle, mayBeOutdated: obstacle === 'link' || obstacle === 'stockInOut' }
    }
    const { obstacle } = await findLatestRefusal(find, () => Promise.all([record.load(), readStoreConfig()])) ?? {}
    if (obstacle === 'right') showNoPermission()
    if (obstacle === 'link') void formSubmit.tell(linked)
    if (obstacle === 'stockInOut') showToast(translateTxt(twoStepStockTexts[action]))
    return !obstacle
  }

  /** Answers whether the server took the change; says why not. */
  const send = async (call: () => Promise<Reply>, failed?: FailureText) => {
    isSaved.value = await formSubmit.send(call, failed) !== undefined
    if (isSaved.value) clearCachedBalances()
    return isSaved.value
  }

  /**
   * Whether it can be saved as it stands, and on its day, if that was changed.
   * `save` asks so by itself; where there are other questions, this one comes first.
   */
  const isAccepted = async () => {
    const refusal = record.refusal()
    if (refusal) void formSubmit.tell(refusal)
    return !refusal && formSubmit.isAccepted(record.item && date?.(record.item), record.loaded && date?.(record.loaded))
  }

  /** Stores the new pictures, then the document. */
  const save = async (call: () => Promise<Reply<IDOrRefusal>>, form?: { imgArr: string[] }, failed?: FailureText) =>
    await isAccepted() && send(async () => (form && await uploadPictures(form, 'document')) ?? call(), failed)

  /** Answers whether the document is gone. */
  const remove = async (call: () => Promise<Reply>, failed: string = txt('删除失败'), question: string = txt('删除后不能恢复单据，是否删除')) => {
    if (!await mayChange('remove')) return false
    // A deletion that got no answer may have taken them out already.
    const goods = formSubmit.isMaybeSaved() ? undefined : brought?.()
    const content = goods && await ifStillOnPage(deletionShortageQuestion(goods)) || translateTxt(question)
    if (!await showModal({ content, danger: true })) return false
    return send(call, failed)
  }

  return { ...formSubmit, isAccepted, obstacleTo, mayChange, save, remove }
}
