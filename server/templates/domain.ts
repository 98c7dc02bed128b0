import type { Domain } from '#server/requests/domain.ts'
import { formTables, formTemplateRoutes } from '#server/templates/forms.ts'
import { goodsTables, goodsTemplateRoutes } from '#server/templates/goods.ts'

export const templates: Domain = {
  tables: goodsTables + formTables,
  routes: [...goodsTemplateRoutes, ...formTemplateRoutes],
}
