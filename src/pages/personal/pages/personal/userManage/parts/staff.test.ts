import { expect, test } from 'vitest'
import { memberRefusal } from './staff.ts'

test.each([
  [{}, undefined],
  [{ Mobile: '23900000001' }, '请输入正确的手机号'],
  [{ Mobile: '888888' }, undefined],
  [{ UserName: ' ' }, '请输入要添加人的姓名'],
  [{ Email: 'li.xiao-mei_1@mail.shop-a.com.cn' }, undefined],
  [{ Email: 'li@localhost' }, '您输入的邮箱格式不正确'],
])('%o: %s', (typed, refusal) => {
  expect(memberRefusal({ Mobile: '13900000001', UserName: '小李', Email: '', ...typed }, { Mobile: '888888' })).toBe(refusal)
})
