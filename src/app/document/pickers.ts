import type { CustomerType } from '#model/customer.ts'
import { pageUrl } from '#src/runtime/address.ts'
import type { ChosenCustomer } from '#src/runtime/handovers.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import type { GoodsForm, SettleForm } from './forms.ts'

/** Opens one of the pages that fill a document. Each gets what it starts from through storage, and answers there. */
export const openPicker = (page: string, query = {}) => navigateTo(pageUrl(`/pages/index/billing/${page}`, query))

/** `isDefault` leaves out the customers of the counter. */
export const chooseCustomer = (isDefault = false) => openPicker('selectGuest/selectGuest', isDefault ? { isDefault: 1 } : {})

/** The document's lines are the picker's cart; `type` says by whose prices it offers goods. */
export const chooseGoods = (
  { items, Total, totalAmount, WarehouseID }: GoodsForm, { CustomerID }: ChosenCustomer, from: 'sales_sale' | 'sales_return', type: CustomerType,
) => {
  storage.set('shoppingArr', items)
  storage.set('shopping', { count: Total, money: totalAmount })
  openPicker('selectGoods/selectGoods', { from, type, customerid: CustomerID, warehouseID: WarehouseID })
}

/** The customer's unpaid sales, for a receipt to settle. `fromType` 1: it is a saved one, which has settled some already. */
export const linkSales = ({ debtCustomer, relevanceOrderList }: SettleForm, { StoreID, CustomerID }: Pick<ChosenCustomer, 'StoreID' | 'CustomerID'>, fromType?: 1) => {
  storage.set('relevanceOrderArr', { CustomerID: debtCustomer, relevanceOrderList })
  openPicker('relevanceSalesOrder/relevanceSalesOrder', { StoreID, CustomerID, fromType })
}
