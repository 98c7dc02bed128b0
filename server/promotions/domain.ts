import { offerRoutes } from '#server/promotions/offers.ts'
import { offerOrderRoutes } from '#server/promotions/orders.ts'
import { promotionRoutes } from '#server/promotions/promotions.ts'
import { promotionTables } from '#server/promotions/tables.ts'
import type { Domain } from '#server/requests/domain.ts'

/** Products that stores offer each other through a link, and the orders for them. None of this changes stock, money or debts. */
export const promotions: Domain = {
  tables: promotionTables,
  routes: [...promotionRoutes, ...offerRoutes, ...offerOrderRoutes],
}
