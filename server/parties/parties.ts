import type { CounterpartyKind } from '#model/document.ts'
import type { Call } from '#server/http.ts'
import type { Account } from '#server/ledger/movements.ts'
import { balanceOf, openingBalance } from '#server/ledger/opening.ts'
import { referencesTo, isBooked } from '#server/references.ts'

/** Customers and suppliers differ in what their balances are called and who names them. */
export const kinds = {
  customer: { column: 'CustomerID', counterparty: 1, accounts: ['customer', 'card', 'points'], own: ['customer', 'followuplog'] },
  supplier: { column: 'SupplierID', counterparty: 2, accounts: ['supplier'], own: ['supplier', 'product'] },
} as const satisfies Record<string, { column: string, counterparty: CounterpartyKind, accounts: readonly Account[], own: readonly string[] }>

type Kind = keyof typeof kinds

/** The balance of the party in a row, for a select. */
export const balance = (kind: Kind, account: Account) => `coalesce((
  select Units from balance where balance.StoreID = ${kind}.StoreID and Account = '${account}' and ItemID = ${kinds[kind].column} and PlaceID = 0
), 0) / 10000.0`

export const hasBusiness = (call: Call, kind: Kind, ID: number) => {
  const { column, counterparty, accounts, own } = kinds[kind]
  return referencesTo(call, column, ID, own).length > 0
    || isBooked(call, accounts, ID)
    || call.db.get('select 1 from posting where StoreID = ? and Counterparty = ? and CounterpartyID = ? limit 1', call.StoreID, counterparty, ID) !== undefined
}

/** A typed opening debt moves what is owed now by as much. */
export const changeDebt = (call: Call, kind: Kind, ID: number, change: number) => {
  if (change) openingBalance(call, kind, ID, 0, balanceOf(call, kind, ID) + change)
}

/** A deleted party leaves no balance behind. */
export const clearBalances = (call: Call, kind: Kind, ID: number) => {
  for (const account of kinds[kind].accounts) openingBalance(call, account, ID, 0, 0)
}
