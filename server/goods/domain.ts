import { brandRoutes } from '#server/goods/brands.ts'
import { categoryRoutes } from '#server/goods/categories.ts'
import { componentRoutes } from '#server/goods/components.ts'
import { goodsLists } from '#server/goods/lists.ts'
import { productRoutes } from '#server/goods/products.ts'
import { goodsTables } from '#server/goods/tables.ts'
import { unitRoutes } from '#server/goods/units.ts'
import type { Domain } from '#server/requests/domain.ts'

export const goods: Domain = {
  tables: goodsTables,
  routes: [...productRoutes, ...goodsLists, ...categoryRoutes, ...unitRoutes, ...brandRoutes, ...componentRoutes],
}
