import { callerKey } from '#server/accounts/rateLimits.ts'
import { closeAccount } from '#server/accounts/closeAccount.ts'
import { matchesHash } from '#server/accounts/passwords.ts'
import { accountsByMobile, type Account } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import type { Call } from '#server/requests/http.ts'

/*
 * Whose a number is. A shop's SIM goes from one employee to the next, so whoever has a number now may be another person than the one
 * whose account stands under it:
 *
 * | `State` of the account                               | who proves the number | the owner who made it enters         | its password   |
 * |                                                      | by a code             | the number for staff                 |                |
 * | ---------------------------------------------------- | --------------------- | ------------------------------------ | -------------- |
 * | `held`: its holder registered, works or has a shop   | is its holder         | takes on its holder, if he may       | signs in       |
 * | `left`: made by an owner, only marked as having left | is its holder         | takes him back, or deletes him first | signs in after |
 * |                                                      |                       |                                      | such a proof   |
 * | `free`: made by an owner, on no shop's staff list    | is somebody new       | means its holder by his name,        | signs in       |
 * |                                                      |                       | else somebody new                    |                |
 *
 * A free one ends once somebody new has the number; its name stays in the books. Nobody else takes the number without a code, a forgotten
 * password finds no such account, and an invitation of the owner who made it finds its holder again.
 *
 * Phones remember numbers and passwords. So whoever comes next gets a password that the one before him doesn't know, and no first store is
 * opened in an account that an owner made, unless its holder `left` and has proved the number since (`mayOpenStore`).
 */

/** A `free` account counts only if `isFormerHolder` recognizes it. */
export const findAccountByMobile = (db: Db, Mobile: string, isFormerHolder: (former: Account) => boolean = () => false) => {
  const accounts = accountsByMobile(db, Mobile)
  return accounts.find(({ State }) => State !== 'free') ?? accounts.find(isFormerHolder)
}

/** Clears a number for somebody new, if it is free; `Maker` is the owner who takes it without a code. Answers whether it can be had. */
export const releaseMobileNumber = (call: Call, Mobile: string, Maker?: number) => {
  const accounts = accountsByMobile(call.db, Mobile)
  if (accounts.some(account => account.State !== 'free' || Maker !== undefined && account.Maker !== Maker)) return false
  for (const { UserID } of accounts) closeAccount(call, UserID)
  return true
}

/** Whether anybody ever signed in to an account, in a store or outside. */
const hasSignedIn = (db: Db, { UserID }: Account) =>
  db.get('select 1 from user where UserID = ? and (LastStoreID > 0 or UserID in (select UserID from phone))', UserID) !== undefined

/** Whether this is the password of somebody whose number is free: with it he would go on as whoever has the number next. */
export const isPasswordOfFormerHolder = async (call: Call, Mobile: string, digest: string) => {
  const former = accountsByMobile(call.db, Mobile).filter(account => account.State === 'free' && hasSignedIn(call.db, account))
  for (const { PasswordHash } of former) if (await matchesHash(callerKey(call), digest, PasswordHash)) return true
  return false
}
