import type { CounterpartyKind } from '#model/document.ts'
import { initials } from '#server/data/initials.ts'
import type { Account } from '#server/ledger/movements.ts'
import { setCurrentBalance } from '#server/ledger/typedBalances.ts'
import { findTablesReferencing, hasDocumentMovements } from '#server/ledger/usage.ts'
import type { Call } from '#server/requests/http.ts'

/**
 * What differs between customers and suppliers. `accounts` are their balances in the ledger. `own` are tables that may name
 * them without keeping them from being deleted.
 */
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

/**
 * What users can enter to find a customer or supplier, besides the name. If no short code was entered, it consists of the
 * initials, as far as they are allowed in a code.
 */
export const buildSearchCodes = (name: string, typedCode: string) => {
  const Initials = initials(name, 'party')
  return { Initials, Code: typedCode || Initials.replace(/\W/g, '') }
}

/** SQL for a balance of the customer or supplier in the current row. */
export const balanceSql = (kind: Kind, account: Account) => `coalesce((
  select Units from balance
  where balance.StoreID = ${kind}.StoreID and Account = '${account}' and ItemID = ${kinds[kind].column} and PlaceID = 0
), 0) / 10000.0`

export const isPartyInUse = (call: Call, kind: Kind, ID: number) => {
  const { column, counterparty, accounts, own } = kinds[kind]
  return findTablesReferencing(call, column, ID, own).length > 0
    || hasDocumentMovements(call, accounts, ID)
    || call.db.get(
      'select 1 from posting where StoreID = ? and Counterparty = ? and CounterpartyID = ? limit 1',
      call.StoreID, counterparty, ID,
    ) !== undefined
}

/** Call this before a customer or supplier is deleted, so that no balance is left. */
export const clearPartyBalances = (call: Call, kind: Kind, ID: number) => {
  for (const account of kinds[kind].accounts) setCurrentBalance(call, account, ID, 0, 0)
}
