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

/** A new store whose owner is signed in, on phones and for the tests' own questions. */
export const openStore = ({ db, server, openPhone, url }: Awaited<ReturnType<typeof startTestSite>>) => {
  const ownerID = addUser(db, { UserName: '王店长', Mobile: '13800000001' })
  const StoreID = createStore(db, ownerID, { ShopName: '晨光百货' })
  // New shops begin without.
  db.update('membersetting', { ISDiscount: 1, ISPoint: 1, PointPay: 2 }, { StoreID })
  /** What a phone keeps of a person who signed in. */
  const signIn = (userId: number) => ({ token: openSession(db, userId, StoreID), loginInfo: userRecord(db, userId, StoreID), userId })
  const owner = signIn(ownerID)

  const callApi = async <T>(method: 'GET' | 'POST' | 'PUT', path: string, body?: object): Promise<T> => {
    const answer = await server.inject({ method, url: `${apiRoot}${path}/${owner.token}`, payload: body })
    const { ret, Data }: Reply<T> = answer.json()
    if (ret !== 200 && ret !== 201 || Data === undefined) throw new Error(`${path}: ${answer.body}`)
    return Data
  }

  return {
    callApi,
    StoreID,
    owner,
    signIn,
    /** Takes somebody on. */
    employ: (UserName: string, RoleID: number) => {
      const UserID = addUser(db, { UserName })
      joinStore(db, StoreID, UserID, RoleID, new Date())
      return UserID
    },
    /** Goods as the server keeps them. */
    addGoods: async (goods: Partial<Product>) =>
      callApi<Product>('GET', `/product/${await callApi<number>('POST', '/product', { UnitID: 1, Status: true, ...goods })}`),
    /** Sells some goods at a price: to the counter for cash, unless the order says something else. */
    sell: ({ ProductID }: Pick<Product, 'ProductID'>, Amount: number, Price: number, order: object = {}) => {
      const sums = { TotalPrice: Amount * Price, TotalPriceFinal: Amount * Price }
      return callApi<number>('POST', '/salesorderinfo', {
        SalesOrder: { CustomerID: 1, ...sums, Pay: Amount * Price, SettleAccountID: 1, ...order },
        SaleOrderProducts: [{ ProductID, Amount, Price, ...sums }],
      })
    },
    /** A phone that opens a page of the store, in the owner's hand or in another's. */
    openPage: async (page: string, person: Partial<StorageKeys> = owner, options: BrowserContextOptions = {}) => {
      const screen = await openPhone(options)
      await screen.addInitScript(stored => {
        for (const [key, value] of Object.entries(stored)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
      }, person)
      await screen.goto(`${url}/#${page}`)
      return screen
    },
  }
}
