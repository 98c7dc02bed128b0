import type { Domain } from '#server/domain.ts'
import { ledgerTables } from '#server/ledger/tables.ts'
import { stepTables } from '#server/ledger/twoSteps.ts'

export const ledger: Domain = { tables: ledgerTables + stepTables, routes: [] }
