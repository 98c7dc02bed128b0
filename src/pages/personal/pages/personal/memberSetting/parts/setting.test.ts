import { expect, test } from 'vitest'
import { sentSetting, settingRefusal, shownSetting, usualSetting } from './setting.ts'

test.each([
  [{ DiscountLevel3: undefined }, 1, '请设置金牌会员折扣'],
  [{ DiscountLevel3: shownSetting({ ...usualSetting, DiscountLevel3: 0 }).DiscountLevel3 }, 1, '请设置金牌会员折扣'],
  [{ DiscountLevel3: 0 }, 1, undefined],
  [{ Point: undefined }, 1, undefined],
  [{ Point: undefined }, 2, '请设置积分比例'],
] as const)('%o on tab %i: %s', (typed, tab, refusal) => expect(settingRefusal({ ...usualSetting, ...typed }, tab)).toBe(refusal))

test('both tabs are saved together; what is empty is 0', () =>
  expect(sentSetting({ ...usualSetting, DiscountLevel1: 9.75, PointMax: undefined }))
    .toEqual({ ...usualSetting, DiscountLevel1: 9.75, PointMax: 0 }))
