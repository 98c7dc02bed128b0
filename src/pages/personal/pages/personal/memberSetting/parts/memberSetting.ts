import type { MemberSetting } from '#model/member.ts'
import { txt } from '#src/utils/txt.ts'

type NumberField = 'DiscountLevel1' | 'DiscountLevel2' | 'DiscountLevel3' | 'Point' | 'PointPay' | 'PointMax'

/** An empty field is `undefined`, not 0. */
export type SettingForm = Omit<MemberSetting, NumberField> & Partial<Record<NumberField, number>>

/** For stores that have never saved these settings. */
export const defaultSetting: MemberSetting = {
  MemberSettingID: 0, StoreID: 0, DiscountLevel1: 9.8, DiscountLevel2: 9.5, DiscountLevel3: 9,
  ISDiscount: true, ISPoint: true, Point: 1, PointPay: 2, PointMax: 5000,
}

interface Field {
  name: NumberField
  label: string
  missing: string
  hint?: string
  isWhole?: true
}

interface Tab {
  text: string
  /** The setting that the switch at the top of the tab changes. */
  switchField: 'ISDiscount' | 'ISPoint'
  switchLabel: string
  fields: Field[]
}

export const tabs: Record<1 | 2, Tab> = {
  1: {
    text: txt('会员设置'),
    switchField: 'ISDiscount',
    switchLabel: txt('会员功能开关'),
    fields: [
      { name: 'DiscountLevel1', label: txt('铜牌会员'), missing: txt('请设置铜牌会员折扣') },
      { name: 'DiscountLevel2', label: txt('银牌会员'), missing: txt('请设置银牌会员折扣') },
      { name: 'DiscountLevel3', label: txt('金牌会员'), missing: txt('请设置金牌会员折扣') },
    ],
  },
  2: {
    text: txt('积分设置'),
    switchField: 'ISPoint',
    switchLabel: txt('积分功能开关'),
    fields: [
      { name: 'Point', label: txt('积分获得比例'), missing: txt('请设置积分比例'), hint: txt('1元获得多少积分') },
      { name: 'PointPay', label: txt('积分消费比例'), missing: txt('请设置消费比例'), hint: txt('多少积分抵1元'), isWhole: true },
      { name: 'PointMax', label: txt('最大可用积分'), missing: txt('请设置最大可用积分'), isWhole: true },
    ],
  },
}

export const settingRefusal = (setting: SettingForm, tab: 1 | 2) =>
  tabs[tab].fields.find(({ name }) => setting[name] === undefined)?.missing

/** A stored 0 means that the value was never set, so its field is empty. An entered 0 is accepted. */
export const toSettingForm = (setting: MemberSetting): SettingForm => {
  const shown: SettingForm = { ...setting }
  for (const { name } of [...tabs[1].fields, ...tabs[2].fields]) if (!shown[name]) delete shown[name]
  return shown
}

export const toStoredSetting = ({
  DiscountLevel1 = 0, DiscountLevel2 = 0, DiscountLevel3 = 0, Point = 0, PointPay = 0, PointMax = 0, ...rest
}: SettingForm): MemberSetting =>
  ({ ...rest, DiscountLevel1, DiscountLevel2, DiscountLevel3, Point, PointPay, PointMax })
