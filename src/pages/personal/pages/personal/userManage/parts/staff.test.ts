import { expect, test } from 'vitest'
import { staffRefusal } from './staff.ts'

test.each([
  ['with valid data are accepted', {}, undefined],
  ['with an invalid phone number are refused', { Mobile: '23900000001' }, '请输入正确的手机号'],
  ['with an invalid phone number that was stored before are accepted', { Mobile: '888888' }, undefined],
  ['without a name are refused', { UserName: ' ' }, '请输入要添加人的姓名'],
  ['with a long email address are accepted', { Email: 'li.xiao-mei_1@mail.shop-a.com.cn' }, undefined],
  ['with an email address without a full domain are refused', { Email: 'li@localhost' }, '您输入的邮箱格式不正确'],
])('changes to an employee %s', (_, typed, refusal) => {
  expect(staffRefusal({ Mobile: '13900000001', UserName: '小李', Email: '', ...typed }, { Mobile: '888888' })).toBe(refusal)
})
