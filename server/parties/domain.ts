import type { Domain } from '#server/domain.ts'
import { customerRoutes } from '#server/parties/customers.ts'
import { supplierRoutes } from '#server/parties/suppliers.ts'
import { partyTables } from '#server/parties/tables.ts'

export const parties: Domain = {
  tables: partyTables,
  routes: [...customerRoutes, ...supplierRoutes],
}
