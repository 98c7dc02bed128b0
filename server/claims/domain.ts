import { claimRoutes, claimTables } from '#server/claims/claims.ts'
import { claimItemRoutes, claimItemTables } from '#server/claims/items.ts'
import { remarkRoutes, remarkTables } from '#server/claims/remarks.ts'
import type { Domain } from '#server/requests/domain.ts'

/** Expenses that employees have paid for the store, and get back. */
export const claims: Domain = {
  tables: claimItemTables + claimTables + remarkTables,
  routes: [...claimItemRoutes, ...claimRoutes, ...remarkRoutes],
}
