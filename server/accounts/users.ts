import { withoutCountryCode } from '#model/mobileNumber.ts'
import type { LoginResult, User } from '#model/user.ts'
import { rememberPhone } from '#server/accounts/knownPhones.ts'
import { endOtherSessions, enterStore, openSession } from '#server/accounts/sessions.ts'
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
  /** 0 = a record of staff that may not sign in. */
  Status: number
  /** The owner who made the account for his staff; 0 = its holder registered. */
  Maker: number
  /** 0 = an owner has chosen number and password, and no code has shown since whose the number is. */
  IsProved: number
  /** 1 = by a forgotten password its holder has proved the number since he was last marked as having left. */
  IsRegained: number
  IsDemo: number
  /** The table in `mobileNumbers.ts` says what each state means for the number. */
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
 * The accounts of a number, however it was typed. Some people have a second one, from when it was kept with Vietnam's 84 in place of the 0.
 */
export const accountsByMobile = (db: Db, typed: string) => {
  const Mobile = withoutCountryCode(typed)
  return typed
    ? db.all<Account>(
        `${selectAccountSql} where Mobile in (?1, ?2, ?3) order by Mobile = ?1 desc, Mobile = ?2 desc`,
        typed, Mobile, Mobile.replace(/^0(?=\d{9}$)/, '84'),
      )
    : []
}

export const accountByWeChat = (db: Db, OpenID: string) => db.get<Account>(`${selectAccountSql} where WxAppOpenID = ?`, OpenID)

interface NewUser extends Partial<Omit<Account, 'State'>> {
  UserName: string
  UserPic?: string
  WxAppOpenID?: string
  WxNickName?: string
  Referrer?: number
  ReferrerStoreID?: number
  /** Where the person heard of the app. */
  Source?: string
}

export const addUser = (db: Db, user: NewUser, now = new Date()) => db.insert('user', { ...user, Created: stamp(now) })

/** What an employee is called until somebody names him: customers read it on their sales, and his number is none of theirs. */
export const maskedMobile = (Mobile: string) => Mobile.replace(/^(\d{3})\d+(\d{4})$/, '$1****$2')

/**
 * Gives an account to whoever has just proved its number by a code. As long as nobody had, another way into it may be a stranger's, and so
 * may all that was entered in its name: `Proved` tells until when.
 */
export const handOverAccount = (
  { db, now }: Pick<Call, 'db' | 'now'>,
  { UserID, IsProved, State }: Account,
  change: { PasswordHash: string, IsRegained?: number, Status?: number, DefaultStoreID?: number, Created?: string },
) => {
  // The number of somebody who works nowhere any more may be another person's by now.
  const mayBeAnotherPerson = !IsProved || State !== 'held'
  db.update('user', { ...change, IsProved: 1, ...mayBeAnotherPerson && { Proved: stamp(now), WxAppOpenID: '', WxNickName: '' } }, { UserID })
  endOtherSessions(db, UserID)
}

/** The account as the app knows it, in the store that it is in. */
export const userRecord = (db: Db, UserID: number, StoreID: number): User => {
  const user = db.get<Omit<User, 'StoreID' | 'MayOpenStore' | 'HasLeft'>>(`
    select UserID, UserName, Mobile, UserPic, DefaultHome, HomePage, WxNickName, WxAppOpenID, WxAppOpenID as WxOpenID,
      user.Status as LoginStatus, IsDemo,
      iif(Creator = UserID, 1, 2) as Role, coalesce(ShopName, '') as ShopName, coalesce(Book, '') as Book,
      exists (select 1 from storeuser
        where storeuser.UserID = user.UserID and storeuser.StoreID = DefaultStoreID and IsValid = 1) as IsDefault
    from user left join store on store.StoreID = ? where UserID = ?`, StoreID, UserID) ?? refuse('帐号不存在')
  const account = requireUserAccount(db, UserID)
  return { ...user, StoreID, MayOpenStore: mayOpenStore(account) ? 1 : 0, HasLeft: account.State === 'left' ? 1 : 0 }
}

/** Whether somebody may open his first store in an account. What an owner made stands under a number that the next employee gets. */
export const mayOpenStore = ({ Maker, IsRegained, State }: Account) => !Maker || IsRegained === 1 && State === 'left'

const signInDenied: LoginResult = { Token: '', User: null }

/** What an owner made for somebody who has left stays shut until that one proves his number. An account of one's own stays open. */
const maySignIn = ({ Status, IsProved, State }: Account) => Status !== 0 && (IsProved === 1 || State !== 'left')

/**
 * The store in which somebody begins: the one that his phone had open last, where it signs in by itself, else the one that he chose,
 * else the one entered last, else the first; best one that is open, where he may do something.
 */
const chooseStoreID = (db: Db, UserID: number, phoneStoreID: number) => db.get<{ StoreID: number }>(`
  select store.StoreID from storeuser join store using (StoreID) join user using (UserID)
  where UserID = ? and storeuser.IsValid = 1
  order by store.Status desc, storeuser.RoleID > 0 desc,
    store.StoreID = ? desc, store.StoreID = DefaultStoreID desc, store.StoreID = LastStoreID desc, store.StoreID
  limit 1`, UserID, phoneStoreID)?.StoreID ?? 0

/** Opens a session. `phoneStoreID` is the store that was open last on the phone, if the app signs in by itself; otherwise 0. */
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

/** Goes on with the caller's session, under the same conditions as a new sign-in. */
export const resumeSession = ({ db, UserID, StoreID: previousStoreID, token }: Call): LoginResult => {
  if (!maySignIn(requireUserAccount(db, UserID))) return signInDenied
  const StoreID = chooseStoreID(db, UserID, previousStoreID)
  if (StoreID !== previousStoreID) enterStore(db, token, StoreID)
  return { Token: token, User: userRecord(db, UserID, StoreID) }
}
