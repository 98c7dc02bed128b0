/*
 * Works out the ledger movements of a sale or a sales return from the order and its lines, without
 * booking them. The return reverses stock, account, card and points, but takes its debt from
 * another calculation, so the two lists needn't cancel out.
 */
import { unpaidSaleAmount, type SaleAmounts } from '#model/unpaidAmount.ts'
import { calculateDebtReductionByReturn } from '#model/returns.ts'
import type { SaleOrderProduct, SalesOrder } from '#model/sales.ts'
import { accountMovement, cardMovement, customerDebtMovement, pointsMovement, stockMovement, type Movement } from '#server/ledger/movements.ts'

type Order = SaleAmounts & Pick<SalesOrder, 'CustomerID' | 'WarehouseID' | 'SettleAccountID' | 'Point' | 'PointPay'>

type Lines = readonly Pick<SaleOrderProduct, 'ProductID' | 'Amount'>[]

/**
 * A sale of 2 units for 20 with 8 paid gives -2 stock, +8 on the account and 12 of debt. A product
 * on two lines gives two stock movements.
 */
export const saleMovements = (order: Order, lines: Lines): Movement[] => [
  ...lines.map(({ ProductID, Amount }) => stockMovement(ProductID, order.WarehouseID, -Amount)),
  accountMovement(order.SettleAccountID, order.Pay),
  customerDebtMovement(order.CustomerID, unpaidSaleAmount(order)),
  cardMovement(order.CustomerID, -order.CardPay),
  pointsMovement(order.CustomerID, order.Point - order.PointPay),
]

/** The customer gets back the money, card balance and points that paid, and loses the points that the sale had earned. */
export const salesReturnMovements = (order: Order, lines: Lines): Movement[] => [
  ...lines.map(({ ProductID, Amount }) => stockMovement(ProductID, order.WarehouseID, Amount)),
  accountMovement(order.SettleAccountID, -order.Pay),
  customerDebtMovement(order.CustomerID, -calculateDebtReductionByReturn(order)),
  cardMovement(order.CustomerID, order.CardPay),
  pointsMovement(order.CustomerID, order.PointPay - order.Point),
]
