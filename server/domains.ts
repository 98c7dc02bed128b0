import { sessionTables } from '#server/accounts/sessions.ts'
import type { Domain } from '#server/domain.ts'
import { storeTables } from '#server/stores/tables.ts'

/** All that the store server does, area by area. */
export const domains: Domain[] = [
  { tables: sessionTables + storeTables, routes: [] },
]

export const storeSeeds = domains.flatMap(({ seed }) => seed ?? [])
