import { attemptTables } from '#server/accounts/rateLimits.ts'
import { codeTables } from '#server/accounts/verificationCodes.ts'
import { phoneTables } from '#server/accounts/knownPhones.ts'
import { profileRoutes } from '#server/accounts/profile.ts'
import { sessionTables } from '#server/accounts/sessions.ts'
import { signInRoutes } from '#server/accounts/signIn.ts'
import { userTables } from '#server/accounts/users.ts'
import { weChatRoutes } from '#server/accounts/weChat.ts'
import { clockTable } from '#server/data/steadyTime.ts'
import type { Domain } from '#server/requests/domain.ts'

export const accounts: Domain = {
  tables: clockTable + sessionTables + userTables + phoneTables + codeTables + attemptTables,
  routes: [...signInRoutes, ...weChatRoutes, ...profileRoutes],
}
