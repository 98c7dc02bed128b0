import type { Edited } from '#model/reply.ts'
import type { ExpressSms } from '#model/sales.ts'
import type { SmsSetting, SmsType, SmsTypeSwitch } from '#model/store.ts'
import { get, post, put } from '#src/datas/http.ts'

export const httpSms = {
  getSmsSetting: () => get<SmsSetting>('/sms/smssetting'),
  updateSmsSetting: (setting: Edited<SmsSetting>) => put('/sms/smssetting', setting),
  getSmsTypeList: () => get<SmsType[]>('/sms/smstype/list'),
  updateSmsTypeSetting: (change: SmsTypeSwitch) => put('/sms/smstypesetting', change),
  postSmsExpress: (sms: ExpressSms) => post('/sms/v1/express', sms),
}
