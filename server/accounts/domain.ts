import { attemptTables } from '#server/accounts/attempts.ts'
import { codeTables } from '#server/accounts/codes.ts'
import { profileRoutes } from '#server/accounts/profile.ts'
import { sessionTables } from '#server/accounts/sessions.ts'
import { signInRoutes } from '#server/accounts/signIn.ts'
import { userTables } from '#server/accounts/users.ts'
import { weChatRoutes } from '#server/accounts/weChat.ts'
import type { Domain } from '#server/domain.ts'

export const accounts: Domain = {
  tables: sessionTables + userTables + codeTables + attemptTables,
  routes: [...signInRoutes, ...weChatRoutes, ...profileRoutes],
}
