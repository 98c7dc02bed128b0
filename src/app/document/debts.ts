import { openAmount, type SaleAmounts } from '#model/openAmount.ts'
import type { DebtSalesOrder } from '#model/sales.ts'
import type { DebtRow } from '#src/runtime/handovers.ts'
import { sum } from '#src/utils/compute.ts'
import { formatDatetime } from '#src/utils/filter.ts'

/** A sale that a receipt may settle, with what it came to and what is still owed of it. */
export const debtRow = (order: DebtSalesOrder & SaleAmounts, selected = false): DebtRow => ({
  OrderID: order.OrderID,
  partyID: order.CustomerID,
  name: order.CustomerName,
  selected,
  debtOrderDate: formatDatetime(order.OrderDate),
  OrderSum: sum([order.TotalPriceFinal, order.SalesOtherIncome, -order.SalesOtherExpend]),
  OrderDebtSum: openAmount(order),
})
