import { isStoredCustomer } from '#src/app/walkIns.ts'
import { pageUrl } from '#src/runtime/address.ts'
import { navigateTo } from '#src/runtime/pages.ts'
import { storage } from '#src/runtime/storage.ts'
import type { Billing } from './billing.ts'
import type { GoodsKind } from './kinds.ts'

/** The pages that fill a bill. Each gets what it starts from through storage, and answers there. */
const open = (page: string, query = {}) => navigateTo(pageUrl(`/pages/index/billing/${page}`, query))

/** `isDefault` leaves out the customers of the counter. */
export const chooseCustomer = (isDefault = false) => open('selectGuest/selectGuest', isDefault ? { isDefault: 1 } : {})

/** The bill's lines are the picker's cart. */
export const chooseGoods = (bill: Billing, { form, from }: GoodsKind) => {
  const { items, Total, totalAmount, WarehouseID } = bill[form]
  const { CustomerType, CustomerID } = bill.customer
  storage.set('shoppingArr', items)
  storage.set('shopping', { count: Total, money: totalAmount })
  open('selectGoods/selectGoods', { from, type: CustomerType, customerid: CustomerID, warehouseID: WarehouseID })
}

export const editIncomeFees = ({ saleShipment }: Billing) => {
  if (saleShipment.otherIncome) storage.set('otherIncome', saleShipment.otherIncome)
  open('selectOtherIncome/selectOtherIncome')
}

export const editExpendFees = ({ saleShipment }: Billing) => {
  if (saleShipment.otherExpend) storage.set('otherExpend', saleShipment.otherExpend)
  open('selectOtherExpend/selectOtherExpend')
}

export const editExpress = ({ saleShipment, customer }: Billing) => {
  if (saleShipment.expressItem) {
    storage.set('billExpressItem', saleShipment.expressItem)
    return open('express', { hasitem: 1 })
  }
  const isKnown = isStoredCustomer(customer)
  open('express', { CustomerMobile: isKnown ? customer.Mobile : '', CustomerName: isKnown ? customer.Name : '' })
}

/** The customer's unpaid sales, for a receipt to settle. */
export const linkSales = ({ salePayment, customer }: Billing) => {
  storage.set('relevanceOrderArr', { CustomerID: salePayment.debtCustomer, relevanceOrderList: salePayment.relevanceOrderList })
  open('relevanceSalesOrder/relevanceSalesOrder', { StoreID: customer.StoreID, CustomerID: customer.CustomerID })
}
