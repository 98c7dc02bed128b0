import type { Domain } from '#server/domain.ts'
import { ledgerTables } from '#server/ledger/tables.ts'

export const ledger: Domain = { tables: ledgerTables, routes: [] }
