import { expect, test } from 'vitest'
import { settingRefusal, smsGroups, defaultSetting } from './smsSetting.ts'

const mobile = '13900000001'

test.each([
  ['with a warning but no phone number are refused', {}, '请输入有效的手机号码'],
  ['with a warning at 0 remaining messages are refused', { SmsWarningMobile: mobile, SmsWarningCount: 0 }, '请输入有效的预警条数'],
  ['with a warning at 50 remaining messages and a phone number are accepted', { SmsWarningMobile: mobile, SmsWarningCount: 50 }, undefined],
  ['with the warning switched off and without phone numbers are accepted', { WarningStatus: 0 }, undefined],
  ['with an invalid phone number for stock warnings are refused', { WarningStatus: 0, StockWarningMobile02: '1390000000' }, '请输入有效的手机号码'],
] as const)('text message settings %s', (_, typed, refusal) => {
  expect(settingRefusal({ ...defaultSetting, ...typed })).toBe(refusal)
})

test('kinds of text messages are sorted by group, without those of the hidden group -1', () => {
  const type = (GroupID: number, SmsModelContent: string) =>
    ({ GroupID, SmsModelContent, SysTypeName: `组${SmsModelContent}`, Des: '', SmsTypeSettingID: 1, Status: true })
  const groups = smsGroups([type(3, 'x元'), type(-1, '无'), type(1, 'b'), type(3, 'c')])
  expect(groups.map(({ name, types }) => [name, ...types.map(({ SmsModelContent }) => SmsModelContent)]))
    .toEqual([['组b', 'b'], ['组x元', 'X元', 'c']])
})
