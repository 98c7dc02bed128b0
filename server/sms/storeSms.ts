import { cleanNameForSms, countSmsParts } from '#model/expressSms.ts'
import type { LanguageTag } from '#model/language.ts'
import { isMobile } from '#model/mobileNumber.ts'
import type { Db } from '#server/data/db.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'
import { messageText, withSenderName } from '#server/requests/smsTexts.ts'

export const smsTables = `
  create table if not exists smssetting (
    StoreID integer primary key,
    SmsWarningMobile text not null default '',
    SmsWarningCount integer not null default 0,
    StockWarningMobile01 text not null default '',
    StockWarningMobile02 text not null default '',
    BusinessOfDayMobile01 text not null default '',
    BusinessOfDayMobile02 text not null default '',
    WarningStatus integer not null default 0
  );

  create table if not exists smstypesetting (
    StoreID integer not null,
    SmsTypeSettingID integer not null,
    Status integer not null,
    primary key (StoreID, SmsTypeSettingID)
  ) without rowid;

  create table if not exists ownersms (
    OwnerID integer not null,
    Month text not null,
    Count integer not null,
    primary key (OwnerID, Month)
  ) without rowid;`

/** Messages that a store sends by itself. */
export const smsKinds = [
  { SmsTypeSettingID: 1, GroupID: 1, SysTypeName: '会员通知', Des: '开通会员时通知客户', message: 'memberJoined' },
  { SmsTypeSettingID: 2, GroupID: 1, SysTypeName: '会员通知', Des: '会员余额变动时通知客户', message: 'cardChanged' },
  { SmsTypeSettingID: 3, GroupID: 2, SysTypeName: '库存预警', Des: '库存低于下限时通知店主', message: 'stockLow' },
] as const

export const SmsKind = { memberJoined: 1, cardChanged: 2, stockLow: 3 } as const

const memberSmsKinds = [SmsKind.memberJoined, SmsKind.cardChanged]

/** A new store sends no messages to its customers until the owner switches them on. A choice that is already stored stays. */
export const turnOffMemberSms = (db: Db, StoreID: number) => {
  for (const kind of memberSmsKinds) {
    db.run('insert or ignore into smstypesetting (StoreID, SmsTypeSettingID, Status) values (?, ?, 0)', StoreID, kind)
  }
}

const monthOf = (now: Date) => stamp(now).slice(0, 7)

/** Messages that the store's owner may still send this month. All stores of an owner share this number. */
export const countSmsLeft = ({ db, StoreID, now, services }: Call) => {
  const { Count } = db.get<{ Count: number }>(
    'select Count from ownersms join store on Creator = OwnerID where StoreID = ? and Month = ?',
    StoreID, monthOf(now),
  ) ?? { Count: 0 }
  return Math.max(services.smsPerMonth - Count, 0)
}

/** The language in which the store's owner used the app last. */
export const findStoreLanguage = ({ db, StoreID }: Pick<Call, 'db' | 'StoreID'>) =>
  db.get<{ Language: LanguageTag }>('select Language from store join user on UserID = Creator where StoreID = ?', StoreID)
    ?.Language ?? 'zh-CN'

/** Sends a message and counts it for the store's owner. Returns false if the owner has too few messages left this month. */
export const sendStoreSms = async (call: Call, To: string, textFor: (shopName: string) => string) => {
  const { db, StoreID, now, services } = call
  const { ShopName } = db.get<{ ShopName: string }>('select ShopName from store where StoreID = ?', StoreID) ?? { ShopName: '' }
  const Text = textFor(ShopName)
  const smsLeftBefore = countSmsLeft(call)
  const smsLeft = smsLeftBefore - countSmsParts(Text)
  if (smsLeft < 0) return false
  db.run(`
    insert into ownersms (OwnerID, Month, Count) select Creator, ?2, ?3 from store where StoreID = ?1
    on conflict do update set Count = Count + ?3`, StoreID, monthOf(now), smsLeftBefore - smsLeft)
  await services.sendSms({ To, Text })
  const warning = db.get<{ SmsWarningMobile: string }>(`
    select SmsWarningMobile from smssetting
    where StoreID = ? and WarningStatus = 1 and SmsWarningCount >= ? and SmsWarningCount < ?`, StoreID, smsLeft, smsLeftBefore)
  const language = findStoreLanguage(call)
  if (warning) {
    await services.sendSms({
      To: warning.SmsWarningMobile,
      Text: withSenderName(language, cleanNameForSms(ShopName), messageText(language, 'fewLeft', smsLeft)),
    })
  }
  return true
}

/** Sends a message once the request is saved, unless the owner switched this kind off. */
export const notifyBySms = (call: Call, kind: typeof SmsKind[keyof typeof SmsKind], To: string, ...values: (string | number)[]) => {
  const { db, StoreID } = call
  const isOff = db.get('select 1 from smstypesetting where StoreID = ? and SmsTypeSettingID = ? and Status = 0', StoreID, kind)
  const message = smsKinds.find(({ SmsTypeSettingID }) => SmsTypeSettingID === kind)?.message
  if (isOff || !message || !isMobile(To)) return
  const language = findStoreLanguage(call)
  const text = messageText(language, message, ...values.map(value => typeof value === 'string' ? cleanNameForSms(value) : value))
  call.whenSaved(() => sendStoreSms(call, To, shopName => withSenderName(language, cleanNameForSms(shopName), text)))
}
