import type { ExpressSms } from './sales.ts'
import { truncateAtWord } from './truncateAtWord.ts'

/**
 * A name that people typed, as messages hold it: whoever gets one may know neither shop nor sender, so it leads nowhere and tells no
 * story. Signs that nobody sees would hide an address from here, not from the phone that gets it.
 */
export const nameInMessage = (name: string) => truncateAtWord(
  name.replace(/[\p{Cf}\p{DI}]/gu, '').replace(/[.．。｡](?=\p{L}|\d+[.．。｡]\d)|\/\//gu, ' '),
  20,
)

const numberInMessage = (number: string) => number.replace(/[^\w+-]/g, '').slice(0, 40)

/** What the customer is told once the parcel is on its way. */
export const expressText = ({ CustomerName, ExpressName, ExpressID, ContactMobile }: ExpressSms, shopName: string, company: string) =>
  `【${company}】${CustomerName ? `${nameInMessage(CustomerName)}，` : ''}您的快递已经寄出，`
  + `发件人：${nameInMessage(shopName)}，承运人：${nameInMessage(ExpressName)}，`
  + `货运单号：${numberInMessage(ExpressID)}，有问题请致电${numberInMessage(ContactMobile)}。`

/** How many messages a text takes. */
export const smsCount = (text: string) => Math.ceil(text.length / 70)
