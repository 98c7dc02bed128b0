import { callerKey } from '#server/accounts/rateLimits.ts'
import { closeAccount } from '#server/accounts/closeAccount.ts'
import { matchesHash } from '#server/accounts/passwords.ts'
import { accountsByMobile, type Account } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import type { Call } from '#server/requests/http.ts'

/*
 * A shop's SIM goes from one employee to the next, so the person who has a phone number now may not be the person whose
 * account has this number. The `State` of the account says how to decide:
 *
 * - `held`: the person registered, works in a store or owns one. A code that is sent to the number proves that this is still
 *   the same person. If an owner enters the number for an employee, this person gets the job, unless they work for another
 *   owner. They may have to accept an invitation first. The password works.
 * - `left`: an owner created the account, and the person is marked as having left. A code proves that this is still the same
 *   person. The owner has to take them back, or delete them before a new employee can have the number. The password works only
 *   after the person has proved the number.
 * - `free`: an owner created the account, and the person is on no store's list of employees. A code proves only that a new
 *   person has the number. If the owner who created the account enters the number for an employee, it is the same person if
 *   the name is the same, otherwise a new one. The password works.
 *
 * As soon as a new person has the number, the `free` account is closed; its name stays on documents. Only the owner who
 * created it can take the number without a code. Nobody can reset its password. If this owner invites the number, the
 * invitation is for the account's person.
 *
 * Phones remember numbers and passwords. So a new person must not get a password that the former one knows.
 *
 * Nobody can open a first store in an account that an owner created, because the next person with the number could take over
 * that store. The only exception is a person who `left` and has proved the number since (`mayCreateFirstStore`).
 */

/**
 * Finds the account of the person who has the number now. The person of a `free` account may have lost the number, so such an
 * account counts only if `isSamePerson` accepts it.
 */
export const findNumberHolderAccount = (db: Db, Mobile: string, isSamePerson: (former: Account) => boolean = () => false) => {
  const accounts = accountsByMobile(db, Mobile)
  return accounts.find(({ State }) => State !== 'free') ?? accounts.find(isSamePerson)
}

/**
 * Makes a number available to a new person, by closing its accounts. Returns false if one of them isn't `free`, which means
 * that its person may still have the number. An owner who takes the number without a code gives their own id as `creatorID`:
 * then the accounts must have been created by this owner.
 */
export const tryReleaseMobileNumber = (call: Call, Mobile: string, creatorID?: number) => {
  const accounts = accountsByMobile(call.db, Mobile)
  if (accounts.some(account => account.State !== 'free' || creatorID !== undefined && account.Maker !== creatorID)) return false
  for (const { UserID } of accounts) closeAccount(call, UserID)
  return true
}

/** Whether anybody has ever signed in to the account, in a store or without one. */
const hasSignedIn = (db: Db, { UserID }: Account) =>
  db.get('select 1 from user where UserID = ? and (LastStoreID > 0 or UserID in (select UserID from phone))', UserID) !== undefined

/** With the same password, the former holder of the number could sign in as its new holder. */
export const isPasswordOfFormerHolder = async (call: Call, Mobile: string, digest: string) => {
  const former = accountsByMobile(call.db, Mobile).filter(account => account.State === 'free' && hasSignedIn(call.db, account))
  for (const { PasswordHash } of former) if (await matchesHash(callerKey(call), digest, PasswordHash)) return true
  return false
}
