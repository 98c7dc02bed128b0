/*
 * Joins the tables and routes of customers, suppliers and what belongs to them into one domain.
 */
import { customerRoutes } from '#server/parties/customers.ts'
import { followUpRoutes } from '#server/parties/followUps.ts'
import { labelRoutes } from '#server/parties/labels.ts'
import { linkTable } from '#server/parties/storeLinks.ts'
import { memberSettingRoutes } from '#server/parties/memberSettings.ts'
import { quoteRoutes } from '#server/parties/customerQuotes.ts'
import { supplierRoutes } from '#server/parties/suppliers.ts'
import { partyTables } from '#server/parties/tables.ts'
import type { Domain } from '#server/requests/domain.ts'

/**
 * The table scripts are joined as plain text, so partyTables has to end its last statement with a
 * semicolon before linkTable follows.
 */
export const parties: Domain = {
  tables: partyTables + linkTable,
  routes: [...customerRoutes, ...supplierRoutes, ...labelRoutes, ...followUpRoutes, ...memberSettingRoutes, ...quoteRoutes],
}
