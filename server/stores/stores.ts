import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { Store, StoreListRow } from '#model/store.ts'
import { maxLength } from '#model/textLimits.ts'
import { trySpendLatestProof } from '#server/accounts/verificationCodes.ts'
import { endOtherSessionsInStore, setSessionStore, isTokenOfPhone } from '#server/accounts/sessions.ts'
import { maskedMobile, mayCreateFirstStore, requireUserAccount, userRecord } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import { everyone, refuseDisabledStore } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/replies.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { earlierRecordID, trackCreatedRecord } from '#server/requests/submission.ts'
import { int, stamp, text, requiredText } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { eraseStore } from '#server/stores/eraseStore.ts'
import { createStore } from '#server/stores/createStore.ts'
import { addInitialRecords } from '#server/stores/initialRecords.ts'

/** The default store comes first, then those that are enabled. The app opens the first one. */
const findStoresOfUser = (db: Db, UserID: number) => db.all<StoreListRow>(`
  select store.StoreID, ShopName, StoreNo, store.Status, store.StoreID = DefaultStoreID as IsDefault, Creator, GroupID
  from storeuser join store using (StoreID) join user using (UserID)
  where UserID = ? and IsValid = 1
  order by IsDefault desc, store.Status desc, store.StoreID`, UserID)

const requireJoinedStore = ({ db, UserID }: Call, StoreID: number) =>
  findStoresOfUser(db, UserID).find(store => store.StoreID === StoreID) ?? refuse('该店铺不存在或已被删除')

/** A user who joined by invitation may read only the store's name until the owner has chosen a role. */
const requireStoreIfCallerHasRole = (call: Call, StoreID: number) => {
  const store = requireJoinedStore(call, StoreID)
  const hasRole = call.db.get('select 1 from storeuser where StoreID = ? and UserID = ? and RoleID > 0', StoreID, call.UserID)
  return hasRole ? store : refuse('老板还没有给您分配权限', -403)
}

const requireEnabledStore = (call: Call, StoreID: number) => {
  const store = requireStoreIfCallerHasRole(call, StoreID)
  return store.Status ? store : refuseDisabledStore()
}

const requireShopName = (typed: string) => {
  const name = typed.trim()
  if (!name) refuse('店铺名称不能为空')
  const most = maxLength('shopName')
  return name.length > most ? refuse('店铺名称不能超过{}个字符', -1, most) : name
}

/** A missing field leaves the stored value as it is. */
const optionalText = requiredText.optional()

const newStoreFields = z.object({ ShopName: text, IndustryID: int, BusinessMode: int, Address: text, Tel: text, QQ: text })

/** Creates a store, or changes the one that an earlier try of the same submission created. */
const upsertStore = (call: Call, sent: z.infer<typeof newStoreFields>): number => {
  const { db, UserID, now, submission } = call
  const fields = { ...sent, ShopName: requireShopName(sent.ShopName) }
  const earlierID = earlierRecordID(call, 'store')
  if (earlierID) db.update('store', fields, { StoreID: earlierID })
  return trackCreatedRecord(submission, 'store', 'StoreID', earlierID || createStore(db, requireUserAccount(db, UserID).UserID, fields, now))
}

/** Only the owner can delete a store, and must first prove the account's number with a verification code. */
const requireDeletableStoreID = (call: Call) => {
  const StoreID = Number(call.params.store)
  const { Mobile, IsDemo } = requireUserAccount(call.db, call.UserID)
  if (requireJoinedStore(call, StoreID).Creator !== call.UserID) refuse('只有老板可以删除店铺')
  if (IsDemo) refuse('体验店铺不能删除')
  // The owner may have entered the code for something else, and somebody with a stolen token could use it here.
  if (!isTokenOfPhone(call.db, call.token, call.phoneSecret)) refuse('请重新登录后再操作')
  if (!trySpendLatestProof(call, withoutCountryCode(Mobile), 'account')) refuse('请先用您账号的手机号通过短信验证')
  return StoreID
}

export const storeRoutes = [
  get('/store/list', ({ db, UserID }) => done(findStoresOfUser(db, UserID)), { storeless: true }),

  get('/store/:store', call => {
    const { StoreID } = requireEnabledStore(call, Number(call.params.store))
    return done(call.db.get<Store>('select * from store where StoreID = ?', StoreID))
  }, { storeless: true }),

  post('/store', newStoreFields, (call, body) => {
    const { db, UserID, token } = call
    // A second tap on the button must not make a second store.
    if (db.get('select 1 from store where Creator = ? and StoreID <> ?', UserID, earlierRecordID(call, 'store'))) refuse('您已经有店铺了，请重新登录')
    const account = requireUserAccount(db, UserID)
    if (!earlierRecordID(call, 'store') && !mayCreateFirstStore(account)) {
      if (account.State === 'left') refuse('请点“取消”，用“忘记密码”重设密码，登录后即可创建店铺；该手机号已不归您使用的，请用自己的手机号免费注册')
      refuse('请点“取消”，用您自己的手机号免费注册，再创建店铺')
    }
    const StoreID = upsertStore(call, body)
    setSessionStore(db, token, StoreID)
    return created({ ReturnResult: StoreID })
  }, { storeless: true }),

  post('/store/new', newStoreFields, (call, body) => {
    upsertStore(call, body)
    return created()
  }, { only: 'owner' }),

  put('/store', z.object({
    StoreID: int, ShopName: optionalText,
    IndustryID: z.coerce.number().int().optional(),
    BusinessMode: z.coerce.number().int().min(0).max(3).optional(),
    Address: optionalText, Tel: optionalText, QQ: optionalText, LogoPath: optionalText, DeliveryMan: optionalText,
    DeliveryMobile: optionalText, DeliveryAddress: optionalText, Before: oldValues,
  }), ({ db, StoreID }, { Before, ...sent }) => {
    if (sent.StoreID !== StoreID) refuse('请先进入该店铺，再修改它的信息')
    const stored = db.get<Store>('select * from store where StoreID = ?', StoreID) ?? refuse('该店铺不存在或已被删除')
    const { ShopName, ...fields } = mergeEdit(sent, stored, Before)
    db.update('store', { ...fields, ShopName: ShopName === undefined ? undefined : requireShopName(ShopName) }, { StoreID })
    return saved()
  }, everyone),

  post('/store/login', int, (call, wanted) => {
    const { StoreID } = requireEnabledStore(call, wanted)
    setSessionStore(call.db, call.token, StoreID)
    call.db.update('user', { LastStoreID: StoreID }, { UserID: call.UserID })
    return done({ User: userRecord(call.db, call.UserID, StoreID) })
  }, { storeless: true }),

  put('/store/default/set', int, (call, wanted) => {
    call.db.update('user', { DefaultStoreID: requireEnabledStore(call, wanted).StoreID }, { UserID: call.UserID })
    return saved()
  }, { storeless: true }),

  del('/store/:store', call => {
    eraseStore(call, requireDeletableStoreID(call))
    return done()
  }, everyone),

  del('/store/data/clear/:store', call => {
    const StoreID = requireDeletableStoreID(call)
    eraseStore(call, StoreID, { keepsStore: true })
    addInitialRecords(call.db, StoreID)
    call.db.update('store', { Book: randomUUID(), BookSince: stamp(call.now) }, { StoreID })
    // Other phones still have the deleted data, so they must sign in again.
    endOtherSessionsInStore(call.db, StoreID, call.token)
    return done()
  }, { ...everyone, startsNewDataSet: true }),

  post('/group', z.object({ GroupName: text, LogoPath: text, DESC: text }), ({ db, UserID, submission }, body) => {
    const GroupName = body.GroupName.trim() || refuse('请输入品牌名称')
    const group = { GroupName, LogoPath: body.LogoPath, Desc: body.DESC, Creater: UserID }
    const earlierID = earlierRecordID({ submission }, 'storegroup')
    if (earlierID) db.update('storegroup', group, { GroupID: earlierID })
    const GroupID = trackCreatedRecord(submission, 'storegroup', 'GroupID', earlierID || db.insert('storegroup', group))
    db.update('store', { GroupID }, { Creator: UserID })
    return created(GroupID)
  }, { only: 'owner' }),

  // Finds another store by its number, to link a customer to it. A store can't be its own customer. Anybody could try all
  // numbers, and a visitor's store is named after the owner's phone number at first.
  get('/customer/:customer/:storeNumber', ({ db, StoreID, params }) => {
    const store = db.get<Pick<Store, 'StoreID' | 'ShopName'>>(
      'select StoreID, ShopName from store where StoreNo = ? and StoreID <> ?',
      params.storeNumber, StoreID,
    ) ?? refuse('该店铺不存在或已被删除', 404)
    return done({ ...store, ShopName: maskedMobile(store.ShopName) })
  }, everyone),
]
