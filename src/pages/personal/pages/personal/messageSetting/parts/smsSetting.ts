import type { SmsSetting, SmsType } from '#model/store.ts'
import { mayKeepMobile } from '#src/utils/inputs.ts'
import { txt } from '#src/utils/txt.ts'

/** For stores that have never saved these settings. */
export const defaultSetting: SmsSetting = {
  SmsWarningMobile: '', SmsWarningCount: 0, StockWarningMobile01: '', StockWarningMobile02: '',
  BusinessOfDayMobile01: '', BusinessOfDayMobile02: '', WarningStatus: 1,
}

/**
 * Why the warning about few remaining text messages can't be switched on: it needs a phone number, and the number of
 * messages at which it is sent.
 */
const warningRefusal = ({ SmsWarningMobile, SmsWarningCount }: SmsSetting, stored?: SmsSetting) => {
  if (!mayKeepMobile(SmsWarningMobile, stored?.SmsWarningMobile)) return txt('请输入有效的手机号码')
  if (!SmsWarningCount) return txt('请输入有效的预警条数')
}

export const canSwitchOnWarning = (setting: SmsSetting, stored?: SmsSetting) => !warningRefusal(setting, stored)

/** An unchanged phone number is accepted, even if it isn't valid. */
export const settingRefusal = (setting: SmsSetting, stored?: SmsSetting) => {
  const refusal = setting.WarningStatus === 1 ? warningRefusal(setting, stored) : undefined
  if (refusal) return refusal
  const isWrong = (['StockWarningMobile01', 'StockWarningMobile02'] as const)
    .some(field => setting[field] && !mayKeepMobile(setting[field], stored?.[field]))
  return isWrong ? txt('请输入有效的手机号码') : undefined
}

/** Groups the kinds of messages by `GroupID`. The first kind of a group has the group's name. */
export const smsGroups = (types: readonly SmsType[]) => {
  const groups = new Map<number, { GroupID: number, name: string, types: SmsType[] }>()
  for (const type of types) {
    const { GroupID, SysTypeName: name } = type
    if (GroupID === -1) continue
    const group = groups.get(GroupID) ?? { GroupID, name, types: [] }
    // In the text, x stands for a value, such as the card balance. The preview shows X.
    group.types.push({ ...type, SmsModelContent: type.SmsModelContent.replaceAll('x', 'X') })
    groups.set(GroupID, group)
  }
  return [...groups.values()].sort((a, b) => a.GroupID - b.GroupID)
}
