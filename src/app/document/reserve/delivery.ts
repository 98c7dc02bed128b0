import type { Unit } from '#model/goods.ts'
import type { MemberSetting } from '#model/member.ts'
import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import type { BillLine } from '#src/app/document/forms.ts'
import { withGoodsMoney } from '#src/app/document/lines.ts'
import { fetchDocumentCustomer } from '#src/app/document/latestParties.ts'
import type { Terms } from '#src/app/document/terms.ts'
import { translateTxt } from '#src/app/language.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { isStoredCustomer } from '#src/app/parties/party.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { whileLoading } from '#src/runtime/dialogs.ts'
import { currentPage, navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { getUnitName } from '#src/utils/names.ts'
import { roundBillAmount } from '#src/utils/numbers.ts'

/** Goods out of a reservation, under the number of the line that reserved them. */
export interface ReservedLine extends BillLine {
  /** How many of them are still to be delivered. */
  waitSend: number
}

/** What of a reservation is to be delivered now. */
export interface Delivery {
  /** The reservation, and the version of it that was shown. */
  orderId: number
  Version?: number
  customer: ChosenCustomer
  memberSetting?: MemberSetting
  list: ReservedLine[]
  /** What of it stays here this time. */
  left: ReservedLine[]
  /** What earlier deliveries have left of the deposit. */
  RemainEarnestMoney: number
  remark: string
  /** Who took the order: it is his sale, also when he has left since. */
  operatorId: number
  operatorName?: string
  accountId: number
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** On its way to the page that delivers it. */
    sendData: { pageItem: Delivery }
    /** A reservation was edited, or delivered: it is read again. */
    isEditBack: true
  }
}

/** How many of a reserved line are still to be delivered. */
export const pendingCount = ({ Amount, SendedAmount = 0 }: Pick<ReserveOrderProduct, 'Amount' | 'SendedAmount'>) =>
  Math.max(0, sum([Amount, -SendedAmount]))

/** So many of a reserved line, as a bill has it. */
export const reservedLine = (line: ReserveOrderProduct, count: number, units: Unit[]): BillLine => {
  const {
    OrderProductID, ProductID, ProductName, ProductPic, Spec = '', UnitID = 0,
    Price, RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, IsZeroStock, Desc,
  } = line
  return withGoodsMoney({
    OrderProductID, ProductID, ProductName, ProductPic, BarCode: '', Spec, UnitID, unitName: getUnitName(UnitID, units),
    RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, IsZeroStock, count, price: Price, Description: Desc,
  })
}

/** All that is still to be delivered of a reserved line. Whatever the parts, together they come to what was agreed for it. */
export const pendingLine = (line: ReserveOrderProduct, units: Unit[]): ReservedLine => {
  const { Amount, Price: price, TotalPrice, SendedTotalPrice = 0 } = line
  const waitSend = pendingCount(line)
  const left = waitSend
    ? { count: waitSend, goodsMoney: Math.max(0, sum([roundBillAmount(TotalPrice), -SendedTotalPrice])) }
    : { count: Amount, goodsMoney: TotalPrice }
  return { ...withGoodsMoney({ ...reservedLine(line, waitSend, units), reserved: { ...left, price } }), waitSend }
}

/** On what terms reserved goods are paid. The counter's customers pay them in full, whatever deposit they left. */
export const deliveryTerms = (
  { customer, memberSetting, RemainEarnestMoney }: Pick<Delivery, 'customer' | 'memberSetting' | 'RemainEarnestMoney'>,
): Terms =>
  ({ customer, memberSetting, isReturn: false, defaultReceive: false, deposit: isStoredCustomer(customer) ? RemainEarnestMoney : 0 })

/**
 * Hands what was chosen of a reservation on to the page that delivers it;
 * false when the customer, or what the store gives its members, can't be read.
 */
export const openDelivery = async (order: ReserveOrder, { list, left }: Pick<Delivery, 'list' | 'left'>) => {
  const page = currentPage()
  const [customer, { ret, Data: memberSetting }] = await whileLoading(translateTxt('加载中'), () =>
    Promise.all([fetchDocumentCustomer(order), httpCustomer.memberSettingList()]))
  if (!customer || ret !== 200) return false
  // A hurried thumb taps twice, or has gone back meanwhile.
  if (currentPage() !== page) return true
  const {
    OrderID: orderId, Version, RemainEarnestMoney = 0, Desc: remark,
    OperatorID: operatorId, OperatorName: operatorName, SettleAccountID: accountId,
  } = order
  storage.set('sendData', {
    pageItem: { orderId, Version, customer, memberSetting, list, left, RemainEarnestMoney, remark, operatorId, operatorName, accountId },
  })
  navigateTo('/pages/index/orderList/sendGoods/sendGoods')
  return true
}
