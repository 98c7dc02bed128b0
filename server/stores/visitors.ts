import { z } from 'zod'
import { checkProof } from '#server/accounts/verificationCodes.ts'
import { hashPassword, requireDigest } from '#server/accounts/passwords.ts'
import { setSessionStore } from '#server/accounts/sessions.ts'
import { requireMobile } from '#server/accounts/signIn.ts'
import { addUser } from '#server/accounts/users.ts'
import { addMobileToAccount } from '#server/accounts/weChat.ts'
import { addToReceivedOffers } from '#server/promotions/offeredGoods.ts'
import { int, text } from '#server/requests/fields.ts'
import { post, type Call } from '#server/requests/http.ts'
import { createStore } from '#server/stores/createStore.ts'

interface OfferVisitor {
  /** The offer that the visitor opened. */
  ID: number
  Mobile: string
  Guid: string
  PasswordHash: string
}

/**
 * Until its owner chooses a name, the new store is named after the phone number, so that a store that gets its orders knows
 * whom to call.
 */
const createVisitorAccountAndStore = (call: Call, { ID, Mobile, Guid, PasswordHash }: OfferVisitor) => {
  const { db, now, token } = call
  const UserID = call.UserID || addUser(db, { UserName: Mobile }, now)
  addMobileToAccount(call, UserID, { Mobile, Guid, PasswordHash })
  const StoreID = call.StoreID || createStore(db, UserID, { ShopName: Mobile }, now)
  setSessionStore(db, token, StoreID)
  if (db.get('select 1 from generalizeoffer where ID = ?', ID)) addToReceivedOffers({ ...call, StoreID }, ID)
  return { ret: 204, Data: { StoreID } }
}

/**
 * Visitors who open another store's offer have no account, or only one from WeChat. With a phone number they get an account
 * and a store, which they need to order.
 */
export const visitorRoutes = [
  post('/generalize/store/creat', z.object({
    ID: int, Mobile: text, Guid: text, PassWord: text,
  }), async (call, { ID, Mobile, Guid, PassWord }) => {
    requireMobile(Mobile)
    checkProof(call, Guid, 'newNumber', Mobile)
    const PasswordHash = await hashPassword(requireDigest(PassWord), call)
    return call.db.transaction(() => createVisitorAccountAndStore(call, { ID, Mobile, Guid, PasswordHash }))
  }, { open: true, isAsync: true }),
]
