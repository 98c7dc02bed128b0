import { expect, test } from 'vitest'
import { newGoodsForm, newSettleForm } from '#src/app/document/forms.ts'
import { parseTemplateValue, toTemplateValue } from './formTemplates.ts'

test('a template has neither linked documents nor balances, and what a return would pay back to the card is paid back in money', () => {
  const supplier = { SupplierID: 3, SupplierName: '瓷厂', Payables: 500 }
  const freight = { Pay: 0, SettleAccountID: 0 }
  const payment = {
    ...newSettleForm(), party: supplier, buttonAccount: 4, totalAmount: 80, debtParty: 3,
    relevanceOrderList: [
      { OrderID: 1, partyID: 3, name: '瓷厂', selected: true, debtOrderDate: '', OrderSum: 80, OrderDebtSum: 80 },
    ],
  }
  expect(JSON.parse(toTemplateValue(payment, freight))).toEqual({
    buttonAccount: 4, date: payment.date, OperatorID: 0, totalAmount: 80, Remarks: '',
    party: { SupplierID: 3, SupplierName: '瓷厂' },
  })

  const returnable = {
    Lines: [], TotalPrice: 9, TotalPriceFinal: 9, Fees: 0, Pay: 0,
    CardPay: 9, PointPay: 0, PointTransPrice: 0, Point: 0,
  }
  const kept = JSON.parse(toTemplateValue({
    ...newGoodsForm(), party: supplier, buttonAccount: 4,
    SalesOrderID: 7, PurchaseExpressFeeID: 8, returnable, amountReceivable: 9, memberDebit: 9,
  }, freight))
  for (const own of ['RequestID', 'SalesOrderID', 'PurchaseExpressFeeID', 'returnable']) expect(kept).not.toHaveProperty(own)
  expect(kept).toMatchObject({ memberDebit: 0, realIncome: 9 })
})

test('a template never brings the id of a document, which the next one would replace', () => {
  expect(parseTemplateValue('{"totalAmount":80,"RequestID":"1","PurchaseExpressFeeID":8,"expressItem":{"ExpressID":"SF1"}}')).toEqual({ totalAmount: 80 })
})
