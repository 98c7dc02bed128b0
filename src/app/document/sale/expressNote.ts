import type { ExpressOrder, ExpressSms } from '#model/sales.ts'
import { translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { toEditRequest } from '#src/app/record.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { httpSms } from '#src/datas/sms.ts'
import { showModal, whileLoading, whileSaving } from '#src/runtime/dialogs.ts'
import { smsSentText } from '#src/runtime/settings.ts'
import { txt } from '#src/utils/txt.ts'

/** An express note whose sale isn't saved yet. */
export interface PendingExpress extends ExpressOrder {
  /** 1 = send the customer a text message once the note is saved. */
  num: 1 | 2
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    billExpressItem: PendingExpress
    /** The tracking number of a saved express note, after its page has changed it. */
    expressID: string
  }
}

/** Addresses an express note to another customer. What the user typed into the note stays. */
export const readdressNote = (note: PendingExpress, from: ChosenCustomer, to: ChosenCustomer): PendingExpress => {
  const contactOf = (customer: ChosenCustomer) => isStoredCustomer(customer)
    ? { name: customer.Name, mobile: customer.Mobile ?? '' }
    : { name: '', mobile: '' }
  const [before, now] = [contactOf(from), contactOf(to)]
  return {
    ...note,
    CustomerName: note.CustomerName === before.name ? now.name : note.CustomerName,
    CustomerMobile: note.CustomerMobile === before.mobile ? now.mobile : note.CustomerMobile,
    SMS: before.name && now.name ? note.SMS.replace(before.name, () => now.name) : note.SMS,
  }
}

export const toExpressSms = (note: ExpressOrder): ExpressSms => ({
  CustomerName: note.CustomerName,
  ExpressID: note.ExpressID,
  ExpressName: note.ExpressCompanyName,
  ToMobile: note.CustomerMobile,
  ContactMobile: note.StoreMobile,
})

/** Sends the customer a text message about the parcel. `text` tells the user whether that worked. */
export const sendExpressSms = async (note: ExpressOrder) => {
  const { ret } = await whileLoading(translateTxt('正在发送短信'), () => httpSms.postSmsExpress(toExpressSms(note)))
  return { isSent: ret === 200, text: ret === 200 ? smsSentText(txt('短信已发送')) : ret === 404 ? txt('可用短信不足') : txt('发送短信失败') }
}

/** The fields of an express note before anything is entered. */
const emptyNoteFields = { ExpressID: '', ExpressCompanyID: 0, ExpressCompanyName: '', Pay: 0, SettleAccountID: 0, SMS: '' }

/**
 * Saves the express note of a saved sale and, if the note asks for it, sends the customer a text message. If the note can't
 * be saved, the user can try again, since it is stored nowhere else. Resolves to a text about the message, or '' if none
 * was sent; to undefined if the user gave up. Show the notice about the saved sale afterwards, or the dialogs here would
 * cover it.
 */
export const saveExpressAndSendSms = async ({ num, ...typed }: PendingExpress, OrderID: number) => {
  const note = { ...typed, OrderID }
  // Only the fields that were filled in are sent as changes: a colleague may have saved a note for this sale meanwhile, with
  // its express fee.
  const sent = toEditRequest({ loaded: { ...note, ...emptyNoteFields }, item: note })
  for (;;) {
    const { ret } = await whileSaving(() => httpSalesOrder.postExpressOrder(sent))
    if (ret === 201) break
    const content = translateTxt(ret ? '保存快递单失败' : '网络异常，快递单可能已保存，重试不会重复')
    if (!await showModal({ content, confirmText: translateTxt('重试') })) return undefined
  }
  return num === 1 ? (await sendExpressSms(note)).text : ''
}
