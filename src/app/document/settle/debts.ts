import { unpaidSaleAmount, unpaidPurchaseAmount, type SaleAmounts } from '#model/unpaidAmount.ts'
import type { DebtPurchaseOrder } from '#model/purchase.ts'
import type { DebtSalesOrder } from '#model/sales.ts'
import { sum } from '#src/utils/compute.ts'
import { formatDatetime } from '#src/utils/dates.ts'

/** An unpaid sale or purchase that a receipt or payment can settle. */
export interface DebtRow {
  OrderID: number
  partyID: number
  name: string
  selected: boolean
  /** YYYY-MM-DD hh:mm */
  debtOrderDate: string
  OrderSum: number
  /** The unpaid amount. */
  OrderDebtSum: number
}

interface RelevanceOrders {
  /** The customer of these sales; 0 = no sales were read yet. */
  CustomerID: number
  /** All sales that could be linked; `selected` = linked. */
  relevanceOrderList: DebtRow[]
  owed?: number
}

interface RelevancePurchases {
  /** The supplier of these purchases; 0 = no purchases were read yet. */
  SupplierID: number
  /** All purchases that could be linked; `selected` = linked. */
  relevancePurchasePayList?: DebtRow[]
  /** The purchases that a saved payment has settled, for the page that lists them. */
  relevancePurchasePayArr?: DebtRow[]
  /** Set when the list returns a choice; missing when the list is opened. */
  fromType?: 'saveRelevance'
  owed?: number
}

declare module '#src/runtime/storageKeys.ts' {
  interface StorageKeys {
    relevanceOrderArr: RelevanceOrders
    relevancePurchasePayArr: RelevancePurchases
  }
}

/**
 * Lists of unpaid sales have already subtracted what returns took off the debt. A sale that was read on its own has the
 * unpaid amount in `OpenAmount`.
 */
export const saleDebtRow = (order: DebtSalesOrder & SaleAmounts, selected = false): DebtRow => ({
  OrderID: order.OrderID,
  partyID: order.CustomerID,
  name: order.CustomerName,
  selected,
  debtOrderDate: formatDatetime(order.OrderDate),
  OrderSum: sum([order.TotalPriceFinal, order.SalesOtherIncome, -order.ExpendTakenOff]),
  OrderDebtSum: order.OpenAmount ?? unpaidSaleAmount(order),
})

export const purchaseDebtRow = (order: DebtPurchaseOrder, selected = false): DebtRow => ({
  OrderID: order.OrderID,
  partyID: order.SupplierID,
  name: order.SupplierName,
  selected,
  debtOrderDate: formatDatetime(order.OrderDate),
  OrderSum: sum([order.TotalPriceFinal, order.SalesOtherIncome]),
  OrderDebtSum: order.OpenAmount ?? unpaidPurchaseAmount(order),
})
