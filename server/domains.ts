import { sessionTables } from '#server/accounts/sessions.ts'
import type { Domain } from '#server/domain.ts'
import { goods } from '#server/goods/domain.ts'
import { settleAccounts } from '#server/money/settleAccounts.ts'
import { parties } from '#server/parties/domain.ts'
import { warehouses } from '#server/stock/warehouses.ts'
import { storeTables } from '#server/stores/tables.ts'

/** All that the store server does, area by area. */
export const domains: Domain[] = [
  { tables: sessionTables + storeTables, routes: [] },
  goods,
  parties,
  settleAccounts,
  warehouses,
]

export const storeSeeds = domains.flatMap(({ seed }) => seed ?? [])
