import { expect, test } from 'vitest'
import { toPickerMode, type PickerMode } from './pickerMode.ts'

test.each<[string, Record<string, string>, Partial<PickerMode>]>([
  ['a sale to a wholesale customer shows wholesale prices and only products in stock',
    { from: 'sales_sale', type: '1', customerid: '9', warehouseID: '2' },
    { prices: 'wholesale', zero: 2, customerID: 9, warehouseID: 2, origin: 'sales_sale' }],
  ['a sale to an agent shows agent prices and only products in stock', { from: 'sales_sale', type: '2', customerid: '9' }, { prices: 'agent', zero: 2 }],
  ['an agent\'s saved return shows agent prices and all products', { type: '2', customerid: '9' }, { prices: 'agent', zero: 0 }],
  ['a purchase return shows purchase prices and only products with stock tracking',
    { from: 'purchase', fromPage: 'purchaseReturn', type: '2' },
    { prices: 'purchase', zero: 1, origin: 'purchaseReturn' }],
  ['a saved purchase shows purchase prices and only products with stock tracking', { type: '2', warehouseID: '2' }, { prices: 'purchase', zero: 1 }],
  ['a template shows no prices', { type: '3', ischangePrice: 'true' }, { prices: undefined, countsOnly: true }],
  ['the parts of a product asks only for quantities', { from: 'assemble', fromSelectComponent: 'true' }, { prices: 'retail', countsOnly: true }],
  ['the parts of an assembly takes products from the stock', { from: 'assemble', fromSelectComponent: 'true', warehouseID: '2' }, { takesStock: true }],
  ['the result of an assembly takes nothing from the stock',
    { from: 'assemble', fromSelectComponent: 'true', warehouseID: '2', select: 'selectNewProduct' },
    { takesStock: false }],
  ['a quote shows retail prices and all products', { formDetail: 'true', type: '0' }, { prices: 'retail', isOffer: true, zero: 0 }],
])('the product picker for %s', (_, options, expected) => expect(toPickerMode(options, true)).toMatchObject(expected))

test('the product picker shows retail prices if the previous page passed no cart', () => {
  expect(toPickerMode({ type: '1' }, false).prices).toBe('retail')
})
