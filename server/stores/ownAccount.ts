import { z } from 'zod'
import { atHome } from '#model/mobile.ts'
import { closeAccount } from '#server/accounts/closing.ts'
import { spendProof } from '#server/accounts/codes.ts'
import { clearNumber } from '#server/accounts/numbers.ts'
import { ownPassword } from '#server/accounts/profile.ts'
import { endOtherSessions } from '#server/accounts/sessions.ts'
import { readMobile } from '#server/accounts/signIn.ts'
import { unnamed, userOf } from '#server/accounts/users.ts'
import { keepKnown } from '#server/parties/suppliers.ts'
import { done, refuse, saved } from '#server/requests/answers.ts'
import { text } from '#server/requests/fields.ts'
import { del, put } from '#server/requests/http.ts'
import { eraseStore } from '#server/stores/erase.ts'

/** What people change of their own account that stores have to go along with. */
export const ownAccountRoutes = [
  put('/user/mobile', z.object({ Guid: text, NewMobile: text, Password: text }), async (call, { Guid, NewMobile, Password }) => {
    readMobile(NewMobile)
    await ownPassword(call, Password)
    return call.db.transaction(() => {
      const { Mobile, UserName, IsProved } = userOf(call.db, call.UserID)
      if (atHome(Mobile) === atHome(NewMobile) || !clearNumber(call, NewMobile)) refuse('该号码已经注册过', 203)
      spendProof(call, Guid, 'changeNumber', NewMobile)
      if (IsProved) keepKnown(call)
      // Whoever has typed no name is called by his number.
      const called = UserName === Mobile ? NewMobile : UserName === unnamed(Mobile) ? unnamed(NewMobile) : UserName
      call.db.update('user', { Mobile: NewMobile, IsProved: 1, UserName: called }, { UserID: call.UserID })
      endOtherSessions(call.db, call.UserID, call.token)
      return saved()
    })
  }, { waits: true, storeless: true }),

  del('/user/account/cancellation/:digest', async call => {
    const { IsDemo } = await ownPassword(call, call.params.digest ?? '')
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
  }, { waits: true, storeless: true }),
]
