import { unpaidSaleAmount, unpaidPurchaseAmount, type SaleAmounts } from '#model/unpaidAmount.ts'
import type { DebtPurchaseOrder } from '#model/purchase.ts'
import type { DebtSalesOrder } from '#model/sales.ts'
import { sum } from '#src/utils/compute.ts'
import { formatDatetime } from '#src/utils/dates.ts'

/** A document that a receipt or a payment may settle. */
export interface DebtRow {
  OrderID: number
  /** Whose it is. */
  partyID: number
  name: string
  selected: boolean
  /** YYYY-MM-DD hh:mm */
  debtOrderDate: string
  OrderSum: number
  /** What is still owed of it. */
  OrderDebtSum: number
}

interface RelevanceOrders {
  /** Whose sales they are; 0 = none were read yet. */
  CustomerID: number
  /** All that were offered, chosen or not. */
  relevanceOrderList: DebtRow[]
  owed?: number
}

interface RelevancePurchases {
  /** Whose purchases they are; 0 = none were read yet. */
  SupplierID: number
  /** All that were offered, chosen or not. */
  relevancePurchasePayList?: DebtRow[]
  /** What a saved payment has settled, on the way to the list. */
  relevancePurchasePayArr?: DebtRow[]
  /** It is the list's answer, not what the list was opened with. */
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
 * A sale that a receipt may settle, with what it came to and what is still owed of it.
 * Lists count what returns took off the debt as paid; the document itself tells it.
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

/** The same for a purchase and a payment. */
export const purchaseDebtRow = (order: DebtPurchaseOrder, selected = false): DebtRow => ({
  OrderID: order.OrderID,
  partyID: order.SupplierID,
  name: order.SupplierName,
  selected,
  debtOrderDate: formatDatetime(order.OrderDate),
  OrderSum: sum([order.TotalPriceFinal, order.SalesOtherIncome]),
  OrderDebtSum: order.OpenAmount ?? unpaidPurchaseAmount(order),
})
