import { z } from 'zod'
import type { StoreUser } from '#model/store.ts'
import type { StoreAuth } from '#model/user.ts'
import { networkOf, exceedsLimitElseCountAttempt } from '#server/accounts/rateLimits.ts'
import { findNumberHolderAccount, isPasswordOfFormerHolder, tryReleaseMobileNumber } from '#server/accounts/mobileNumbers.ts'
import { digestOf, hashPassword, requireDigest } from '#server/accounts/passwords.ts'
import { endOtherSessions, endUserSessionsInStore } from '#server/accounts/sessions.ts'
import { requireMobile } from '#server/accounts/signIn.ts'
import { addUser, type Account } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import { isPicturePath } from '#server/data/picturePaths.ts'
import { minutesPerDay } from '#server/data/steadyTime.ts'
import { everyone } from '#server/requests/access.ts'
import { created, done, Refusal, refuse, saved } from '#server/requests/replies.ts'
import { mergeEdit, oldValues } from '#server/requests/edits.ts'
import { earlierRecordID, trackCreatedRecord, deleteRowsOfEarlierTry } from '#server/requests/submission.ts'
import { flag, int, stamp, text, textFieldOf } from '#server/requests/fields.ts'
import { del, get, post, put, type Call } from '#server/requests/http.ts'
import { masterRoleID, rightsOfRole, storeRoles } from '#server/requests/roles.ts'

const findStaff = ({ db, StoreID }: Call) => db.all<Omit<StoreUser, 'RoleName'>>(`
  select StoreUserID, storeuser.UserID, storeuser.StoreID, UserName, Mobile, Email, UserPic,
    case when storeuser.UserID = Creator then 1 else 2 end as Role, RoleID, cast(IsValid as text) as IsValid, '' as Password,
    Maker = Creator and not exists (
      select 1 from storeuser as place join store as other using (StoreID)
      where place.UserID = user.UserID and other.Creator <> store.Creator) as IsMade
  from storeuser join user using (UserID) join store using (StoreID)
  where storeuser.StoreID = ? order by StoreUserID`, StoreID)

/** Refuses the store's owner and people of other stores. */
const requireEmployee = (call: Call, key: 'StoreUserID' | 'UserID', id: number) => {
  const member = findStaff(call).find(each => each[key] === id) ?? refuse('该记录不存在或已被删除')
  return member.Role === 1 ? refuse('老板的资料请在“账户与安全”中修改') : member
}

/**
 * Whether a store employs the user, who then can't join another owner's store. Owners can add any number to their staff
 * list, so this alone doesn't count: the user must have proved the number, and either have joined the store after that or
 * have documents in it.
 */
const isEmployerSql = `IsProved = 1 and (storeuser.Created >= Proved
  or exists (select 1 from posting where posting.StoreID = storeuser.StoreID and OperatorID = storeuser.UserID))`

/**
 * Returns a code if the user can't join the store: -2011 = already works there, -2012 = works for another owner, -2013 = has
 * left the store. A store of their own doesn't count as another employer.
 */
export const findJoinError = (db: Db, StoreID: number, UserID = 0) => {
  const employments = db.all<{ StoreID: number, same: number, IsValid: number }>(`
    select storeuser.StoreID, store.Creator = joined.Creator as same, IsValid
    from storeuser join user using (UserID) join store using (StoreID) join store as joined on joined.StoreID = ?
    where user.UserID = ? and (store.Creator <> user.UserID or store.StoreID = joined.StoreID)
      and (same or ${isEmployerSql})`, StoreID, UserID)
  const employmentHere = employments.find(employment => employment.StoreID === StoreID)
  if (employmentHere?.IsValid) return -2011
  if (employments.some(employment => !employment.same && employment.IsValid)) return -2012
  return employmentHere && -2013
}

/**
 * An owner may take back a former employee, or add one to another store, without an invitation. This needs an account that
 * the owner created, and a person who is in no other owner's store and has no store of their own.
 */
const mayRehire = ({ db, UserID }: Call, account: Account) => account.Maker === UserID
  && !db.get('select 1 from storeuser join store using (StoreID) where storeuser.UserID = ? and Creator <> ?', account.UserID, UserID)

/** The owner has to say first whether the former employee is back, or somebody else has the number now. */
const refuseFormerEmployee = ({ db, UserID, StoreID }: Call, employee: Account): never => {
  const { ShopName = '' } = db.get<{ ShopName: string }>(`
    select ShopName from storeuser join store using (StoreID)
    where storeuser.UserID = ? and Creator = ? order by StoreID = ? desc`, employee.UserID, UserID, StoreID) ?? {}
  return refuse('该号码属于门店“{}”的离职员工“{}”：他回来上班，请在员工管理中把“是否在职”改为“是”；号码换了人，请先删除他', -2013, ShopName, employee.UserName)
}

/** The account that an owner means by an employee's number and name. Undefined if the employee needs a new one. */
const findEmployeeAccount = (call: Call, Mobile: string, UserName: string) => {
  const known = findNumberHolderAccount(call.db, Mobile, former => former.Maker === call.UserID && former.UserName === UserName)
  if (known && findStaff(call).some(({ UserID, IsValid }) => UserID === known.UserID && IsValid === '0')) refuseFormerEmployee(call, known)
  return known
}

export const joinStore = (db: Db, StoreID: number, UserID: number, RoleID: number, now: Date) =>
  db.insert('storeuser', { StoreID, UserID, RoleID, Created: stamp(now) })

/** With an `earlierTryUserID`, the account gets the `UserID` that an earlier try of the same submission created. */
const addEmployeeAccount = (call: Call, person: Pick<Account, 'UserName' | 'Mobile' | 'PasswordHash' | 'Status'>, earlierTryUserID: number) =>
  trackCreatedRecord(call.submission, 'user', 'UserID', addUser(call.db, {
    ...person, UserID: earlierTryUserID || undefined, Maker: call.UserID, IsProved: 0,
  }, call.now))

const isKnownRole = (RoleID: number) => storeRoles.some(role => role.RoleID === RoleID)

export const staffRoutes = [
  get('/store/user/storeauth/list', ({ db, UserID, StoreID, isMaster }) => {
    const { RoleID } = db.get<{ RoleID: number }>(
      'select RoleID from storeuser where UserID = ? and StoreID = ?',
      UserID, StoreID,
    ) ?? { RoleID: 0 }
    const StoreRoleID = isMaster ? masterRoleID : RoleID
    return done(rightsOfRole(StoreRoleID).map((StoreBaseAuthID): StoreAuth => ({ StoreRoleID, StoreBaseAuthID })))
  }, { storeless: true }),

  get('/store/role/list', () => done(storeRoles), everyone),

  get('/storeuser/info/list', call => done(findStaff(call).map((member): StoreUser => ({
    ...member,
    // Only the owner sees the phone numbers and email addresses of employees.
    ...call.Role !== 1 && { Mobile: '', Email: '' },
    RoleName: member.Role === 1 ? '老板' : storeRoles.find(({ RoleID }) => RoleID === member.RoleID)?.RoleName ?? '员工',
  }))), everyone),

  put('/storeuser/info', z.object({
    StoreUserID: int, Mobile: text, UserName: textFieldOf('staffName'), Email: textFieldOf('email'), UserPic: text,
    RoleID: int, IsValid: flag, Before: oldValues,
  }), (call, { Before, ...sent }) => {
    const { db, StoreID } = call
    const member = findStaff(call).find(({ StoreUserID }) => StoreUserID === sent.StoreUserID) ?? refuse('该记录不存在或已被删除')
    const { UserID, Role } = member
    const { Mobile, RoleID, IsValid, ...typed } = mergeEdit(sent, { ...member, IsValid: flag.parse(member.IsValid) }, Before)
    const person = {
      UserName: typed.UserName.trim() || refuse('请输入员工名称'),
      Email: typed.Email.trim(),
      UserPic: typed.UserPic === member.UserPic || isPicturePath(typed.UserPic) ? typed.UserPic : '',
    }
    const hasNewMobile = Mobile !== member.Mobile
    if (Role === 1) {
      // The owner's number only changes on another page, with the password and a verification code.
      if (hasNewMobile) refuse('请在“账户与安全”中更换手机号')
      db.update('user', person, { UserID })
      return saved()
    }
    const isChanged = hasNewMobile
      || person.UserName !== member.UserName
      || person.Email !== member.Email
      || person.UserPic !== member.UserPic
    if (isChanged && !member.IsMade) refuse('这是员工自己的账号，资料由本人修改')
    if (IsValid && member.IsValid === '0' && findJoinError(db, StoreID, UserID) === -2012) refuse('该员工已加入其他门店，离开那里后才能恢复在职')
    if (hasNewMobile) {
      const known = findEmployeeAccount(call, requireMobile(Mobile), person.UserName)
      if (known?.State === 'free') refuse('“{}”以前用过这个号码，请删除这条记录，再用该号码重新添加', 202, known.UserName)
      if (known || !tryReleaseMobileNumber(call, Mobile, call.UserID)) refuse('该号码已经注册过', 202)
      endOtherSessions(db, UserID)
    }
    if (isChanged) db.update('user', { ...person, Mobile, ...hasNewMobile && { IsProved: 0 } }, { UserID })
    db.update('storeuser', { RoleID: isKnownRole(RoleID) ? RoleID : 0, IsValid }, { StoreUserID: member.StoreUserID })
    if (!IsValid) endUserSessionsInStore(db, UserID, StoreID)
    if (!IsValid && member.IsValid === '1') db.update('user', { IsRegained: 0 }, { UserID })
    return saved()
  }, { only: 'owner' }),

  del('/storeuser/:member', call => {
    if (call.Role !== 1) return { ret: 205, Msg: '没有权限' }
    const { StoreUserID, UserID } = requireEmployee(call, 'StoreUserID', Number(call.params.member))
    call.db.run('delete from storeuser where StoreUserID = ?', StoreUserID)
    endUserSessionsInStore(call.db, UserID, call.StoreID)
    return done()
  }, everyone),

  post('/v1/storeuser/invitev1', z.object({
    Password: text, RoleID: int, UserName: textFieldOf('staffName'), Mobile: text,
  }), async (call, body) => {
    const { db, StoreID, now, submission } = call
    if (call.Role !== 1) return { ret: -202, Msg: '权限不足，您不是老板身份' }
    const Mobile = requireMobile(body.Mobile.trim())
    const digest = digestOf(body.Password)
    const PasswordHash = await hashPassword(digest, call)
    const isFormerPassword = await isPasswordOfFormerHolder(call, Mobile, digest)
    return db.transaction(() => {
      // A repeated request replaces the account that its first try created, unless the employee has signed in since, or
      // works in another store.
      const isUsed = submission?.earlierRecords.some(({ isChangedByOthers }) => isChangedByOthers)
      const earlierID = isUsed ? 0 : earlierRecordID(call, 'user')
      if (!isUsed) for (const table of ['storeuser', 'user']) deleteRowsOfEarlierTry(call, table)
      const UserName = body.UserName.trim()
      const known = findEmployeeAccount(call, Mobile, UserName)
      const ret = findJoinError(db, StoreID, known?.UserID)
      // The exception undoes the deletion above, so that the records of the first try stay.
      if (ret) throw new Refusal({ ret })
      if (!isKnownRole(body.RoleID)) refuse('请选择账号权限', 203)
      if (body.Password.length < 6) refuse('密码最少为6位，最多为16位', 203)
      if (!UserName) refuse('请输入要添加人的姓名', 203)
      // A person with an account must agree by entering a verification code, since an owner could type anybody's number.
      if (known ? !mayRehire(call, known) : !tryReleaseMobileNumber(call, Mobile, call.UserID)) refuse('该手机号已有账号，请发送邀请，由本人确认加入')
      if (!known && isFormerPassword) refuse('以前的员工知道这个密码，请换一个', 203)
      // People who already work in another store of this owner keep their password.
      const isAtWork = known?.State === 'held'
      if (known && !isAtWork) {
        if (known.UserName !== UserName) refuseFormerEmployee(call, known)
        db.update('user', { PasswordHash, Status: 1, IsProved: 0 }, { UserID: known.UserID })
        endOtherSessions(db, known.UserID)
      } else if (!known && exceedsLimitElseCountAttempt(call, [`staff from ${networkOf(call)}`, 50, minutesPerDay])) refuse('今天的邀请太多了，请明天再试')
      const UserID = known?.UserID ?? addEmployeeAccount(call, { UserName, Mobile, PasswordHash, Status: 1 }, earlierID)
      trackCreatedRecord(submission, 'storeuser', 'StoreUserID', joinStore(db, StoreID, UserID, body.RoleID, now))
      return created({ keepsPassword: isAtWork })
    })
  }, { everyone: true, isAsync: true }),

  put('/user/password/reset/:user', text, async (call, typed) => {
    const { db } = call
    const PasswordHash = await hashPassword(requireDigest(typed), call)
    return db.transaction(() => {
      // Checked only now, since the employee may have joined another owner's store in the meantime.
      const { UserID, IsMade } = requireEmployee(call, 'UserID', Number(call.params.user))
      if (!IsMade) refuse('这是员工自己的账号，密码由本人修改')
      // With a new password a former employee can work here again.
      db.update('user', { PasswordHash, Status: 1, IsProved: 0 }, { UserID })
      db.update('storeuser', { IsValid: 1 }, { UserID, StoreID: call.StoreID })
      endOtherSessions(db, UserID)
      return saved()
    })
  }, { only: 'owner', isAsync: true, rawText: true }),
]
