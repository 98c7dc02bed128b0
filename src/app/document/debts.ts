import type { DebtSalesOrder } from '#model/sales.ts'
import type { DebtSalesOrderRow } from '#src/runtime/handovers.ts'
import { sum } from '#src/utils/compute.ts'
import { formatDatetime } from '#src/utils/filter.ts'

/** A sale that a receipt may settle, with what it came to and what is still owed of it. */
export const debtRow = (order: DebtSalesOrder, selected = false): DebtSalesOrderRow => {
  const { TotalPriceFinal, SalesOtherIncome, SalesOtherExpend, Pay, CardPay, PointTransPrice } = order
  const OrderSum = sum([TotalPriceFinal, SalesOtherIncome, -SalesOtherExpend])
  return {
    ...order,
    selected,
    debtOrderDate: formatDatetime(order.OrderDate),
    OrderSum,
    OrderDebtSum: Math.max(0, sum([OrderSum, -Pay, -CardPay, -PointTransPrice])),
  }
}
