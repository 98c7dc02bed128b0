import { vi } from 'vitest'
import { openSession } from '#server/accounts/sessions.ts'
import type { startTestStore } from '#server/testing/testing.ts'

/**
 * Lets the phone's own functions work in a test: what they ask goes to a store server in memory, in its owner's name,
 * and what they keep stays apart from all other phones.
 */
export const openTestPhone = ({ app, db, owner, StoreID }: Pick<ReturnType<typeof startTestStore>, 'app' | 'db' | 'owner' | 'StoreID'>) => {
  const kept = new Map<string, string>()
  let lost: string | undefined
  let held: (() => unknown)[] | undefined
  let waiting = 0
  const fetch = async (url: string, { method, body, headers }: {
    method: 'GET' | 'POST' | 'PUT' | 'DELETE'
    body?: string
    headers: Record<string, string>
  }) => {
    const send = () => app.inject({ method, url: `/${url}`, payload: body, headers })
    if (held && method !== 'GET') {
      held.push(send)
      throw new Error('The line holds it back')
    }
    waiting++
    const answer = await send().finally(() => { waiting-- })
    if (lost !== undefined && method !== 'GET' && url.includes(lost)) throw new Error('The answer is lost')
    return { headers: new Headers({ time: String(answer.headers.time) }), json: async () => answer.json() }
  }
  const localStorage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  }
  localStorage.setItem('vantrel.token', JSON.stringify(openSession(db, owner, StoreID)))

  return {
    /** From here on the phone's functions are this one's. */
    take: () => {
      vi.stubGlobal('fetch', fetch)
      vi.stubGlobal('localStorage', localStorage)
    },
    /** The server does what `work` asks for, but no answer arrives from an address that holds `path`. */
    withoutAnswers: async (work: () => Promise<unknown>, path = '') => {
      lost = path
      await work().finally(() => { lost = undefined })
    },
    /** The line holds back what `work` sends. Answers how it gets to the server after all. */
    heldBack: async (work: () => Promise<unknown>) => {
      const sent: (() => unknown)[] = []
      held = sent
      await work().finally(() => { held = undefined })
      return async () => { for (const send of sent) await send() }
    },
    /** Resolves once all that the phone asked for has arrived. */
    quiet: async () => {
      do for (let turn = 0; turn < 3; turn++) await new Promise(setImmediate)
      while (waiting)
    },
  }
}
