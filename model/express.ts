import type { ExpressSms } from './sales.ts'

/** What the customer is told once the parcel is on its way. */
export const expressText = ({ CustomerName, ExpressName, ExpressID, ContactMobile }: ExpressSms, shopName: string) =>
  `【Vantrel】${CustomerName ? `${CustomerName}，` : ''}您的快递已经寄出，发件人：${shopName}，承运人：${ExpressName}，货运单号：${ExpressID}，有问题请致电${ContactMobile}。`

/** How many messages a text takes. */
export const smsCount = (text: string) => Math.ceil(text.length / 70)
