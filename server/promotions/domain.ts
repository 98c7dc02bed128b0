import { offerRoutes } from '#server/promotions/offers.ts'
import { offerOrderRoutes } from '#server/promotions/orders.ts'
import { promotionRoutes } from '#server/promotions/promotions.ts'
import { promotionTables } from '#server/promotions/tables.ts'
import type { Domain } from '#server/requests/domain.ts'

/** What stores offer one another, outside their own books: goods by a link, and the orders that come of it. */
export const promotions: Domain = {
  tables: promotionTables,
  routes: [...promotionRoutes, ...offerRoutes, ...offerOrderRoutes],
}
