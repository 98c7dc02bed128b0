import { expect, test } from 'vitest'
import type { ReserveOrder } from '#model/reserve.ts'
import { withLines } from '#src/app/document/amounts.ts'
import { newGoodsForm, type BillLine } from '#src/app/document/forms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosen.ts'
import { reservationTerms, withCustomer } from './editing.ts'

const line = (price: number): BillLine =>
  ({ ProductID: 1, ProductName: '啤酒', ProductPic: '', BarCode: '', Spec: '', UnitID: 1, count: 2, price, goodsMoney: 2 * price, RetailPrice: 100, WholesalePrice: 90 })
const order: ReserveOrder = {
  OrderID: 5, GroupID: 0, StoreID: 1, CustomerID: 3, CustomerName: '周建华', Status: 0, Count: 4, OrderDate: '', DeliveryDate: '', OperatorID: 1,
  TotalPrice: 160, TotalPriceFinal: 160, EarnestMoney: 0, SettleAccountID: 1, Desc: '', Created: '', ProductNames: '',
}
const customer: ChosenCustomer = { CustomerID: 3, Name: '周建华', CustomerType: 0 }

test.each<[string, ChosenCustomer, number[]]>([
  ['who is picked again keeps what he was promised', customer, [80, 0]],
  ['another one brings his prices, but a gift stays one', { ...customer, CustomerID: 4, CustomerType: 1 }, [90, 0]],
  ['an agent changes none', { ...customer, CustomerID: 5, CustomerType: 2 }, [80, 0]],
])('a customer of an order: %s', (_, chosen, prices) => {
  const edited = { stored: { ReserveOrder: order, ReserveOrderProducts: [] }, pageItem: withLines(newGoodsForm(), [line(80), line(0)], reservationTerms), customer, SettleAccountID: 1 }
  const { pageItem } = withCustomer(edited, chosen)
  expect([pageItem.items.map(({ price }) => price), pageItem.totalAmount]).toEqual([prices, 2 * (prices[0] ?? 0)])
})
