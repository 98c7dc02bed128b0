import { digestOf, hashPassword } from '#server/accounts/passwords.ts'
import type { Db } from '#server/data/db.ts'
import type { Services } from '#server/requests/services.ts'
import { runShop } from '#server/seed/runShop.ts'
import { addDemoMallOrders } from '#server/seed/mall.ts'
import { addNotices } from '#server/seed/notices.ts'
import { addDemoStore } from '#server/seed/addDemoStore.ts'

export const isDatabaseEmpty = (db: Db) => !db.get('select 1 from user')

/** Fills an empty server with a shop that has been open for three months. */
export const createDemoStoreWithHistory = async (
  db: Db,
  services: Services,
  { mobile, password }: { mobile: string, password: string },
  now = new Date(),
) => {
  const PasswordHash = await hashPassword(digestOf(password))
  const openingDate = new Date(now.getFullYear(), now.getMonth() - 3, now.getDate(), 6)
  db.transaction(() => {
    const shop = addDemoStore(db, services, { mobile, PasswordHash }, openingDate)
    runShop(shop, openingDate, now)
    addDemoMallOrders(db, shop.StoreID, now)
    addNotices(db, shop.StoreID, shop.owner, now)
  })
}
