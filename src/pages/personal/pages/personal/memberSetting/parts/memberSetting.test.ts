import { expect, test } from 'vitest'
import { toStoredSetting, settingRefusal, toSettingForm, defaultSetting } from './memberSetting.ts'

test.each([
  ['without a discount for a member level are refused', { DiscountLevel3: undefined }, 1, '请设置金牌会员折扣'],
  ['with a discount that is stored as 0 are refused', { DiscountLevel3: toSettingForm({ ...defaultSetting, DiscountLevel3: 0 }).DiscountLevel3 }, 1, '请设置金牌会员折扣'],
  ['with a discount that was entered as 0 are accepted', { DiscountLevel3: 0 }, 1, undefined],
  ['with an empty field in the other tab are accepted', { Point: undefined }, 1, undefined],
  ['without a rate for points are refused', { Point: undefined }, 2, '请设置积分比例'],
] as const)('member settings %s', (_, typed, tab, refusal) => expect(settingRefusal({ ...defaultSetting, ...typed }, tab)).toBe(refusal))

test('the member settings of both tabs are saved together, with 0 for empty fields', () =>
  expect(toStoredSetting({ ...defaultSetting, DiscountLevel1: 9.75, PointMax: undefined }))
    .toEqual({ ...defaultSetting, DiscountLevel1: 9.75, PointMax: 0 }))
