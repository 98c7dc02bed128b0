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

/** A line that is delivered; its `OrderProductID` is the id of the reserved line. */
export interface ReservedLine extends BillLine {
  /** How many pieces are still to be delivered. */
  waitSend: number
}

/** The part of a reservation that is delivered now. */
export interface Delivery {
  /** The id of the reservation, and the version that the user saw. */
  orderId: number
  Version?: number
  customer: ChosenCustomer
  memberSetting?: MemberSetting
  list: ReservedLine[]
  /** Lines that aren't delivered this time. */
  left: ReservedLine[]
  /** The part of the deposit that earlier deliveries haven't used. */
  RemainEarnestMoney: number
  remark: string
  /** The operator of the reservation. Its deliveries are their sales too, even if they have left the store. */
  operatorId: number
  operatorName?: string
  accountId: number
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    /** Passed to the page that delivers a reservation. */
    sendData: { pageItem: Delivery }
    /** Set when a reservation was edited or delivered, so that its page reads it again. */
    isEditBack: true
  }
}

/** How many pieces of a reserved line are still to be delivered. */
export const pendingCount = ({ Amount, SendedAmount = 0 }: Pick<ReserveOrderProduct, 'Amount' | 'SendedAmount'>) =>
  Math.max(0, sum([Amount, -SendedAmount]))

/** Turns `count` pieces of a reserved line into a line of a form. */
export const lineFromReserved = (line: ReserveOrderProduct, count: number, units: Unit[]): BillLine => {
  const {
    OrderProductID, ProductID, ProductName, ProductPic, Spec = '', UnitID = 0,
    Price, RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, IsZeroStock, Desc,
  } = line
  return withGoodsMoney({
    OrderProductID, ProductID, ProductName, ProductPic, BarCode: '', Spec, UnitID, unitName: getUnitName(UnitID, units),
    RetailPrice, WholesalePrice, AgentPrice, PurchaseCost, IsZeroStock, count, price: Price, Description: Desc,
  })
}

/**
 * All that is still to be delivered of a reserved line. Its amount is what earlier deliveries have left, so that all
 * deliveries add up to the reserved amount.
 */
export const pendingLine = (line: ReserveOrderProduct, units: Unit[]): ReservedLine => {
  const { Amount, Price: price, TotalPrice, SendedTotalPrice = 0 } = line
  const waitSend = pendingCount(line)
  const pending = waitSend
    ? { count: waitSend, goodsMoney: Math.max(0, sum([roundBillAmount(TotalPrice), -SendedTotalPrice])) }
    : { count: Amount, goodsMoney: TotalPrice }
  return { ...withGoodsMoney({ ...lineFromReserved(line, waitSend, units), reserved: { ...pending, price } }), waitSend }
}

/** The deposit is used only for stored customers: walk-in customers have to pay the whole delivery in money. */
export const deliveryPaymentTerms = (
  { customer, memberSetting, RemainEarnestMoney }: Pick<Delivery, 'customer' | 'memberSetting' | 'RemainEarnestMoney'>,
): Terms =>
  ({ customer, memberSetting, isReturn: false, defaultReceive: false, deposit: isStoredCustomer(customer) ? RemainEarnestMoney : 0 })

/** Opens the page that delivers the chosen lines. False if the customer or the store's member settings can't be read. */
export const openDelivery = async (order: ReserveOrder, { list, left }: Pick<Delivery, 'list' | 'left'>) => {
  const page = currentPage()
  const [customer, { ret, Data: memberSetting }] = await whileLoading(translateTxt('加载中'), () =>
    Promise.all([fetchDocumentCustomer(order), httpCustomer.memberSettingList()]))
  if (!customer || ret !== 200) return false
  // The page is already open after a double tap, or the user has gone back meanwhile.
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
