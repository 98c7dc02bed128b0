import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { atHome } from '#model/mobile.ts'
import type { Store, StoreListRow } from '#model/store.ts'
import { longest } from '#model/textLimits.ts'
import { spendAnyProof } from '#server/accounts/codes.ts'
import { endSessionsOf, enterStore, isFromItsPhone } from '#server/accounts/sessions.ts'
import { mayOpenStore, userOf, userRecord } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import { everyone, refuseDisabled } from '#server/requests/access.ts'
import { created, done, refuse, saved } from '#server/requests/answers.ts'
import { edited, oldValues } from '#server/requests/edits.ts'
import { madeBefore, note } from '#server/requests/entries.ts'
import { int, stamp, text, written } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { eraseStore } from '#server/stores/erase.ts'
import { createStore } from '#server/stores/newStore.ts'
import { plant } from '#server/stores/seeds.ts'

/** The default store first, then those that are open: the app enters the first. */
const storesOf = (db: Db, UserID: number) => db.all<StoreListRow>(`
  select store.StoreID, ShopName, StoreNo, store.Status, store.StoreID = DefaultStoreID as IsDefault, Creator, GroupID
  from storeuser join store using (StoreID) join user using (UserID)
  where UserID = ? and IsValid = 1
  order by IsDefault desc, store.Status desc, store.StoreID`, UserID)

const storeOf = ({ db, UserID }: Call, StoreID: number) =>
  storesOf(db, UserID).find(store => store.StoreID === StoreID) ?? refuse('该店铺不存在或已被删除')

/** Whoever joined by an invitation knows the store's name, and nothing else until he has a role. */
const storeWithRole = (call: Call, StoreID: number) => {
  const store = storeOf(call, StoreID)
  const hasRole = call.db.get('select 1 from storeuser where StoreID = ? and UserID = ? and RoleID > 0', StoreID, call.UserID)
  return hasRole ? store : refuse('老板还没有给您分配权限', -403)
}

const openStoreOf = (call: Call, StoreID: number) => {
  const store = storeWithRole(call, StoreID)
  return store.Status ? store : refuseDisabled()
}

const nameOf = (typed: string) => {
  const name = typed.trim()
  if (!name) refuse('店铺名称不能为空')
  const most = longest('shopName')
  return name.length > most ? refuse('店铺名称不能超过{}个字符', -1, most) : name
}

/** A field that a record came without is left as it is. */
const sent = written.optional()

const newStore = z.object({ ShopName: text, IndustryID: int, BusinessMode: int, Address: text, Tel: text, QQ: text })

/** Makes a store, or corrects the one that the same entry made before. */
const makeStore = (call: Call, sent: z.infer<typeof newStore>) => {
  const { db, UserID, now, entry } = call
  const fields = { ...sent, ShopName: nameOf(sent.ShopName) }
  const before = madeBefore(call, 'store')
  if (before) db.update('store', fields, { StoreID: before })
  return note(entry, 'store', 'StoreID', before || createStore(db, userOf(db, UserID).UserID, fields, now))
}

/** A store is only taken down by its owner, who proved the number of the account by SMS just before. */
const mayTakeDown = (call: Call) => {
  const StoreID = Number(call.params.store)
  const { Mobile, IsDemo } = userOf(call.db, call.UserID)
  if (storeOf(call, StoreID).Creator !== call.UserID) refuse('只有老板可以删除店铺')
  if (IsDemo) refuse('体验店铺不能删除')
  // The proof may have been meant for something else, while somebody with a stolen token waits for it.
  if (!isFromItsPhone(call.db, call.token, call.phone)) refuse('请重新登录后再操作')
  if (!spendAnyProof(call, atHome(Mobile), 'account')) refuse('请先用您账号的手机号通过短信验证')
  return StoreID
}

export const storeRoutes = [
  get('/store/list', ({ db, UserID }) => done(storesOf(db, UserID)), { storeless: true }),

  get('/store/:store', call => {
    const { StoreID } = openStoreOf(call, Number(call.params.store))
    return done(call.db.get<Store>('select * from store where StoreID = ?', StoreID))
  }, { storeless: true }),

  post('/store', newStore, (call, body) => {
    const { db, UserID, token } = call
    // A second tap on the button must not make a second store.
    if (db.get('select 1 from store where Creator = ? and StoreID <> ?', UserID, madeBefore(call, 'store'))) refuse('您已经有店铺了，请重新登录')
    const account = userOf(db, UserID)
    if (!madeBefore(call, 'store') && !mayOpenStore(account)) {
      if (account.State === 'left') refuse('请点“取消”，用“忘记密码”重设密码，登录后即可创建店铺；该手机号已不归您使用的，请用自己的手机号免费注册')
      refuse('请点“取消”，用您自己的手机号免费注册，再创建店铺')
    }
    const StoreID = makeStore(call, body)
    enterStore(db, token, StoreID)
    return created({ ReturnResult: StoreID })
  }, { storeless: true }),

  post('/store/new', newStore, (call, body) => {
    makeStore(call, body)
    return created()
  }, { only: 'owner' }),

  put('/store', z.object({
    StoreID: int, ShopName: sent,
    IndustryID: z.coerce.number().int().optional(),
    BusinessMode: z.coerce.number().int().min(0).max(3).optional(),
    Address: sent, Tel: sent, QQ: sent, LogoPath: sent, DeliveryMan: sent, DeliveryMobile: sent, DeliveryAddress: sent, Before: oldValues,
  }), ({ db, StoreID }, { Before, ...sent }) => {
    if (sent.StoreID !== StoreID) refuse('请先进入该店铺，再修改它的信息')
    const stored = db.get<Store>('select * from store where StoreID = ?', StoreID) ?? refuse('该店铺不存在或已被删除')
    const { ShopName, ...fields } = edited(sent, stored, Before)
    db.update('store', { ...fields, ShopName: ShopName === undefined ? undefined : nameOf(ShopName) }, { StoreID })
    return saved()
  }, everyone),

  post('/store/login', int, (call, wanted) => {
    const { StoreID } = openStoreOf(call, wanted)
    enterStore(call.db, call.token, StoreID)
    call.db.update('user', { LastStoreID: StoreID }, { UserID: call.UserID })
    return done({ User: userRecord(call.db, call.UserID, StoreID) })
  }, { storeless: true }),

  put('/store/default/set', int, (call, wanted) => {
    call.db.update('user', { DefaultStoreID: openStoreOf(call, wanted).StoreID }, { UserID: call.UserID })
    return saved()
  }, { storeless: true }),

  del('/store/:store', call => {
    eraseStore(call, mayTakeDown(call))
    return done()
  }, everyone),

  del('/store/data/clear/:store', call => {
    const StoreID = mayTakeDown(call)
    eraseStore(call, StoreID, { goesOn: true })
    plant(call.db, StoreID)
    call.db.update('store', { Book: randomUUID(), BookSince: stamp(call.now) }, { StoreID })
    // Other phones still hold goods and accounts that are gone: they begin anew as well.
    endSessionsOf(call.db, StoreID, call.token)
    return done()
  }, { ...everyone, endsBook: true }),

  post('/group', z.object({ GroupName: text, LogoPath: text, DESC: text }), ({ db, UserID, entry }, body) => {
    const GroupName = body.GroupName.trim() || refuse('请输入品牌名称')
    const group = { GroupName, LogoPath: body.LogoPath, Desc: body.DESC, Creater: UserID }
    const before = madeBefore({ entry }, 'storegroup')
    if (before) db.update('storegroup', group, { GroupID: before })
    const GroupID = note(entry, 'storegroup', 'GroupID', before || db.insert('storegroup', group))
    db.update('store', { GroupID }, { Creator: UserID })
    return created(GroupID)
  }, { only: 'owner' }),

  // No store is its own customer.
  get('/customer/:customer/:storeNumber', ({ db, StoreID, params }) => done(
    db.get<Pick<Store, 'StoreID' | 'ShopName'>>(
      'select StoreID, ShopName from store where StoreNo = ? and StoreID <> ?',
      params.storeNumber, StoreID,
    ) ?? refuse('该店铺不存在或已被删除', 404),
  ), everyone),
]
