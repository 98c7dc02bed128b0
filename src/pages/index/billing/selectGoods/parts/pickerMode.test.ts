import { expect, test } from 'vitest'
import { toPickerMode, type PickerMode } from './pickerMode.ts'

test.each<[string, Record<string, string>, Partial<PickerMode>]>([
  ['a sale to a shop',
    { from: 'sales_sale', type: '1', customerid: '9', warehouseID: '2' },
    { prices: 'wholesale', zero: 2, customerID: 9, warehouseID: 2, origin: 'sales_sale' }],
  ['a sale to an agent', { from: 'sales_sale', type: '2', customerid: '9' }, { prices: 'agent', zero: 2 }],
  ['an agent\'s saved return', { type: '2', customerid: '9' }, { prices: 'agent', zero: 0 }],
  ['a purchase return',
    { from: 'purchase', fromPage: 'purchaseReturn', type: '2' },
    { prices: 'purchase', zero: 1, origin: 'purchaseReturn' }],
  ['a saved purchase', { type: '2', warehouseID: '2' }, { prices: 'purchase', zero: 1 }],
  ['a template', { type: '3', ischangePrice: 'true' }, { prices: undefined, countsOnly: true }],
  ['parts of goods', { from: 'assemble', fromSelectComponent: 'true' }, { prices: 'retail', countsOnly: true }],
  ['what is put together from others', { from: 'assemble', fromSelectComponent: 'true', warehouseID: '2' }, { takesStock: true }],
  ['what comes of it',
    { from: 'assemble', fromSelectComponent: 'true', warehouseID: '2', select: 'selectNewProduct' },
    { takesStock: false }],
  ['an offer', { formDetail: 'true', type: '0' }, { prices: 'retail', isOffer: true, zero: 0 }],
])('%s', (_, options, expected) => expect(toPickerMode(options, true)).toMatchObject(expected))

test('without a cart that was handed in, goods stand at their retail price', () => {
  expect(toPickerMode({ type: '1' }, false).prices).toBe('retail')
})
