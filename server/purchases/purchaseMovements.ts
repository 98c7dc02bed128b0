import { unpaidPurchaseAmount } from '#model/unpaidAmount.ts'
import type { PurchaseOrder, PurchaseOrderProduct } from '#model/purchase.ts'
import { accountMovement, stockMovement, supplierDebtMovement, type Movement } from '#server/ledger/movements.ts'

type Order = Pick<
  PurchaseOrder,
  'SupplierID' | 'WarehouseID' | 'SettleAccountID' | 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay' | 'IsArrival'
>

type Lines = readonly Pick<PurchaseOrderProduct, 'ProductID' | 'Amount' | 'TotalPriceFinal'>[]

/** Products that are still on the way count as debt, but not as stock. */
export const purchaseMovements = (order: Order, lines: Lines): Movement[] => [
  ...order.IsArrival === 0
    ? []
    : lines.map(({ ProductID, Amount, TotalPriceFinal }) => stockMovement(ProductID, order.WarehouseID, Amount, TotalPriceFinal / Amount)),
  accountMovement(order.SettleAccountID, -order.Pay),
  supplierDebtMovement(order.SupplierID, unpaidPurchaseAmount(order)),
]

export const purchaseReturnMovements = (order: Order, lines: Lines): Movement[] => [
  ...lines.map(({ ProductID, Amount }) => stockMovement(ProductID, order.WarehouseID, -Amount)),
  accountMovement(order.SettleAccountID, order.Pay),
  supplierDebtMovement(order.SupplierID, -unpaidPurchaseAmount(order)),
]
