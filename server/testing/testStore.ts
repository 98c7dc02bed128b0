import type { Reply } from '#model/reply.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { openDb } from '#server/data/db.ts'
import type { Services } from '#server/requests/services.ts'
import { apiRoot, buildApp } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'

/** Settings and connections for a test server. `sms` are the text messages that it has sent. */
export const createTestServices = (overrides: Partial<Services> = {}) => {
  const sms: { To: string, Text: string }[] = []
  const services: Services = {
    sendSms: message => { sms.push(message) },
    company: 'Vantrel',
    weChatIdentity: async () => undefined,
    appKey: '0'.repeat(32),
    smsPerMonth: 100,
    uploads: '/nonexistent',
    maintenance: () => false,
    ...overrides,
  }
  return { sms, services }
}

/** A store server in memory with one store. `api` sends requests from the store's owner. */
export const startTestStore = (serviceOverrides?: Partial<Services>) => {
  const { sms, services } = createTestServices(serviceOverrides)
  const db = openDb(':memory:')
  const app = buildApp(db, services)

  const call = async <T = unknown>(
    token: string,
    method: 'GET' | 'POST' | 'PUT' | 'DELETE',
    path: string,
    body?: unknown,
  ): Promise<Reply<T>> => {
    const payload = body === undefined ? undefined : typeof body === 'string' ? body : JSON.stringify(body)
    const answer = await app.inject({
      method,
      url: `${apiRoot}${path}/${token}`,
      payload,
      headers: payload === undefined ? {} : { 'content-type': 'application/json' },
    })
    return answer.json()
  }

  /** Returns a function like `api` for another user or another store. */
  const signIn = (UserID: number, StoreID: number) => {
    const token = openSession(db, UserID, StoreID)
    return <T = unknown>(method: 'GET' | 'POST' | 'PUT' | 'DELETE', path: string, body?: unknown) => call<T>(token, method, path, body)
  }

  const owner = addUser(db, { UserName: '王店长', Mobile: '13800000001' })
  const StoreID = createStore(db, owner, { ShopName: '晨光百货' })
  /** Adds an employee with a role from `server/requests/roles.ts`, and signs them in. */
  const addEmployee = (RoleID: number, UserName = '小李') => {
    const UserID = addUser(db, { UserName })
    joinStore(db, StoreID, UserID, RoleID, new Date())
    return { UserID, api: signIn(UserID, StoreID) }
  }
  return { app, db, services, sms, call, signIn, addEmployee, StoreID, owner, api: signIn(owner, StoreID) }
}
