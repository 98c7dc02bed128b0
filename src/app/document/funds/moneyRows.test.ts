import { expect, it } from 'vitest'
import type { DocumentTypeCode } from '#model/document.ts'
import type { Flag } from '#model/reply.ts'
import { documentNumber } from './moneyRows.ts'

it.each<[document: string, number: string, DocumentTypeCode, Flag]>([
  ['a sale', 'XSD7', 'XSD', 0],
  ['a sales return', 'XTD7', 'XSD', 1],
  ['a purchase return', 'JTD7', 'JHD', 1],
  ['the deposit of a reservation', 'XSDD7', 'YDD', 0],
  ['an express fee', 'KDD7', 'KDD', 0],
  ['an express fee in the movements of an account', 'KDD7', 'XSYF', 0],
])('in a list of money, %s has the document number %s', (_, number, OrderType, IsReturn) => {
  expect(documentNumber({ OrderType, IsReturn, OrderID: 7 })).toBe(number)
})
