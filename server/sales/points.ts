import { pointsEarned, pointsAfterEdit, type MemberSetting } from '#model/member.ts'
import { pointsThatPaid } from '#model/returns.ts'
import { cents } from '#model/rounding.ts'
import { findMemberSetting } from '#server/parties/memberSettings.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

interface Order {
  CustomerID: number
  TotalPriceFinal: number
  CardPay: number
  ReserveOrderID?: number
  /** `Point` is earned by the sale, `PointPay` is used for it, and `PointTransPrice` is the amount that the used points pay. */
  Point: number
  PointPay: number
  PointTransPrice: number
}

/** The store's settings for points, or nothing if the customer isn't a member. */
const findPointSetting = ({ db, StoreID }: Call, CustomerID: number): MemberSetting | undefined => {
  const setting = findMemberSetting(db, StoreID)
  return setting?.ISPoint && db.get('select 1 from customer where StoreID = ? and CustomerID = ? and MemberLevel > 0', StoreID, CustomerID)
    ? setting
    : undefined
}

/**
 * Returns the points that a sale earns: never more than the store gives for its amount. Refuses used points that pay more
 * than they are worth. When a sale is edited, the settings from when it was saved still apply: fewer points can be used at
 * their old value, and the earned ones change in proportion.
 */
export const calculateEarnedPoints = (call: Call, order: Order, stored: Order | undefined) => {
  const terms = findPointSetting(call, order.CustomerID)
  const { PointPay, PointTransPrice } = order
  const before = stored?.CustomerID === order.CustomerID ? stored : undefined
  const isKept = before && PointTransPrice <= before.PointTransPrice && PointPay === pointsThatPaid(before, PointTransPrice)
  if (!isKept && (PointPay || PointTransPrice)) {
    if (!terms) refuse('该客户不能使用积分')
    else if (PointPay > terms.PointMax) refuse('输入积分不能大于最大可用积分')
    else if (PointTransPrice > (terms.PointPay && cents(PointPay / terms.PointPay))) refuse('积分抵扣的金额有误')
  }
  const earned = terms ? pointsEarned(order.TotalPriceFinal, terms) : 0
  // Deliveries of reservations earn points only for what is paid by card.
  const earningField = before?.ReserveOrderID ? 'CardPay' : 'TotalPriceFinal'
  const kept = before ? Math.max(before.Point, pointsAfterEdit(before.Point, before[earningField], order[earningField]) ?? 0) : 0
  return Math.min(order.Point, Math.max(earned, kept))
}

/** A return without its sale gives back points at their current value. A saved return keeps its points, even if their value has changed. */
export const checkUnlinkedReturnPoints = (call: Call, { CustomerID, PointPay, PointTransPrice }: Order, before: Order | undefined) => {
  if (PointPay === before?.PointPay && PointTransPrice === before.PointTransPrice) return
  if (PointPay > Math.ceil(PointTransPrice * (findPointSetting(call, CustomerID)?.PointPay ?? 0))) refuse('积分抵扣的金额有误')
}
