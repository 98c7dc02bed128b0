import { expect, test } from 'vitest'
import { expressRefusal } from './expressRefusal.ts'

const note = { ExpressID: ' SF123 ', CustomerMobile: '13912345678', ExpressCompanyName: '顺丰' }

test.each([
  ['all fields', undefined, {}],
  ['an empty express number', '请输入快递单号', { ExpressID: ' ' }],
  ['a hyphen in the express number', '请输入正确的快递单号', { ExpressID: 'SF-123' }],
  ['the stored mobile number', undefined, { CustomerMobile: '0903123456' }],
  ['a mobile number that begins with 2', '请输入正确的客户手机号', { CustomerMobile: '23912345678' }],
  ['a mobile number with a missing digit', '请输入正确的客户手机号', { CustomerMobile: '1391234567' }],
  ['an empty courier', '请输入快递公司名称', { ExpressCompanyName: ' ' }],
])('the refusal of an express note with %s is: %s', (_, refusal, change) => expect(expressRefusal({ ...note, ...change }, '0903123456')).toBe(refusal))
