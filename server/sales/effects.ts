/*
 * Turns a sale or a sales return, with its lines, into the ledger movements that book it. Both
 * functions just build the list, in the same order: stock line by line, then account, debt, card
 * and points.
 */
import { openAmount, type SaleAmounts } from '#model/openAmount.ts'
import { takenOffDebt } from '#model/returns.ts'
import type { SaleOrderProduct, SalesOrder } from '#model/sales.ts'
import { account, card, customerDebt, points, stock, type Movement } from '#server/ledger/movements.ts'

type Order = SaleAmounts & Pick<SalesOrder, 'CustomerID' | 'WarehouseID' | 'SettleAccountID' | 'Point' | 'PointPay'>

type Lines = readonly Pick<SaleOrderProduct, 'ProductID' | 'Amount'>[]

/**
 * Goods leave the warehouse, so their amounts are negated, while the money received keeps its
 * sign. Points are booked as one net movement: 60 earned and 40 used give +20.
 */
export const saleEffects = (order: Order, lines: Lines): Movement[] => [
  ...lines.map(({ ProductID, Amount }) => stock(ProductID, order.WarehouseID, -Amount)),
  account(order.SettleAccountID, order.Pay),
  customerDebt(order.CustomerID, openAmount(order)),
  card(order.CustomerID, -order.CardPay),
  points(order.CustomerID, order.Point - order.PointPay),
]

/** Whatever the customer paid with comes back, and the points that the goods had earned go. */
export const salesReturnEffects = (order: Order, lines: Lines): Movement[] => [
  ...lines.map(({ ProductID, Amount }) => stock(ProductID, order.WarehouseID, Amount)),
  account(order.SettleAccountID, -order.Pay),
  customerDebt(order.CustomerID, -takenOffDebt(order)),
  card(order.CustomerID, order.CardPay),
  points(order.CustomerID, order.PointPay - order.Point),
]
