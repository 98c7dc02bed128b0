import { closeAccount } from '#server/accounts/closing.ts'
import { accountsByMobile, type Account } from '#server/accounts/users.ts'
import type { Db } from '#server/data/db.ts'
import type { Call } from '#server/requests/http.ts'

/*
 * Whose a number is. A shop's SIM goes from one employee to the next, so whoever has a number now may be another person than the one
 * whose account stands under it. What the account is decides whom a number stands for:
 *
 * | the account                                  | whoever proves the number by a code | the owner who made it enters the number for staff   | its password          |
 * | -------------------------------------------- | ----------------------------------- | --------------------------------------------------- | --------------------- |
 * | registered, in a shop, or with a shop        | is its holder                       | takes on its holder, as `server/stores/staff.ts` has it | signs in          |
 * | made by an owner, marked as left everywhere  | is its holder, and may sign in      | is asked to take him back, or to delete him first   | opens nothing so far  |
 * | made by an owner, on no staff list any more  | begins as somebody new              | takes back who bears the name, else somebody new    | signs in              |
 *
 * The last one is free: it ends once somebody new has the number, and its name stays in the books. Without a code, nobody but the owner
 * who made it takes it. His invitation finds its holder again.
 */

/** Whether an account leaves its number to whoever takes it. */
export const isFree = (db: Db, { UserID, Maker }: Account) => Maker > 0 && !db.get('select 1 from storeuser where UserID = ?', UserID)

/** The account for which a number stands; a free one only where `isBack` knows its holder again. */
export const accountOf = (db: Db, Mobile: string, isBack: (former: Account) => boolean = () => false) => {
  const accounts = accountsByMobile(db, Mobile)
  return accounts.find(account => !isFree(db, account)) ?? accounts.find(isBack)
}

/** Clears a number for somebody new, if it is free; `Maker` is the owner who takes it without a code. Answers whether it can be had. */
export const takeNumber = (call: Call, Mobile: string, Maker?: number) => {
  const accounts = accountsByMobile(call.db, Mobile)
  if (accounts.some(account => !isFree(call.db, account) || Maker !== undefined && account.Maker !== Maker)) return false
  for (const { UserID } of accounts) closeAccount(call, UserID)
  return true
}
