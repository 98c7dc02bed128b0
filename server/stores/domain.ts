import type { Domain } from '#server/requests/domain.ts'
import { invitationRoutes } from '#server/stores/invitations.ts'
import { storeNoticeRoutes } from '#server/stores/notices.ts'
import { ownAccountRoutes } from '#server/stores/ownAccount.ts'
import { storeRoutes } from '#server/stores/stores.ts'
import { seedTable } from '#server/stores/initialRecords.ts'
import { storeSettingRoutes } from '#server/stores/settings.ts'
import { staffRoutes } from '#server/stores/staff.ts'
import { storeTables } from '#server/stores/tables.ts'
import { visitorRoutes } from '#server/stores/visitors.ts'

export const stores: Domain = {
  tables: storeTables + seedTable,
  routes: [
    ...storeRoutes,
    ...staffRoutes,
    ...invitationRoutes,
    ...storeSettingRoutes,
    ...storeNoticeRoutes,
    ...visitorRoutes,
    ...ownAccountRoutes,
  ],
}
