import { cleanNameForSms } from '#model/expressSms.ts'
import { networkOf, exceedsLimitElseCountAttempt } from '#server/accounts/rateLimits.ts'
import { verifySmsCode, sendSmsCode } from '#server/accounts/verificationCodes.ts'
import { findNumberHolderAccount, tryReleaseMobileNumber } from '#server/accounts/mobileNumbers.ts'
import { digestOf, generatePassword, hashPassword } from '#server/accounts/passwords.ts'
import { requireMobile } from '#server/accounts/signIn.ts'
import { addUser, giveAccountToNumberHolder, maskedMobile, type Account } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import { minutesPerDay } from '#server/data/steadyTime.ts'
import { refuseDisabledStore } from '#server/requests/access.ts'
import { created, refuse } from '#server/requests/replies.ts'
import { stamp } from '#server/requests/fields.ts'
import { get, type Call } from '#server/requests/http.ts'
import { messageText, withSenderName } from '#server/requests/smsTexts.ts'
import { findStoreLanguage } from '#server/sms/storeSms.ts'
import { findJoinError, joinStore } from '#server/stores/staff.ts'

/** An invitation names the owner and the store. Older ones name only the owner, and lead to the store that the owner opened last. */
const findInvitingStore = ({ db, params }: Call) => {
  const store = db.get<{ StoreID: number, ShopName: string, Status: number }>(`
    select StoreID, ShopName, store.Status from store join user on user.UserID = Creator
    where Creator = ?1 and ?2 in (0, StoreID)
    order by StoreID = LastStoreID desc, store.Status desc, StoreID limit 1`, Number(params.inviter), Number(params.store ?? 0))
  // Not -1, which the page takes for "a code is on its way".
  return store?.Status === 0 ? refuseDisabledStore(-403) : store
}

/** A former employee of this owner gets back the old account. */
const findInviteeAccount = (db: Db, Mobile: string, inviter: number) =>
  findNumberHolderAccount(db, Mobile, former => former.Maker === inviter)

const isEmployedBy = (db: Db, { UserID }: Account, owner: number) =>
  db.get('select 1 from storeuser join store using (StoreID) where UserID = ? and Creator = ? and IsValid = 1', UserID, owner) !== undefined

const findInvitationError = (db: Db, StoreID: number, account?: Account) => {
  const ret = findJoinError(db, StoreID, account?.UserID)
  return ret === -2013 ? refuse('该员工已离职，请老板在员工管理中把“是否在职”改为“是”', ret) : ret
}

const sendInvitationCode = async (call: Call) => {
  const Mobile = requireMobile(call.params.mobile ?? '')
  const store = findInvitingStore(call)
  if (!store) return { ret: -202, Msg: '权限不足，您不是老板身份' }
  // The reply reveals whether the person with a number already works for a store, so nobody may try many numbers.
  if (exceedsLimitElseCountAttempt(call, [`invitations from ${networkOf(call)}`, 50, minutesPerDay])) refuse('今天的邀请太多了，请明天再试', -100)
  const ret = findInvitationError(call.db, store.StoreID, findInviteeAccount(call.db, Mobile, Number(call.params.inviter)))
  if (ret) return { ret }
  const result = await sendSmsCode(call, Mobile, 'joinStore', String(store.StoreID))
  // Joining also takes the code in the message, since anybody can type the number.
  return result === 'sent' ? created(1) : { ret: result === 'tooSoon' ? -1 : -100, Msg: '请求太频繁' }
}

export const invitationRoutes = [
  get('/storeuser/acceptinvite/:inviter/:mobile/:store?', sendInvitationCode, { open: true, isAsync: true }),
  get('/storeuser/acceptinvite/resendsms/:inviter/:mobile/:store?', sendInvitationCode, { open: true, isAsync: true }),

  get('/storeuser/checkacceptinvitecodev1/:inviter/:mobile/:code/:store?', async call => {
    const { db, now, services, params } = call
    const { mobile = '', code = '' } = params
    const store = findInvitingStore(call)
    if (!store || !verifySmsCode(call, mobile, 'joinStore', String(store.StoreID), code)) return { ret: 203, Msg: '短信验证码错误' }
    const password = generatePassword()
    const PasswordHash = await hashPassword(digestOf(password), call)
    const inviter = Number(params.inviter)
    const joined = db.transaction(() => {
      const known = findInviteeAccount(db, mobile, inviter)
      const ret = findInvitationError(db, store.StoreID, known)
      // The user has already joined, so a repeated request with the same code succeeds again.
      if (ret === -2011) return 'before'
      if (ret) refuse('当前用户已经加入其他门店', ret)
      if (!known) tryReleaseMobileNumber(call, mobile)
      const UserID = known?.UserID ?? addUser(db, { UserName: maskedMobile(mobile), Mobile: mobile, PasswordHash, Maker: inviter }, now)
      // The old password may be known to the owner who chose it, or to a former employee with this number. So the person who
      // has the number now gets a new one.
      const needsPassword = known && (known.State !== 'held' || !known.IsProved && !isEmployedBy(db, known, inviter))
      if (needsPassword) giveAccountToNumberHolder(call, known, {
        PasswordHash, Status: 1, DefaultStoreID: store.StoreID, Created: stamp(now),
      })
      // Joins with role 0, which has no rights. The owner chooses a role in the staff list.
      joinStore(db, store.StoreID, UserID, 0, now)
      return 'now'
    })
    // Also true if the request is repeated after a lost reply: the user must still be told that a password was sent.
    const isNew = db.get(
      'select 1 from storeuser join user using (UserID) where StoreID = ? and UserID = ? and storeuser.Created = user.Created',
      store.StoreID, findInviteeAccount(db, mobile, inviter)?.UserID,
    ) !== undefined
    const language = findStoreLanguage({ db, StoreID: store.StoreID })
    if (isNew && joined === 'now') {
      await services.sendSms({
        To: mobile,
        Text: withSenderName(language, services.company, messageText(language, 'joined', cleanNameForSms(store.ShopName), password)),
      }, 'code')
    }
    return created({ ReturnResult: isNew ? 1 : 0 })
  }, { open: true, isAsync: true }),
]
