import { expect, test } from 'vitest'
import { settingRefusal, smsGroups, defaultSetting } from './smsSetting.ts'

const mobile = '13900000001'

test.each([
  ['a warning without a number', {}, '请输入有效的手机号码'],
  ['a warning at no message', { SmsWarningMobile: mobile, SmsWarningCount: 0 }, '请输入有效的预警条数'],
  ['a warning that can be sent', { SmsWarningMobile: mobile, SmsWarningCount: 50 }, undefined],
  ['no warning, and nothing typed', { WarningStatus: 0 }, undefined],
  ['a short number for the stock', { WarningStatus: 0, StockWarningMobile02: '1390000000' }, '请输入有效的手机号码'],
] as const)('%s', (_name, typed, refusal) => {
  expect(settingRefusal({ ...defaultSetting, ...typed })).toBe(refusal)
})

test('kinds of messages stand in the order of their groups', () => {
  const type = (GroupID: number, SmsModelContent: string) =>
    ({ GroupID, SmsModelContent, SysTypeName: `组${SmsModelContent}`, Des: '', SmsTypeSettingID: 1, Status: true })
  const groups = smsGroups([type(3, 'x元'), type(-1, '无'), type(1, 'b'), type(3, 'c')])
  expect(groups.map(({ name, types }) => [name, ...types.map(({ SmsModelContent }) => SmsModelContent)]))
    .toEqual([['组b', 'b'], ['组x元', 'X元', 'c']])
})
