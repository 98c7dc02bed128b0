import { expect, test } from 'vitest'
import { saleDebtRow } from './debts.ts'

const order = { OrderID: 12, OrderDate: '2024-05-03T09:05:07', CustomerID: 3, CustomerName: '王小明' }

test.each([
  ['the unpaid amount of a sale counts extra fees, card and points', {
    TotalPriceFinal: 100, SalesOtherIncome: 10, ExpendTakenOff: 5, Pay: 50, CardPay: 20, PointTransPrice: 5,
  }, 105, 30],
  ['a sale that was paid in full never looks overpaid, even after the store\'s own costs are subtracted', {
    TotalPriceFinal: 99.9, SalesOtherIncome: 0, ExpendTakenOff: 5, Pay: 99.9, CardPay: 0, PointTransPrice: 0,
  }, 94.9, 0],
  ['the unpaid amount of a sale is lower by what its returns took off the debt', {
    TotalPriceFinal: 100, SalesOtherIncome: 0, ExpendTakenOff: 0, Pay: 40, CardPay: 0, PointTransPrice: 0, OpenAmount: 25,
  }, 100, 25],
])('%s', (_, amounts, OrderSum, OrderDebtSum) =>
  expect(saleDebtRow({ ...order, ...amounts })).toMatchObject({ OrderSum, OrderDebtSum, debtOrderDate: '2024-05-03 09:05', selected: false }))
