import { flowRoutes } from '#server/finance/flows.ts'
import { itemTypeRoutes, itemTypeTables } from '#server/finance/itemTypes.ts'
import { otherFundRoutes, otherFundTables } from '#server/finance/otherFunds.ts'
import { rechargeRoutes, rechargeTables } from '#server/finance/recharges.ts'
import { settlementRoutes, settlementTables } from '#server/finance/settlements.ts'
import { statementRoutes } from '#server/finance/statements.ts'
import { transferRoutes, transferTables } from '#server/finance/transfers.ts'
import type { Domain } from '#server/requests/domain.ts'

export const finance: Domain = {
  tables: settlementTables + otherFundTables + itemTypeTables + transferTables + rechargeTables,
  routes: [
    ...settlementRoutes,
    ...otherFundRoutes,
    ...itemTypeRoutes,
    ...transferRoutes,
    ...rechargeRoutes,
    ...flowRoutes,
    ...statementRoutes,
  ],
}
