import { expect, test } from 'vitest'
import { toStoredSetting, settingRefusal, toSettingForm, defaultSetting } from './memberSetting.ts'

test.each([
  [{ DiscountLevel3: undefined }, 1, '请设置金牌会员折扣'],
  [{ DiscountLevel3: toSettingForm({ ...defaultSetting, DiscountLevel3: 0 }).DiscountLevel3 }, 1, '请设置金牌会员折扣'],
  [{ DiscountLevel3: 0 }, 1, undefined],
  [{ Point: undefined }, 1, undefined],
  [{ Point: undefined }, 2, '请设置积分比例'],
] as const)('%o on tab %i: %s', (typed, tab, refusal) => expect(settingRefusal({ ...defaultSetting, ...typed }, tab)).toBe(refusal))

test('both tabs are saved together; what is empty is 0', () =>
  expect(toStoredSetting({ ...defaultSetting, DiscountLevel1: 9.75, PointMax: undefined }))
    .toEqual({ ...defaultSetting, DiscountLevel1: 9.75, PointMax: 0 }))
