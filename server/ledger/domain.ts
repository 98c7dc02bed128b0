/*
 * Joins the ledger's table definitions with those of `waitingGoodsTable`, without any routes.
 */
import { ledgerTables } from '#server/ledger/tables.ts'
import { waitingGoodsTable } from '#server/ledger/twoStepStock.ts'
import type { Domain } from '#server/requests/domain.ts'

export const ledger: Domain = { tables: ledgerTables + waitingGoodsTable, routes: [] }
