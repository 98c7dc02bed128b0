import type { PageQuery } from './reply.ts'
import { round } from './rounding.ts'

export interface MemberSetting {
  MemberSettingID: number
  StoreID: number
  /** Out of 10: 9.8 means that the member pays 98 %. */
  DiscountLevel1: number
  DiscountLevel2: number
  DiscountLevel3: number
  /** Whether members have a discount and a card. */
  ISDiscount: boolean
  /** Whether sales earn and spend points. */
  ISPoint: boolean
  /** Points earned per money unit. */
  Point: number
  /** Points that pay for one money unit. */
  PointPay: number
  /** The most points that one sale may spend. */
  PointMax: number
}

export const pointsEarned = (amount: number, { Point }: Pick<MemberSetting, 'Point'>) => Math.trunc(round(amount * Point, 6))

/**
 * If the amount of a document is corrected, its points change in proportion, rounded down. Undefined if
 * `previousAmount` was 0: then there is no proportion.
 */
export const pointsAfterEdit = (previousPoints: number, previousAmount: number, amount: number) => {
  if (amount === previousAmount) return previousPoints
  return previousAmount > 0 ? Math.trunc(round(previousPoints * amount / previousAmount, 6)) : undefined
}

/** Money put on a member's card, or paid back from it when `Pay` is negative. */
export interface MemberRecharge {
  /** The payment account. */
  PayType: number
  Pay: number
  GrantMoney: number
  GrantPoints: number
  CustomerID: number
  /** The user has confirmed that the refund may be larger than the card balance. */
  MayOverdraw: boolean
}

export interface MemberLogQuery extends PageQuery {
  /** The customer. */
  ID: number
  /** all = recharges and refunds. */
  Name: 'all' | 'sales'
  /** YYYYMMDD, like `End`. */
  Start: string
  End: string
}

export interface MemberLog {
  /** The sale's `OrderID`, or the recharge's id. */
  LogID: number
  LogType: 'sales' | 'recharge'
  CustomerName: string
  Pay: number
  GrantPoints: number
  GrantMoney?: number
  PayType: number
  SettleAccountName?: string
  OperatorName: string
  /** Unix seconds. */
  Created: number
}
