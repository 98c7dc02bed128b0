/*
 * Checks which store names are refused and with which notice: 30 characters pass and 31 don't, and
 * "©" is refused alone but accepted after a letter.
 */
import { expect, test } from 'vitest'
import { storeNameError } from './storeName.ts'

test.each([
  ['晨光百货', undefined],
  ['  A&B-超市 (城东) No.1 "老店"  ', undefined],
  ['店'.repeat(30), undefined],
  ['店'.repeat(31), '店铺名称不能超过30个字符'],
  ['   ', '请输入店铺名称'],
  ['晨光/百货', '不能输入特殊字符'],
  ['晨光，百货', '不能输入特殊字符'],
  ['back\\slash', '不能输入特殊字符'],
  ['晨光😀', '无法识别特殊字符'],
  ['©', '无法识别特殊字符'],
  ['a©', undefined],
])('the check of the store name "%s" finds the error %s', (name, error) => {
  expect(storeNameError(name)).toBe(error)
})
