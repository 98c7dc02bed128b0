import { vi } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import type { startTestStore } from '#server/testing/testStore.ts'

/**
 * Lets the phone's own functions run in a test. Their requests go to a store server in memory, from its owner. Each test
 * phone has its own storage.
 */
export const createTestPhoneEnvironment = ({ app, db, owner, StoreID }: Pick<ReturnType<typeof startTestStore>, 'app' | 'db' | 'owner' | 'StoreID'>) => {
  const storedItems = new Map<string, string>()
  let lostPath: string | undefined
  let heldRequests: (() => unknown)[] | undefined
  let openRequests = 0
  const fetch = async (url: string, { method, body, headers }: {
    method: 'GET' | 'POST' | 'PUT' | 'DELETE'
    body?: string
    headers: Record<string, string>
  }) => {
    const send = () => app.inject({ method, url: `/${url}`, payload: body, headers })
    if (heldRequests && method !== 'GET') {
      heldRequests.push(send)
      throw new Error('The line holds it back')
    }
    openRequests++
    const answer = await send().finally(() => { openRequests-- })
    if (lostPath !== undefined && method !== 'GET' && url.includes(lostPath)) throw new Error('The answer is lost')
    return { headers: new Headers({ time: String(answer.headers.time) }), json: async () => answer.json() }
  }
  const localStorage = {
    getItem: (key: string) => storedItems.get(key) ?? null,
    setItem: (key: string, value: string) => storedItems.set(key, value),
    removeItem: (key: string) => storedItems.delete(key),
  }
  localStorage.setItem('vantrel.token', JSON.stringify(openSession(db, owner, StoreID)))

  return {
    /** From now on, the app's functions use the storage and the connection of this phone. */
    activate: () => {
      vi.stubGlobal('fetch', fetch)
      vi.stubGlobal('localStorage', localStorage)
    },
    /** The server handles the requests of `work`, but the replies to those with `path` in their URL get lost. */
    runWithLostReplies: async (work: () => Promise<unknown>, path = '') => {
      lostPath = path
      await work().finally(() => { lostPath = undefined })
    },
    /** Holds back the requests of `work`, as a slow network does. Returns a function that delivers them to the server. */
    holdBackRequests: async (work: () => Promise<unknown>) => {
      const sent: (() => unknown)[] = []
      heldRequests = sent
      await work().finally(() => { heldRequests = undefined })
      return async () => { for (const send of sent) await send() }
    },
    /** Waits until all requests of the phone have got their replies. */
    waitUntilIdle: async () => {
      do for (let turn = 0; turn < 3; turn++) await new Promise(setImmediate)
      while (openRequests)
    },
  }
}
