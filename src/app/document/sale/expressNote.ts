import type { ExpressOrder, ExpressSms } from '#model/sales.ts'
import { translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { toEditRequest } from '#src/app/record.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { httpSms } from '#src/datas/sms.ts'
import { showModal, whileLoading, whileSaving } from '#src/runtime/dialogs.ts'
import { txt } from '#src/utils/txt.ts'

/** An express note that waits for its sale to be saved. */
export interface PendingExpress extends ExpressOrder {
  /** 1 = tell the customer by SMS once it is saved. */
  num: 1 | 2
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    billExpressItem: PendingExpress
    /** The tracking number of an express note that was changed. */
    expressID: string
  }
}

/** A parcel goes to the customer of its sale. What was typed in the note stays. */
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

/** What the message to the customer says of a note. */
export const smsOf = (note: ExpressOrder): ExpressSms => ({
  CustomerName: note.CustomerName,
  ExpressID: note.ExpressID,
  ExpressName: note.ExpressCompanyName,
  ToMobile: note.CustomerMobile,
  ContactMobile: note.StoreMobile,
})

/** Tells the customer that the parcel is on its way; answers what became of it. */
export const sendExpressSms = async (note: ExpressOrder) => {
  const { ret } = await whileLoading(translateTxt('正在发送短信'), () => httpSms.postSmsExpress(smsOf(note)))
  return { isSent: ret === 200, text: ret === 200 ? txt('短信已发送') : ret === 404 ? txt('可用短信不足') : txt('发送短信失败') }
}

/** What a new note says once it is filled in. */
const blank = { ExpressID: '', ExpressCompanyID: 0, ExpressCompanyName: '', Pay: 0, SettleAccountID: 0, SMS: '' }

/**
 * Saves the express note of a saved sale and, if it asks for it, tells the customer. A note that can't be saved
 * is offered again, since it stands nowhere else. Answers what became of the message, if there was one; nothing if the
 * note was given up. That the sale is saved is told afterwards, or what goes on here would cover it.
 */
export const saveExpress = async ({ num, ...typed }: PendingExpress, OrderID: number) => {
  const note = { ...typed, OrderID }
  // A colleague may have written one meanwhile, with its freight.
  const sent = toEditRequest({ loaded: { ...note, ...blank }, item: note })
  for (;;) {
    const { ret } = await whileSaving(() => httpSalesOrder.postExpressOrder(sent))
    if (ret === 201) break
    const content = translateTxt(ret ? '保存快递单失败' : '网络异常，快递单可能已保存，重试不会重复')
    if (!await showModal({ content, confirmText: translateTxt('重试') })) return undefined
  }
  return num === 1 ? (await sendExpressSms(note)).text : ''
}
