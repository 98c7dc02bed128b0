import { reactive } from 'vue'
import { expect, test } from 'vitest'
import type { ReserveOrder, ReserveOrderProduct } from '#model/reserve.ts'
import { withLines } from '#src/app/document/amounts.ts'
import { applyTypedChange } from '#src/app/document/lines.ts'
import { reservationTerms } from '#src/app/document/terms.ts'
import type { ChosenCustomer } from '#src/app/parties/chosenParties.ts'
import { toReservationRequest, toEditedForm, mergeReservation, withCustomer, type EditedReservation } from './editedReservation.ts'

const line = (OrderProductID: number, Price: number): ReserveOrderProduct => ({
  OrderProductID, OrderID: 5, GroupID: 0, StoreID: 1, ProductID: OrderProductID, ProductName: '啤酒', ProductPic: '', Spec: '', UnitID: 1,
  Amount: 2, Price, TotalPrice: 2 * Price, TotalPriceFinal: 2 * Price, PreferentialPrice: 0, Created: '', Cost: 0, Profit: 0, TotalCost: 0,
  Desc: '冷藏', RetailPrice: 100, WholesalePrice: 90, AgentPrice: 85,
})
const ReserveOrder: ReserveOrder = {
  OrderID: 5, GroupID: 0, StoreID: 1, CustomerID: 3, CustomerName: '周建华', Status: 0, Count: 4,
  OrderDate: '', DeliveryDate: '', OperatorID: 1,
  TotalPrice: 160, TotalPriceFinal: 160, EarnestMoney: 0, SettleAccountID: 1, Desc: '', Created: '', ProductNames: '',
}
const customer: ChosenCustomer = { CustomerID: 3, Name: '周建华', CustomerType: 0 }
const wholesale: ChosenCustomer = { ...customer, CustomerID: 4, CustomerType: 1 }
const agent: ChosenCustomer = { ...customer, CustomerID: 5, CustomerType: 2 }

/** A reservation of two pieces at 80 and two gifts. For the first line, 3 pieces at 70 were entered since. */
const typed = (): EditedReservation => {
  const stored = { ReserveOrder, ReserveOrderProducts: [line(1, 80), line(2, 0)] }
  const form = toEditedForm(stored, [])
  const items = form.items.map((each, index) => index ? each : applyTypedChange(each, { price: 70, count: 3 }))
  return reactive({ stored, pageItem: withLines(form, items, reservationTerms), customer, SettleAccountID: 1 })
}

test.each<[string, ChosenCustomer[], number[]]>([
  ['the same customer again keeps its manual price and its gift', [customer], [70, 0]],
  ['a wholesale customer gets the wholesale price and keeps its gift', [wholesale], [90, 0]],
  ['an agent gets the agent price and keeps its gift', [agent], [85, 0]],
  ['other customers and then the first one again gets its stored price and keeps its gift', [wholesale, agent, customer], [80, 0]],
])('a reservation that is given to %s', (_, chosen, prices) => {
  const order = chosen.reduce((before, each) => withCustomer(before, each), typed())
  const { pageItem } = order
  expect(pageItem.items.map(({ price }) => price)).toEqual(prices)
  expect(pageItem).toMatchObject({ totalAmount: 3 * (prices[0] ?? 0), items: [{ count: 3, Description: '冷藏' }, { count: 2 }] })
  expect(toReservationRequest(order).ReserveOrderProducts.map(({ IsTyped }) => IsTyped)).toEqual([prices[0] === 70, false])
})

test('a line that another user has deleted from a reservation is ordered again if its quantity was changed on this phone', () => {
  const order = typed()
  const loaded = { ...order, pageItem: toEditedForm(order.stored, []) }
  const stored = { ReserveOrder, ReserveOrderProducts: [line(2, 0)] }
  const merged = mergeReservation({ ...order, stored, pageItem: toEditedForm(stored, []) }, { loaded, typed: order })
  expect(toReservationRequest(merged).ReserveOrderProducts.map(({ ProductID, Amount }) => [ProductID, Amount])).toEqual([[2, 2], [1, 3]])
})
