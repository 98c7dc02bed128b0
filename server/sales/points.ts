import { pointsEarned, pointsAfterEdit, type MemberSetting } from '#model/member.ts'
import { pointsFor } from '#model/returns.ts'
import { cents } from '#model/rounding.ts'
import { findMemberSetting } from '#server/parties/memberSettings.ts'
import { refuse } from '#server/requests/replies.ts'
import type { Call } from '#server/requests/http.ts'

interface Order {
  CustomerID: number
  TotalPriceFinal: number
  CardPay: number
  ReserveOrderID?: number
  /** Earned, used, and what the used ones paid. */
  Point: number
  PointPay: number
  PointTransPrice: number
}

/** The store's terms for a customer's points; nothing where he has none. */
const findPointSetting = ({ db, StoreID }: Call, CustomerID: number): MemberSetting | undefined => {
  const setting = findMemberSetting(db, StoreID)
  return setting?.ISPoint && db.get('select 1 from customer where StoreID = ? and CustomerID = ? and MemberLevel > 0', StoreID, CustomerID)
    ? setting
    : undefined
}

/**
 * The points that a sale earns: never more than the store gives for its amount. Those that pay are
 * worth what the store says. What was agreed when the sale was saved stays, whatever the terms are now:
 * a correction may use fewer points at their worth of then, and earns in proportion.
 */
export const calculateEarnedPoints = (call: Call, order: Order, stored: Order | undefined) => {
  const terms = findPointSetting(call, order.CustomerID)
  const { PointPay, PointTransPrice } = order
  const before = stored?.CustomerID === order.CustomerID ? stored : undefined
  const isKept = before && PointTransPrice <= before.PointTransPrice && PointPay === pointsFor(before, PointTransPrice)
  if (!isKept && (PointPay || PointTransPrice)) {
    if (!terms) refuse('该客户不能使用积分')
    else if (PointPay > terms.PointMax) refuse('输入积分不能大于最大可用积分')
    else if (PointTransPrice > (terms.PointPay && cents(PointPay / terms.PointPay))) refuse('积分抵扣的金额有误')
  }
  const earned = terms ? pointsEarned(order.TotalPriceFinal, terms) : 0
  // Reserved goods earn points for what the card pays of them.
  const earningField = before?.ReserveOrderID ? 'CardPay' : 'TotalPriceFinal'
  const kept = before ? Math.max(before.Point, pointsAfterEdit(before.Point, before[earningField], order[earningField]) ?? 0) : 0
  return Math.min(order.Point, Math.max(earned, kept))
}

/**
 * Points that come back without a sale do so at the rate at which they pay.
 * What was given back before stays, whatever the rate is now.
 */
export const checkReturnedPoints = (call: Call, { CustomerID, PointPay, PointTransPrice }: Order, before: Order | undefined) => {
  if (PointPay === before?.PointPay && PointTransPrice === before.PointTransPrice) return
  if (PointPay > Math.ceil(PointTransPrice * (findPointSetting(call, CustomerID)?.PointPay ?? 0))) refuse('积分抵扣的金额有误')
}
