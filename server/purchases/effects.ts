import { openPayable } from '#model/openAmount.ts'
import type { PurchaseOrder, PurchaseOrderProduct } from '#model/purchase.ts'
import { account, stock, supplierDebt, type Movement } from '#server/ledger/movements.ts'

type Order = Pick<
  PurchaseOrder,
  'SupplierID' | 'WarehouseID' | 'SettleAccountID' | 'TotalPriceFinal' | 'SalesOtherIncome' | 'Pay' | 'IsArrival'
>

type Lines = readonly Pick<PurchaseOrderProduct, 'ProductID' | 'Amount' | 'TotalPriceFinal'>[]

/** Goods that are still on their way are owed, but don't lie in the warehouse. */
export const purchaseEffects = (order: Order, lines: Lines): Movement[] => [
  ...order.IsArrival === 0
    ? []
    : lines.map(({ ProductID, Amount, TotalPriceFinal }) => stock(ProductID, order.WarehouseID, Amount, TotalPriceFinal / Amount)),
  account(order.SettleAccountID, -order.Pay),
  supplierDebt(order.SupplierID, openPayable(order)),
]

export const purchaseReturnEffects = (order: Order, lines: Lines): Movement[] => [
  ...lines.map(({ ProductID, Amount }) => stock(ProductID, order.WarehouseID, -Amount)),
  account(order.SettleAccountID, order.Pay),
  supplierDebt(order.SupplierID, -openPayable(order)),
]
