import type { Domain } from '#server/requests/domain.ts'
import { fundReports } from '#server/stat/funds.ts'
import { homeRoutes } from '#server/stat/home.ts'
import { memberReports } from '#server/stat/members.ts'
import { profitReports } from '#server/stat/profit.ts'
import { salesReports } from '#server/stat/sales.ts'

const reports = [...salesReports, ...profitReports, ...fundReports, ...memberReports].map(route => ({ ...route, isSlowRead: true }))

export const stat: Domain = { routes: [...homeRoutes, ...reports] }
