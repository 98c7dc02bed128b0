import type { ExpressSms } from './sales.ts'
import { truncateAtWord } from './truncateAtWord.ts'

/**
 * Cleans an entered name for a text message. The receiver may know neither shop nor sender, so a name must not contain a
 * link or a long text. Invisible characters are removed first: they would hide a link from this check, but not from the
 * receiving phone.
 */
export const cleanNameForSms = (name: string) => truncateAtWord(
  name.replace(/[\p{Cf}\p{DI}]/gu, '').replace(/[.．。｡](?=\p{L}|\d+[.．。｡]\d)|\/\//gu, ' '),
  20,
)

const cleanNumberForSms = (number: string) => number.replace(/[^\w+-]/g, '').slice(0, 40)

/** Tells a customer that the courier has their parcel. */
export const composeExpressSms = ({ CustomerName, ExpressName, ExpressID, ContactMobile }: ExpressSms, shopName: string, company: string) =>
  `【${company}】${CustomerName ? `${cleanNameForSms(CustomerName)}，` : ''}您的快递已经寄出，`
  + `发件人：${cleanNameForSms(shopName)}，承运人：${cleanNameForSms(ExpressName)}，`
  + `货运单号：${cleanNumberForSms(ExpressID)}，有问题请致电${cleanNumberForSms(ContactMobile)}。`

/** A long text is sent and counted as several messages. */
export const countSmsParts = (text: string) => Math.ceil(text.length / 70)
