import { expect, it } from 'vitest'
import { documentNumber } from './moneyRows.ts'

it.each([
  ['XSD', 0, 'XSD7'],
  ['XSD', 1, 'XTD7'],
  ['JHD', 1, 'JTD7'],
  ['YDD', 0, 'XSDD7'],
  ['KDD', 0, 'KDD7'],
  ['XSYF', 0, 'KDD7'],
] as const)('a row of money with the code %s (return: %i) has the document number %s', (OrderType, IsReturn, number) => {
  expect(documentNumber({ OrderType, IsReturn, OrderID: 7 })).toBe(number)
})
