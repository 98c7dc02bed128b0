import { z } from 'zod'
import { composeExpressSms } from '#model/expressSms.ts'
import { isMobile } from '#model/mobileNumber.ts'
import type { ExpressSms } from '#model/sales.ts'
import type { SmsSetting, SmsType } from '#model/store.ts'
import { done, refuse, saved } from '#server/requests/replies.ts'
import type { Domain } from '#server/requests/domain.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { flag, int, text } from '#server/requests/fields.ts'
import { get, post, put, type Call } from '#server/requests/http.ts'
import { messageText } from '#server/requests/smsTexts.ts'
import { findStoreLanguage, sendStoreSms, smsKinds, smsTables } from '#server/sms/storeSms.ts'

const emptySetting: SmsSetting = {
  SmsWarningMobile: '', SmsWarningCount: 0,
  StockWarningMobile01: '', StockWarningMobile02: '',
  BusinessOfDayMobile01: '', BusinessOfDayMobile02: '',
  WarningStatus: 0,
}

const findSmsSetting = ({ db, StoreID }: Call) => db.get<SmsSetting>('select * from smssetting where StoreID = ?', StoreID)

export const sms: Domain = {
  tables: smsTables,
  routes: [
    get('/sms/smssetting', call => done(findSmsSetting(call) ?? emptySetting), { only: 'master' }),

    put('/sms/smssetting', z.object({
      SmsWarningMobile: text, SmsWarningCount: int, StockWarningMobile01: text, StockWarningMobile02: text,
      BusinessOfDayMobile01: text, BusinessOfDayMobile02: text, WarningStatus: flag, Before: oldValues,
    }), (call, { Before, ...sent }) => {
      const { db, StoreID } = call
      const stored = findSmsSetting(call)
      const setting = stored ? mergeEdit(sent, stored, Before) : sent
      const { WarningStatus, SmsWarningCount, SmsWarningMobile, StockWarningMobile01, StockWarningMobile02 } = setting
      if (WarningStatus && (SmsWarningCount < 1 || !SmsWarningMobile)) refuse('请先完善短信预警设置')
      const storedNumbers = stored && [stored.SmsWarningMobile, stored.StockWarningMobile01, stored.StockWarningMobile02]
      if ([WarningStatus && SmsWarningMobile, StockWarningMobile01, StockWarningMobile02]
        .some(mobile => mobile && !isMobile(mobile) && !storedNumbers?.includes(mobile))) refuse('请输入有效的手机号码')
      if (stored) db.update('smssetting', setting, { StoreID })
      else db.insert('smssetting', { ...setting, StoreID })
      return saved()
    }, { only: 'master' }),

    get('/sms/smstype/list', call => {
      const { db, StoreID } = call
      const disabledKinds = db
        .all<{ SmsTypeSettingID: number }>('select SmsTypeSettingID from smstypesetting where StoreID = ? and Status = 0', StoreID)
        .map(({ SmsTypeSettingID }) => SmsTypeSettingID)
      const language = findStoreLanguage(call)
      // The preview shows X in place of each value.
      return done(smsKinds.map(({ message, ...kind }): SmsType => ({
        ...kind,
        SmsModelContent: messageText(language, message, 'X', 'X', 'X'),
        Status: !disabledKinds.includes(kind.SmsTypeSettingID),
      })))
    }, { only: 'master' }),

    put('/sms/smstypesetting', z.object({ SmsTypeSettingID: int, Status: flag }), ({ db, StoreID }, { SmsTypeSettingID, Status }) => {
      if (!smsKinds.some(kind => kind.SmsTypeSettingID === SmsTypeSettingID)) refuse('提交的内容有误，请检查后重试')
      db.run(
        'insert or replace into smstypesetting (StoreID, SmsTypeSettingID, Status) values (?, ?, ?)',
        StoreID, SmsTypeSettingID, Status,
      )
      return saved()
    }, { only: 'master' }),

    // The text comes from a saved express note and goes only to that note's customer, so that nobody can send other texts.
    post('/sms/v1/express', z.object({ ExpressID: text, ToMobile: text }), async (call, { ExpressID, ToMobile }) => {
      if (!isMobile(ToMobile)) refuse('请输入有效的手机号码')
      const note = call.db.get<ExpressSms>(`
        select CustomerName, ExpressID, ExpressCompanyName as ExpressName, CustomerMobile as ToMobile, StoreMobile as ContactMobile
        from expressorder where StoreID = ? and ExpressID = ? and CustomerMobile = ?
        order by ExpressOrderID desc`, call.StoreID, ExpressID.trim(), ToMobile) ?? refuse('单据不存在或已被删除')
      const sent = await sendStoreSms(call, ToMobile, shopName => composeExpressSms(note, shopName, call.services.company))
      return sent ? done() : { ret: 404, Msg: '可用短信不足' }
    }, { everyone: true, isAsync: true }),
  ],
}
