import { expect, test } from 'vitest'
import { expressRefusal } from './expressRefusal.ts'

const note = { ExpressID: ' SF123 ', CustomerMobile: '13912345678', ExpressCompanyName: '顺丰' }

test.each([
  [{}, undefined],
  [{ ExpressID: ' ' }, '请输入快递单号'],
  [{ ExpressID: 'SF-123' }, '请输入正确的快递单号'],
  [{ CustomerMobile: '0903123456' }, undefined],
  [{ CustomerMobile: '23912345678' }, '请输入正确的客户手机号'],
  [{ CustomerMobile: '1391234567' }, '请输入正确的客户手机号'],
  [{ ExpressCompanyName: ' ' }, '请输入快递公司名称'],
])('%o: %s', (change, refusal) => expect(expressRefusal({ ...note, ...change }, '0903123456')).toBe(refusal))
