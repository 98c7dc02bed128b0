/*
 * Bundles the tables of trade as a domain without routes.
 */
import type { Domain } from '#server/requests/domain.ts'
import { tradeTables } from '#server/trade/tables.ts'

export const trade: Domain = { tables: tradeTables, routes: [] }
