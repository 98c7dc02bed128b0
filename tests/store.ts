import type { Product } from '#model/goods.ts'
import type { Reply } from '#model/reply.ts'
import { openSession } from '#server/accounts/sessions.ts'
import { addUser } from '#server/accounts/users.ts'
import { apiRoot } from '#server/app.ts'
import { storeSeeds } from '#server/domains.ts'
import { createStore } from '#server/stores/newStore.ts'
import type { startRoad } from './road.ts'

/** A new store whose owner is signed in, on phones and for the tests' own questions. */
export const openStore = ({ db, server, phone, url }: Awaited<ReturnType<typeof startRoad>>) => {
  const loginInfo = { UserID: addUser(db, { UserName: '王店长', Mobile: '13800000001' }), UserName: '王店长', Mobile: '13800000001', Role: 1, StoreID: 0 }
  loginInfo.StoreID = createStore(db, loginInfo.UserID, { ShopName: '晨光百货' }, storeSeeds)
  const token = openSession(db, loginInfo.UserID, loginInfo.StoreID)

  const ask = async <T>(method: 'GET' | 'POST' | 'PUT', path: string, body?: object): Promise<T> => {
    const answer = await server.inject({ method, url: `${apiRoot}${path}/${token}`, payload: body })
    const { ret, Data }: Reply<T> = answer.json()
    if (ret !== 200 && ret !== 201 || Data === undefined) throw new Error(`${path}: ${answer.body}`)
    return Data
  }

  return {
    ask,
    /** Goods as the server keeps them. */
    addGoods: async (goods: Partial<Product>) => ask<Product>('GET', `/product/${await ask<number>('POST', '/product', { UnitID: 1, Status: true, ...goods })}`),
    /** A phone that opens a page of the store. */
    phone: async (page: string) => {
      const screen = await phone()
      await screen.addInitScript(stored => {
        for (const [key, value] of Object.entries(stored)) localStorage.setItem(`vantrel.${key}`, JSON.stringify(value))
      }, { token, loginInfo })
      await screen.goto(`${url}/#${page}`)
      return screen
    },
  }
}
