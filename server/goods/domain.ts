import type { Domain } from '#server/domain.ts'
import { goodsLists } from '#server/goods/lists.ts'
import { goodsTables } from '#server/goods/tables.ts'
import { seedUnits, unitRoutes } from '#server/goods/units.ts'

export const goods: Domain = {
  tables: goodsTables,
  seed: seedUnits,
  routes: [...goodsLists, ...unitRoutes],
}
