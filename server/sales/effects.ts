import type { SaleOrderProduct, SalesOrder } from '#model/sales.ts'
import { cents } from '#server/amounts.ts'
import { account, card, customerDebt, points, stock, type Movement } from '#server/ledger/movements.ts'

type Amounts = Pick<SalesOrder, 'TotalPriceFinal' | 'Pay' | 'CardPay' | 'PointTransPrice' | 'SalesOtherIncome' | 'SalesOtherExpend' | 'EarnestPay'>

type Order = Amounts & Pick<SalesOrder, 'CustomerID' | 'WarehouseID' | 'SettleAccountID' | 'Point' | 'PointPay'>

type Lines = readonly Pick<SaleOrderProduct, 'ProductID' | 'Amount'>[]

/** What the customer still owes of a sale: unpaid lists, receipts and the customer's balance all go by it. */
export const openAmount = ({ TotalPriceFinal, SalesOtherIncome = 0, SalesOtherExpend = 0, Pay, CardPay, PointTransPrice, EarnestPay = 0 }: Amounts) =>
  Math.max(0, cents(TotalPriceFinal + SalesOtherIncome - SalesOtherExpend - Pay - CardPay - PointTransPrice - EarnestPay))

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
  customerDebt(order.CustomerID, order.Pay + order.CardPay + order.PointTransPrice - order.TotalPriceFinal),
  card(order.CustomerID, order.CardPay),
  points(order.CustomerID, order.PointPay - order.Point),
]
