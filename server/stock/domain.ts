import type { Domain } from '#server/requests/domain.ts'
import { assemblyRoutes, assemblyTables } from '#server/stock/assemblies.ts'
import { checkRoutes, checkTables } from '#server/stock/checks.ts'
import { confirmationRoutes, confirmationTables } from '#server/stock/confirmations.ts'
import { lossRoutes, lossTables } from '#server/stock/losses.ts'
import { transferRoutes, transferTables } from '#server/stock/transfers.ts'

/** Documents that move goods without selling or buying them. */
export const stockDocuments: Domain = {
  tables: checkTables + lossTables + transferTables + assemblyTables + confirmationTables,
  routes: [...checkRoutes, ...lossRoutes, ...transferRoutes, ...assemblyRoutes, ...confirmationRoutes],
}
