import type { BrowserContextOptions } from 'playwright-core'
import type { Product } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser, userRecord } from '#server/accounts/users.ts'
import { apiRoot } from '#server/serving/app.ts'
import { createStore } from '#server/stores/createStore.ts'
import { joinStore } from '#server/stores/staff.ts'
import type { StorageKeys } from '#src/runtime/storageKeys.ts'
import type { startTestSite } from './e2e.ts'

/** Creates a store with a signed-in owner. */
export const createTestStore = ({ db, server, openPhone, url }: Awaited<ReturnType<typeof startTestSite>>) => {
  const ownerID = addUser(db, { UserName: '王店长', Mobile: '13800000001' })
  const StoreID = createStore(db, ownerID, { ShopName: '晨光百货' })
  // New stores have no member discounts and no points, so turn them on.
  db.update('membersetting', { ISDiscount: 1, ISPoint: 1, PointPay: 2 }, { StoreID })
  /** The data that a phone stores after this user has signed in. */
  const signIn = (userId: number) => ({ token: openSession(db, userId, StoreID), loginInfo: userRecord(db, userId, StoreID), userId })
  const owner = signIn(ownerID)

  const callApi = async <T>(method: 'GET' | 'POST' | 'PUT', path: string, body?: object): Promise<T> => {
    const reply = await server.inject({ method, url: `${apiRoot}${path}/${owner.token}`, payload: body })
    const { ret, Data }: Reply<T> = reply.json()
    if (ret !== 200 && ret !== 201 || Data === undefined) throw new Error(`${path}: ${reply.body}`)
    return Data
  }

  return {
    callApi,
    StoreID,
    owner,
    signIn,
    /** Adds an employee, and returns the user's id. */
    addEmployee: (UserName: string, RoleID: number) => {
      const UserID = addUser(db, { UserName })
      joinStore(db, StoreID, UserID, RoleID, new Date())
      return UserID
    },
    /** Adds a product, and returns it as the server has stored it. */
    addGoods: async (goods: Partial<Product>) =>
      callApi<Product>('GET', `/product/${await callApi<number>('POST', '/product', { UnitID: 1, Status: true, ...goods })}`),
    /** Saves a sale to a walk-in customer who pays in cash, unless `order` says otherwise. */
    sell: ({ ProductID }: Pick<Product, 'ProductID'>, Amount: number, Price: number, order: object = {}) => {
      const totals = { TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price }
      return callApi<number>('POST', '/salesorderinfo', {
        SalesOrder: { CustomerID: 1, ...totals, Pay: Amount * Price, SettleAccountID: 1, ...order },
        SaleOrderProducts: [{ ProductID, Amount, Price, ...totals }],
      })
    },
    /** Opens a page on a new phone on which the owner, or another `person`, is signed in. */
    openPage: async (route: string, person: Partial<StorageKeys> = owner, options: BrowserContextOptions = {}) => {
      const page = await openPhone(options)
      await page.addInitScript(stored => {
        for (const [key, value] of Object.entries(stored)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
      }, person)
      await page.goto(`${url}/#${route}`)
      return page
    },
  }
}
