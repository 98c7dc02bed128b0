import { z } from 'zod'
import { withoutCountryCode } from '#model/mobileNumber.ts'
import { closeAccount } from '#server/accounts/closeAccount.ts'
import { spendProof } from '#server/accounts/verificationCodes.ts'
import { tryReleaseMobileNumber } from '#server/accounts/mobileNumbers.ts'
import { requireOwnPassword } from '#server/accounts/profile.ts'
import { endOtherSessions } from '#server/accounts/sessions.ts'
import { requireMobile } from '#server/accounts/signIn.ts'
import { maskedMobile, requireUserAccount } from '#server/accounts/users.ts'
import { linkSuppliersToUserByPhone } from '#server/parties/suppliers.ts'
import { done, refuse, saved } from '#server/requests/replies.ts'
import { text } from '#server/requests/fields.ts'
import { del, put } from '#server/requests/http.ts'
import { eraseStore } from '#server/stores/eraseStore.ts'

/** Changes that users make to their own account, and that also affect stores. */
export const ownAccountRoutes = [
  put('/user/mobile', z.object({ Guid: text, NewMobile: text, Password: text }), async (call, { Guid, NewMobile, Password }) => {
    requireMobile(NewMobile)
    await requireOwnPassword(call, Password)
    return call.db.transaction(() => {
      const { Mobile, UserName, IsProved } = requireUserAccount(call.db, call.UserID)
      if (withoutCountryCode(Mobile) === withoutCountryCode(NewMobile) || !tryReleaseMobileNumber(call, NewMobile)) refuse('该号码已经注册过', 203)
      spendProof(call, Guid, 'changeNumber', NewMobile)
      if (IsProved) linkSuppliersToUserByPhone(call)
      // Users who never entered a name are called by their number, so their name changes with it.
      const newUserName = UserName === Mobile ? NewMobile : UserName === maskedMobile(Mobile) ? maskedMobile(NewMobile) : UserName
      call.db.update('user', { Mobile: NewMobile, IsProved: 1, UserName: newUserName }, { UserID: call.UserID })
      endOtherSessions(call.db, call.UserID, call.token)
      return saved()
    })
  }, { isAsync: true, storeless: true }),

  del('/user/account/cancellation/:digest', async call => {
    const { IsDemo } = await requireOwnPassword(call, call.params.digest ?? '')
    if (IsDemo) refuse('体验账号不能注销', 203)
    const { db, UserID } = call
    return db.transaction(() => {
      const others = db.get(
        'select 1 from storeuser join store using (StoreID) where Creator = ? and UserID <> ? and IsValid = 1',
        UserID, UserID,
      )
      if (others) refuse('您的店铺还有其他员工，请先在员工管理中删除他们', 203)
      for (const { StoreID } of db.all<{ StoreID: number }>('select StoreID from store where Creator = ?', UserID)) {
        eraseStore(call, StoreID)
      }
      db.run('delete from storeuser where UserID = ?', UserID)
      closeAccount(call, UserID)
      return done()
    })
  }, { isAsync: true, storeless: true }),
]
