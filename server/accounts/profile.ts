import { z } from 'zod'
import { hashPassword, verifyPassword, requireDigest } from '#server/accounts/passwords.ts'
import { endOtherSessions } from '#server/accounts/sessions.ts'
import { requireUserAccount, userRecord } from '#server/accounts/users.ts'
import { isPicturePath } from '#server/data/picturePaths.ts'
import { done, refuse, saved } from '#server/requests/replies.ts'
import { int, text, textFieldOf } from '#server/requests/fields.ts'
import { get, put, type Call } from '#server/requests/http.ts'

/** The caller types their password again, to prove that nobody else is using the phone. */
export const requireOwnPassword = async (call: Call, passwordDigest: string) => {
  const account = requireUserAccount(call.db, call.UserID)
  return await verifyPassword(call, account.Mobile || `of user ${call.UserID}`, passwordDigest, account) ? account : refuse('密码错误', 203)
}

export const profileRoutes = [
  get('/user/info', ({ db, UserID, StoreID }) => done(userRecord(db, UserID, StoreID)), { storeless: true }),

  put('/user/usrename', z.object({ UserName: textFieldOf('staffName') }), ({ db, UserID }, body) => {
    const UserName = body.UserName.trim() || refuse('请输入姓名')
    db.update('user', { UserName }, { UserID })
    return saved()
  }, { storeless: true }),

  put('/user/password', z.object({ OldPassword: text, NewPassword: text }), async (call, { OldPassword, NewPassword }) => {
    const before = await requireOwnPassword(call, OldPassword)
    const PasswordHash = await hashPassword(requireDigest(NewPassword), call)
    return call.db.transaction(() => {
      // The password may have been reset in the meantime, because somebody else knew the old one.
      if (requireUserAccount(call.db, call.UserID).PasswordHash !== before.PasswordHash) refuse('密码错误', 203)
      call.db.update('user', { PasswordHash }, { UserID: call.UserID })
      endOtherSessions(call.db, call.UserID, call.token)
      return saved()
    })
  }, { isAsync: true, storeless: true }),

  put('/user/headpic', text, ({ db, UserID }, UserPic) => {
    if (!isPicturePath(UserPic)) refuse('请先上传头像')
    db.update('user', { UserPic }, { UserID })
    return saved()
  }, { storeless: true, rawText: true }),

  put('/user/homepage', text, ({ db, UserID }, HomePage) => {
    if (!/^(\d{1,3}(,\d{1,3})*)?$/.test(HomePage)) refuse('提交的内容有误，请检查后重试')
    db.update('user', { HomePage }, { UserID })
    return saved()
  }, { storeless: true, rawText: true }),

  put('/user/homepage/default', int, ({ db, UserID }, mode) => {
    db.update('user', { DefaultHome: mode === 2 ? 2 : 1 }, { UserID })
    return saved()
  }, { storeless: true }),
]
