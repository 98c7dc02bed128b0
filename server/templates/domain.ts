/*
 * Joins the tables and routes of goods templates and form templates into a single domain.
 */
import type { Domain } from '#server/requests/domain.ts'
import { formTables, formTemplateRoutes } from '#server/templates/formTemplates.ts'
import { goodsTables, goodsTemplateRoutes } from '#server/templates/goodsTemplates.ts'

export const templates: Domain = {
  tables: goodsTables + formTables,
  routes: [...goodsTemplateRoutes, ...formTemplateRoutes],
}
