import type { Customer } from '#model/customer.ts'
import { WalkInWholesaleCustomerID } from '#model/customer.ts'
import { httpCustomer } from '#src/datas/customer.ts'
import { httpProduct } from '#src/datas/product.ts'
import { httpSalesOrder } from '#src/datas/sales.ts'
import { httpStore } from '#src/datas/store.ts'
import { getStaffName, getUnitName } from '#src/utils/filter.ts'

const readCustomer = async (customerID: number): Promise<Customer | undefined> =>
  customerID > WalkInWholesaleCustomerID ? (await httpCustomer.getCustomerById(customerID)).Data : undefined

/** A sale with the names that stand behind its numbers; nothing when it can't be read. */
export const readSale = async (orderID: number) => {
  const [{ ret, Data }, staff, accounts, units, setting] = await Promise.all([
    httpSalesOrder.getSaleOrderInfo(orderID), httpStore.getStoreUsers(true), httpStore.getSettleacCounts(), httpProduct.getUnits(), httpCustomer.memberSettingList(),
  ])
  if (ret !== 200 || !Data) return undefined
  const { SalesOrder: order, SaleOrderProducts } = Data
  const customer = await readCustomer(order.CustomerID)
  return {
    order,
    lines: SaleOrderProducts.filter(({ Amount }) => Amount > 0).map(line => ({ ...line, unitName: getUnitName(line.UnitID, units.Data) })),
    account: accounts.Data?.find(({ SettleAccountID }) => SettleAccountID === order.SettleAccountID),
    operator: getStaffName(order.OperatorID, staff.Data),
    /** Customers without a membership have none here. */
    member: customer?.MemberLevel ? customer : undefined,
    setting: setting.Data,
  }
}

export type SaleView = NonNullable<Awaited<ReturnType<typeof readSale>>>
