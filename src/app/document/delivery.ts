import type { Unit } from '#model/goods.ts'
import type { MemberSetting } from '#model/member.ts'
import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { isStoredCustomer } from '#src/app/parties/walkIns.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { currentPage, navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import { sum } from '#src/utils/compute.ts'
import { getUnitName } from '#src/utils/names.ts'
import { twoDecimal } from '#src/utils/numbers.ts'
import { memberRate, type Terms } from './amounts.ts'
import { customerOf } from './customers.ts'
import type { BillLine } from './forms.ts'
import { withMoney } from './lines.ts'

/** What of a reservation is to be delivered now. */
export interface Delivery {
  /** The reservation. */
  orderId: number
  /** The day on which it was made. */
  orderDate: string
  customer: ChosenCustomer
  memberSetting?: MemberSetting
  /** New lines: what they delivered is known by their goods. */
  list: BillLine[]
  listCount: number
  totalAmount: number
  /** What the customer's level makes of the total, and its rate in percent. */
  discountAmount: number
  discountRate: number
  /** The deposit, and what earlier deliveries have left of it. */
  earnestMoney: number
  RemainEarnestMoney: number
  remark: string
  operatorId: number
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

/** So many of a reserved line, as a bill has it. */
export const reservedLine = (line: ReserveOrderProduct, count: number, units: Unit[]): BillLine => {
  const { OrderProductID, ProductID, ProductName, ProductPic, Spec = '', UnitID = 0, Price, RetailPrice, WholesalePrice, PurchaseCost, IsZeroStock, Desc } = line
  return withMoney({
    OrderProductID, ProductID, ProductName, ProductPic, BarCode: '', Spec, UnitID, unitName: getUnitName(UnitID, units),
    RetailPrice, WholesalePrice, PurchaseCost, IsZeroStock, count, price: Price, Description: Desc,
  })
}

/** On what terms reserved goods are paid. The counter's customers pay them in full, whatever deposit they left. */
export const deliveryTerms = ({ customer, memberSetting, RemainEarnestMoney }: Pick<Delivery, 'customer' | 'memberSetting' | 'RemainEarnestMoney'>): Terms =>
  ({ customer, memberSetting, isReturn: false, defaultReceive: false, deposit: isStoredCustomer(customer) ? RemainEarnestMoney : 0 })

/** Hands what was chosen of a reservation on to the page that delivers it; false when the customer, or what the store gives its members, can't be read. */
export const openDelivery = async (order: ReserveOrder, chosen: readonly BillLine[]) => {
  const page = currentPage()
  const [customer, { ret, Data: memberSetting }] = await Promise.all([customerOf(order), httpCustomer.memberSettingList()])
  if (!customer || ret !== 200) return false
  // A hurried thumb taps twice, or has gone back meanwhile.
  if (currentPage() !== page) return true
  const { RemainEarnestMoney = 0 } = order
  const totalAmount = sum(chosen.map(({ goodsMoney }) => goodsMoney))
  const discountRate = memberRate(deliveryTerms({ customer, memberSetting, RemainEarnestMoney }))
  storage.set('sendData', {
    pageItem: {
      orderId: order.OrderID,
      orderDate: order.OrderDate.slice(0, 10),
      customer,
      memberSetting,
      list: chosen.map(line => ({ ...line, OrderProductID: undefined })),
      listCount: sum(chosen.map(({ count }) => count)),
      totalAmount,
      discountAmount: twoDecimal(totalAmount * discountRate / 100),
      discountRate,
      earnestMoney: order.EarnestMoney,
      RemainEarnestMoney,
      remark: order.Desc,
      operatorId: order.OperatorID,
      accountId: order.SettleAccountID,
    },
  })
  navigateTo('/pages/index/orderList/sendGoods/sendGoods')
  return true
}
