import { z } from 'zod'
import { closeAccount } from '#server/accounts/closing.ts'
import { spendProof } from '#server/accounts/codes.ts'
import { hashPassword, passwordFits, readDigest } from '#server/accounts/passwords.ts'
import { endOtherSessions } from '#server/accounts/sessions.ts'
import { readMobile } from '#server/accounts/signIn.ts'
import { accountByMobile, userOf, userRecord } from '#server/accounts/users.ts'
import { done, refuse, saved } from '#server/answers.ts'
import { eraseStore } from '#server/erase.ts'
import { int, text, textUpTo } from '#server/fields.ts'
import { del, get, put, type Call } from '#server/http.ts'
import { keepKnown } from '#server/parties/suppliers.ts'
import { isUpload } from '#server/uploads/files.ts'
import { removePictures } from '#server/uploads/pictures.ts'

const ownPassword = async (call: Call, digest: string) => {
  const account = userOf(call.db, call.UserID)
  return await passwordFits(call, account.Mobile || `of user ${call.UserID}`, digest, account) ? account : refuse('密码错误', 203)
}

export const profileRoutes = [
  get('/user/info', ({ db, UserID, StoreID }) => done(userRecord(db, UserID, StoreID)), { storeless: true }),

  put('/user/usrename', z.object({ UserName: textUpTo(20) }), ({ db, UserID }, body) => {
    const UserName = body.UserName.trim() || refuse('请输入姓名')
    db.update('user', { UserName }, { UserID })
    return saved()
  }, { storeless: true }),

  put('/user/mobile', z.object({ Guid: text, NewMobile: text, Password: text }), async (call, { Guid, NewMobile, Password }) => {
    readMobile(NewMobile)
    await ownPassword(call, Password)
    return call.db.transaction(() => {
      if (accountByMobile(call.db, NewMobile)) refuse('该号码已经注册过', 203)
      spendProof(call, Guid, 'changeNumber', NewMobile)
      keepKnown(call)
      call.db.update('user', { Mobile: NewMobile }, { UserID: call.UserID })
      endOtherSessions(call.db, call.UserID, call.token)
      return saved()
    })
  }, { waits: true, storeless: true }),

  put('/user/password', z.object({ OldPassword: text, NewPassword: text }), async (call, { OldPassword, NewPassword }) => {
    await ownPassword(call, OldPassword)
    const PasswordHash = await hashPassword(readDigest(NewPassword), call)
    return call.db.transaction(() => {
      call.db.update('user', { PasswordHash }, { UserID: call.UserID })
      endOtherSessions(call.db, call.UserID, call.token)
      return saved()
    })
  }, { waits: true, storeless: true }),

  put('/user/headpic', text, ({ db, UserID }, UserPic) => {
    if (!isUpload(UserPic)) refuse('请先上传头像')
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

  del('/user/account/cancellation/:digest', async call => {
    const { IsDemo } = await ownPassword(call, call.params.digest ?? '')
    if (IsDemo) refuse('体验账号不能注销', 203)
    const { db, UserID } = call
    return db.transaction(() => {
      const others = db.get('select 1 from storeuser join store using (StoreID) where Creator = ? and UserID <> ? and IsValid = 1', UserID, UserID)
      if (others) refuse('您的店铺还有其他员工，请先在员工管理中删除他们', 203)
      for (const { StoreID } of db.all<{ StoreID: number }>('select StoreID from store where Creator = ?', UserID)) eraseStore(call, StoreID)
      removePictures(call, 0, UserID)
      db.run('delete from storeuser where UserID = ?', UserID)
      endOtherSessions(db, UserID)
      closeAccount(db, UserID)
      return done()
    })
  }, { waits: true, storeless: true }),
]
