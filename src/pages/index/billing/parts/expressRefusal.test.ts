import { expect, test } from 'vitest'
import { expressRefusal } from './expressRefusal.ts'

const note = { ExpressID: ' SF123 ', CustomerMobile: '13912345678', ExpressCompanyName: '顺丰' }

test.each([
  ['with all fields is accepted', undefined, {}],
  ['without an express number is refused', '请输入快递单号', { ExpressID: ' ' }],
  ['with a hyphen in the express number is refused', '请输入正确的快递单号', { ExpressID: 'SF-123' }],
  ['with the stored mobile number is accepted, even if it isn\'t valid', undefined, { CustomerMobile: '0903123456' }],
  ['with a mobile number that begins with 2 is refused', '请输入正确的客户手机号', { CustomerMobile: '23912345678' }],
  ['with a mobile number that lacks a digit is refused', '请输入正确的客户手机号', { CustomerMobile: '1391234567' }],
  ['without a courier is refused', '请输入快递公司名称', { ExpressCompanyName: ' ' }],
])('an express note %s', (_, refusal, change) => expect(expressRefusal({ ...note, ...change }, '0903123456')).toBe(refusal))
