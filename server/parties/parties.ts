import type { CounterpartyKind } from '#model/document.ts'
import { initials } from '#server/data/initials.ts'
import type { Account } from '#server/ledger/movements.ts'
import { setTypedBalance } from '#server/ledger/typedBalances.ts'
import { tablesReferencing, hasDocumentMovements } from '#server/ledger/usage.ts'
import type { Call } from '#server/requests/http.ts'

/** Customers and suppliers differ in what their balances are called and who names them. */
const kinds = {
  customer: { column: 'CustomerID', counterparty: 1, accounts: ['customer', 'card', 'points'], own: ['customer', 'followuplog'] },
  supplier: { column: 'SupplierID', counterparty: 2, accounts: ['supplier'], own: ['supplier', 'product', 'purchaseexpressfee'] },
} as const satisfies Record<string, {
  column: string
  counterparty: CounterpartyKind
  accounts: readonly Account[]
  own: readonly string[]
}>

type Kind = keyof typeof kinds

/** What a party is found by, beside its name. Where nobody typed a short code, it is made of the initials that a code may hold. */
export const buildSearchCodes = (name: string, typed: string) => {
  const Initials = initials(name, 'party')
  return { Initials, Code: typed || Initials.replace(/\W/g, '') }
}

/** The balance of the party in a row, for a select. */
export const balanceSql = (kind: Kind, account: Account) => `coalesce((
  select Units from balance
  where balance.StoreID = ${kind}.StoreID and Account = '${account}' and ItemID = ${kinds[kind].column} and PlaceID = 0
), 0) / 10000.0`

export const isPartyInUse = (call: Call, kind: Kind, ID: number) => {
  const { column, counterparty, accounts, own } = kinds[kind]
  return tablesReferencing(call, column, ID, own).length > 0
    || hasDocumentMovements(call, accounts, ID)
    || call.db.get(
      'select 1 from posting where StoreID = ? and Counterparty = ? and CounterpartyID = ? limit 1',
      call.StoreID, counterparty, ID,
    ) !== undefined
}

/** A deleted party leaves no balance behind. */
export const clearBalances = (call: Call, kind: Kind, ID: number) => {
  for (const account of kinds[kind].accounts) setTypedBalance(call, account, ID, 0, 0)
}
