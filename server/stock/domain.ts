import type { Domain } from '#server/requests/domain.ts'
import { assemblyRoutes, assemblyTables } from '#server/stock/assemblies.ts'
import { stockCheckRoutes, stockCheckTables } from '#server/stock/stockChecks.ts'
import { confirmationRoutes, confirmationTables } from '#server/stock/confirmations.ts'
import { lossRoutes, lossTables } from '#server/stock/losses.ts'
import { transferRoutes, transferTables } from '#server/stock/transfers.ts'

/** Documents that change the stock without a sale or a purchase. */
export const stockDocuments: Domain = {
  tables: stockCheckTables + lossTables + transferTables + assemblyTables + confirmationTables,
  routes: [...stockCheckRoutes, ...lossRoutes, ...transferRoutes, ...assemblyRoutes, ...confirmationRoutes],
}
