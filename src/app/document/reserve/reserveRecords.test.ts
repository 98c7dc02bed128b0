import { expect, test } from 'vitest'
import type { ReserveOrder } from '#model/reserve.ts'
import type { SalesOrder } from '#model/sales.ts'
import { printedUnpaidAmount } from '#src/app/print/printData.ts'
import { printedReservation } from './reserveRecords.ts'

const order: ReserveOrder = {
  OrderID: 5, GroupID: 0, StoreID: 1, CustomerID: 3, CustomerName: '周建华',
  Status: 0, Count: 10, OrderDate: '2024-05-01', DeliveryDate: '2024-05-02', OperatorID: 1,
  TotalPrice: 300, TotalPriceFinal: 300, EarnestMoney: 100, RemainEarnestMoney: 100,
  SettleAccountID: 1, Desc: '', Created: '', ProductNames: '啤酒',
}
const crates = (Amount: number) => ({ ProductID: 1, ProductName: '啤酒', ProductPic: '', Amount, Price: 30, TotalPrice: 30 * Amount })
const sale = (fields: Partial<SalesOrder>): SalesOrder => ({
  OrderID: 1, GroupID: 0, StoreID: 1, CustomerID: 3, CustomerName: '周建华', Status: 0, Count: 0, OrderDate: '', OrderType: 0,
  Pay: 0, CardPay: 0, Point: 0, PointPay: 0, PointTransPrice: 0, SalesmanID: 0, OperatorID: 1,
  TotalPrice: 0, TotalPriceFinal: 0, SettleAccountID: 1, WarehouseID: 0, Desc: '', Created: '',
  Cost: 0, Profit: 0, ExpressID: '', ProductNames: '', ...fields,
})

test.each<[string, Partial<ReserveOrder>, number, SalesOrder[], { due: number, open: number, rate?: number }]>([
  ['the total less the deposit if nothing is delivered yet', {}, 10,
    [],
    { due: 300, open: 200 }],
  ['the products still to be delivered if the others are paid', { Status: 1, RemainEarnestMoney: 0 }, 4,
    [sale({ TotalPriceFinal: 180, EarnestPay: 100, Pay: 80 })],
    { due: 120, open: 120 }],
  ['nothing if all is delivered and paid', { Status: 2, RemainEarnestMoney: 0 }, 10,
    [sale({ TotalPriceFinal: 180, EarnestPay: 100, Pay: 80 }), sale({ TotalPriceFinal: 108, Pay: 108 })],
    { due: 288, open: 0, rate: 96 }],
  ['the unpaid part of the last delivery if the earlier one is settled', { Status: 2, RemainEarnestMoney: 0 }, 10,
    [sale({ TotalPriceFinal: 180, OpenAmount: 180, IsRepayment: 1 }), sale({ TotalPriceFinal: 120, Pay: 20 })],
    { due: 300, open: 100 }],
])('a printed reservation asks the customer to pay %s', (_, fields, pieces, sales, { due, open, rate = 100 }) => {
  const { order: printed } = printedReservation({ ...order, ...fields }, [crates(pieces)], sales)
  expect([printed.TotalPriceFinal, printed.discountRate, printedUnpaidAmount(printed)]).toEqual([due, rate, open])
})

test('a printed reservation that is completed shows money, card, points and returns as separate amounts', () => {
  const sales = [
    sale({ TotalPriceFinal: 180, EarnestPay: 100, CardPay: 65, PointTransPrice: 15 }),
    sale({ TotalPriceFinal: 120, SalesOtherIncome: 9, Pay: 20, OpenAmount: 79 }),
  ]
  const { order: printed } = printedReservation({ ...order, Status: 2 }, [crates(10)], sales)
  expect(printed).toMatchObject({ SalesOtherIncome: 9, Pay: 120, CardPay: 65, PointTransPrice: 15, Returned: 30 })
  expect(printedUnpaidAmount(printed)).toBe(79)
})
