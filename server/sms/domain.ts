import { z } from 'zod'
import { expressText } from '#model/express.ts'
import type { SmsSetting, SmsType } from '#model/store.ts'
import type { Domain } from '#server/domain.ts'
import { flag, int, text } from '#server/fields.ts'
import { done, everyone, get, post, put, refuse, saved } from '#server/http.ts'
import { sendForStore, smsKinds, smsTables } from '#server/sms/storeSms.ts'

const unset: SmsSetting = {
  SmsWarningMobile: '', SmsWarningCount: 0, StockWarningMobile01: '', StockWarningMobile02: '', BusinessOfDayMobile01: '', BusinessOfDayMobile02: '', WarningStatus: 0,
}

export const sms: Domain = {
  tables: smsTables,
  routes: [
    get('/sms/smssetting', ({ db, StoreID }) => done(db.get<SmsSetting>('select * from smssetting where StoreID = ?', StoreID) ?? unset), everyone),

    put('/sms/smssetting', z.object({
      SmsWarningMobile: text, SmsWarningCount: int, StockWarningMobile01: text, StockWarningMobile02: text,
      BusinessOfDayMobile01: text, BusinessOfDayMobile02: text, WarningStatus: flag,
    }), ({ db, StoreID }, setting) => {
      if (setting.WarningStatus && (setting.SmsWarningCount < 1 || !setting.SmsWarningMobile)) refuse('请先完善短信预警设置')
      if (!db.update('smssetting', setting, { StoreID })) db.insert('smssetting', { ...setting, StoreID })
      return saved()
    }, { only: 'master' }),

    get('/sms/smstype/list', ({ db, StoreID }) => {
      const off = db.all<{ SmsTypeSettingID: number }>('select SmsTypeSettingID from smstypesetting where StoreID = ? and Status = 0', StoreID).map(({ SmsTypeSettingID }) => SmsTypeSettingID)
      return done(smsKinds.map((kind): SmsType => ({ ...kind, Status: !off.includes(kind.SmsTypeSettingID) })))
    }, everyone),

    put('/sms/smstypesetting', z.object({ SmsTypeSettingID: int, Status: flag }), ({ db, StoreID }, { SmsTypeSettingID, Status }) => {
      if (!smsKinds.some(kind => kind.SmsTypeSettingID === SmsTypeSettingID)) refuse('没有这种短信')
      db.run('insert or replace into smstypesetting (StoreID, SmsTypeSettingID, Status) values (?, ?, ?)', StoreID, SmsTypeSettingID, Status)
      return saved()
    }, { only: 'master' }),

    post('/sms/v1/express', z.object({ CustomerName: text, ExpressID: text, ExpressName: text, ToMobile: text, ContactMobile: text }), async (call, body) => {
      if (!/^1\d{10}$/.test(body.ToMobile)) refuse('客户的手机号码有误')
      // Billing leaves the name to the note that was saved just before.
      const note = call.db.get<{ CustomerName: string }>('select CustomerName from expressorder where StoreID = ? and ExpressID = ? order by ExpressOrderID desc', call.StoreID, body.ExpressID.trim())
      const sent = await sendForStore(call, body.ToMobile, shopName => expressText({ ...body, CustomerName: body.CustomerName || note?.CustomerName }, shopName))
      return sent ? done() : { ret: 404, Msg: '可用短信不足' }
    }, { everyone: true, waits: true }),
  ],
}
