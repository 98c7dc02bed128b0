import { z } from 'zod'
import { hashPassword, readDigest } from '#server/accounts/passwords.ts'
import { enterStore } from '#server/accounts/sessions.ts'
import { readMobile } from '#server/accounts/signIn.ts'
import { addUser } from '#server/accounts/users.ts'
import { giveNumber } from '#server/accounts/weChat.ts'
import { text } from '#server/fields.ts'
import { post, type Call } from '#server/http.ts'
import { createStore } from '#server/stores/newStore.ts'

interface Proved {
  Mobile: string
  Guid: string
  PasswordHash: string
}

/** The number names the store until its owner does: whoever gets an order knows whom to call. */
const settle = (call: Call, { Mobile, Guid, PasswordHash }: Proved) => {
  const { db, now, seeds, token } = call
  const UserID = call.UserID || addUser(db, { UserName: Mobile }, now)
  giveNumber(call, UserID, { Mobile, Guid, PasswordHash })
  const StoreID = call.StoreID || createStore(db, UserID, { ShopName: Mobile }, seeds, now)
  enterStore(db, token, StoreID)
  return { ret: 204, Data: { StoreID } }
}

/** Who follows an offer has no account yet, or one that WeChat made: his number gives him what he needs to order. */
export const visitorRoutes = [
  post('/generalize/store/creat', z.object({ Mobile: text, Guid: text, PassWord: text }), async (call, { Mobile, Guid, PassWord }) => {
    readMobile(Mobile)
    const PasswordHash = await hashPassword(readDigest(PassWord))
    return call.db.transaction(() => settle(call, { Mobile, Guid, PasswordHash }))
  }, { open: true, waits: true }),
]
