import type { Db } from '#server/data/db.ts'
import type { Call } from '#server/requests/http.ts'
import type { Services } from '#server/requests/services.ts'
import { domains } from '#server/serving/domains.ts'

const routes = new Map(domains.flatMap(domain => domain.routes).map(route => [`${route.method} ${route.path}`, route]))

/**
 * Calls the server's endpoints as the store's owner at any time in the past, so that the demo store gets the same records as
 * a real one. Returns the id of the new record.
 */
export const createOwnerClient = (db: Db, services: Services, UserID: number, StoreID: number) => (
  now: Date, address: string, body?: unknown,
) => {
  const call: Call = {
    UserID, StoreID, Role: 1, isMaster: true, roleStr: '', db, now, services, params: {},
    token: '', callerIP: '', phoneSecret: '', language: 'zh-CN', whenSaved: () => {},
  }
  const reply = routes.get(address)?.run(call, body)
  if (!reply || reply instanceof Promise || reply.ret < 200 || reply.ret > 299) {
    throw new Error(`${address} was refused: ${JSON.stringify(reply)}`)
  }
  return Number(reply.Data)
}
