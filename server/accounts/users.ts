import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { LoginResult, User } from '#model/user.ts'
import { rememberPhone } from '#server/accounts/knownPhones.ts'
import { endOtherSessions, setSessionStore, openSession } from '#server/accounts/sessions.ts'
import type { Db } from '#server/data/db.ts'
import { refuse } from '#server/requests/replies.ts'
import { stamp } from '#server/requests/fields.ts'
import type { Call } from '#server/requests/http.ts'

export const userTables = `
  create table if not exists user (
    UserID integer primary key autoincrement,
    UserName text not null,
    Mobile text not null default '',
    Email text not null default '',
    PasswordHash text not null default '',
    Status integer not null default 1,
    UserPic text not null default '',
    DefaultHome integer not null default 1,
    HomePage text not null default '',
    DefaultStoreID integer not null default 0,
    LastStoreID integer not null default 0,
    WxAppOpenID text not null default '',
    WxNickName text not null default '',
    Referrer integer not null default 0,
    ReferrerStoreID integer not null default 0,
    Source text not null default '',
    IsDemo integer not null default 0,
    Maker integer not null default 0,
    IsProved integer not null default 1,
    Proved text not null default '',
    IsRegained integer not null default 0,
    IsClosed integer not null default 0,
    Language text not null default 'zh-CN',
    Created text not null
  );
  create unique index if not exists userMobile on user (Mobile) where Mobile <> '';
  create unique index if not exists userWeChat on user (WxAppOpenID) where WxAppOpenID <> '';`

export interface Account {
  UserID: number
  UserName: string
  Mobile: string
  PasswordHash: string
  /** 0 = an employee who may not sign in. */
  Status: number
  /** The owner who created the account for an employee; 0 = the user registered. */
  Maker: number
  /** 0 = an owner has chosen the number and the password, and nobody has proved the number with a code since. */
  IsProved: number
  /** 1 = the user has reset a forgotten password, and so proved the number, since they were last marked as having left. */
  IsRegained: number
  IsDemo: number
  /** The first comment in `mobileNumbers.ts` says what each state means for the number. */
  State: 'held' | 'left' | 'free'
}

const selectAccountSql = `
  select UserID, UserName, Mobile, PasswordHash, Status, Maker, IsProved, IsRegained, IsDemo, case
    when Maker = 0 or exists (select 1 from storeuser where storeuser.UserID = user.UserID and IsValid = 1) then 'held'
    when exists (select 1 from storeuser where storeuser.UserID = user.UserID) then 'left'
    else 'free'
  end as State from user`

export const requireUserAccount = (db: Db, UserID: number) => db.get<Account>(`${selectAccountSql} where UserID = ?`, UserID) ?? refuse('帐号不存在')

/**
 * Finds accounts with or without the country code. Some people have two, because Vietnamese numbers were once stored with 84
 * in place of the first 0.
 */
export const accountsByMobile = (db: Db, typedMobile: string) => {
  const Mobile = withoutCountryCode(typedMobile)
  return typedMobile
    ? db.all<Account>(
        `${selectAccountSql} where Mobile in (?1, ?2, ?3) order by Mobile = ?1 desc, Mobile = ?2 desc`,
        typedMobile, Mobile, Mobile.replace(/^0(?=\d{9}$)/, '84'),
      )
    : []
}

export const findAccountByWeChat = (db: Db, OpenID: string) => db.get<Account>(`${selectAccountSql} where WxAppOpenID = ?`, OpenID)

interface NewUser extends Partial<Omit<Account, 'State'>> {
  UserName: string
  UserPic?: string
  WxAppOpenID?: string
  WxNickName?: string
  Referrer?: number
  ReferrerStoreID?: number
  /** Where the user heard of the app. */
  Source?: string
}

export const addUser = (db: Db, user: NewUser, now = new Date()) => db.insert('user', { ...user, Created: stamp(now) })

/** The name of an employee until somebody enters one. Customers read it on their sales, and must not see the whole phone number. */
export const maskedMobile = (Mobile: string) => Mobile.replace(/^(\d{3})\d+(\d{4})$/, '$1****$2')

/**
 * Gives an account to the person who has just proved its number with a code. Until then another person may have used the
 * account. If so, `Proved` stores the present time, because what was entered before may not come from the new holder, and
 * the connection with WeChat is removed.
 */
export const giveAccountToNumberHolder = (
  { db, now }: Pick<Call, 'db' | 'now'>,
  { UserID, IsProved, State }: Account,
  changes: { PasswordHash: string, IsRegained?: number, Status?: number, DefaultStoreID?: number, Created?: string },
) => {
  // If nobody had proved the number, or the user no longer works anywhere, somebody else may have the number by now.
  const mayBeAnotherPerson = !IsProved || State !== 'held'
  db.update('user', { ...changes, IsProved: 1, ...mayBeAnotherPerson && { Proved: stamp(now), WxAppOpenID: '', WxNickName: '' } }, { UserID })
  endOtherSessions(db, UserID)
}

/** The account as the app stores it, with the user's role in this store. */
export const userRecord = (db: Db, UserID: number, StoreID: number): User => {
  const user = db.get<Omit<User, 'StoreID' | 'MayOpenStore' | 'HasLeft'>>(`
    select UserID, UserName, Mobile, UserPic, DefaultHome, HomePage, WxNickName, WxAppOpenID, WxAppOpenID as WxOpenID,
      user.Status as LoginStatus, IsDemo,
      iif(Creator = UserID, 1, 2) as Role, coalesce(ShopName, '') as ShopName, coalesce(Book, '') as Book,
      exists (select 1 from storeuser
        where storeuser.UserID = user.UserID and storeuser.StoreID = DefaultStoreID and IsValid = 1) as IsDefault
    from user left join store on store.StoreID = ? where UserID = ?`, StoreID, UserID) ?? refuse('帐号不存在')
  const account = requireUserAccount(db, UserID)
  return { ...user, StoreID, MayOpenStore: mayCreateFirstStore(account) ? 1 : 0, HasLeft: account.State === 'left' ? 1 : 0 }
}

/**
 * Whether the user may open a first store. If an owner created the account, the number may be the shop's: the next employee
 * who gets the SIM could take over the new store. So the user must have left, and have proved the number since.
 */
export const mayCreateFirstStore = ({ Maker, IsRegained, State }: Account) => !Maker || IsRegained === 1 && State === 'left'

const signInDenied: LoginResult = { Token: '', User: null }

/**
 * After an employee has left, the account that the owner created can't be used until the employee proves the number.
 * Accounts of people who registered themselves stay open.
 */
const maySignIn = ({ Status, IsProved, State }: Account) => Status !== 0 && (IsProved === 1 || State !== 'left')

/**
 * The store that opens after a sign-in. Open stores in which the user has a role come first. Among these, it is the last one
 * on this phone (if the app signs in automatically), then the user's default store, then the last one on any phone, then the
 * first.
 */
const chooseStoreID = (db: Db, UserID: number, phoneStoreID: number) => db.get<{ StoreID: number }>(`
  select store.StoreID from storeuser join store using (StoreID) join user using (UserID)
  where UserID = ? and storeuser.IsValid = 1
  order by store.Status desc, storeuser.RoleID > 0 desc,
    store.StoreID = ? desc, store.StoreID = DefaultStoreID desc, store.StoreID = LastStoreID desc, store.StoreID
  limit 1`, UserID, phoneStoreID)?.StoreID ?? 0

/** Opens a session. `phoneStoreID` is the store to return to: the last one on this phone if the app signs in automatically, otherwise 0. */
export const signIn = (call: Call, account: Account, phoneStoreID = 0): LoginResult => {
  const { db } = call
  const { UserID } = account
  if (!maySignIn(account)) return signInDenied
  const StoreID = chooseStoreID(db, UserID, phoneStoreID)
  return db.transaction(() => {
    rememberPhone(call, UserID)
    if (StoreID) db.update('user', { LastStoreID: StoreID }, { UserID })
    return { Token: openSession(db, UserID, StoreID, call.phoneSecret), User: userRecord(db, UserID, StoreID) }
  })
}

/** Continues the caller's session, under the same conditions as a new sign-in. */
export const resumeSession = ({ db, UserID, StoreID: previousStoreID, token }: Call): LoginResult => {
  if (!maySignIn(requireUserAccount(db, UserID))) return signInDenied
  const StoreID = chooseStoreID(db, UserID, previousStoreID)
  if (StoreID !== previousStoreID) setSessionStore(db, token, StoreID)
  return { Token: token, User: userRecord(db, UserID, StoreID) }
}
