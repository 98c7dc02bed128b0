import { beforeEach, expect, test, vi } from 'vitest'
import type { UserInStore } from '#src/runtime/lostReplies.ts'
import { stubLocalStorage } from '#src/runtime/storage.fake.ts'

const phone = stubLocalStorage()
vi.useFakeTimers()

const anna: UserInStore = { UserID: 1, StoreID: 1 }
const annaElsewhere = { UserID: 1, StoreID: 2 }
const bo = { UserID: 2, StoreID: 1 }

/** Tabs get `storage` events a moment after each change. A sleeping tab gets none, but keeps its lock. */
const listeners = new Set<() => void>()
const locks = new Set<string>()
vi.stubGlobal('navigator', { locks: {
  request: async (name: string) => { locks.add(name) },
  query: async () => ({ held: Array.from(locks, name => ({ name })) }),
} })
let seen = ''
const sendStorageEvents = () => {
  while (seen !== phone.get('vantrel.unanswered')) {
    seen = phone.get('vantrel.unanswered') ?? ''
    for (const hear of listeners) hear()
  }
}

const openTab = async (name: string) => {
  vi.resetModules()
  const { saveUsersWithoutReply, keepUsersWithoutReplyStored, adoptLostRepliesOfClosedTabs, hasLostReply, forgetLostReplies, lostReplies } = await import('#src/runtime/lostReplies.ts')
  let held: UserInStore[] = []
  let hear = () => {}
  vi.stubGlobal('addEventListener', (_event: string, run: () => void) => { hear = run })
  vi.stubGlobal('document', { addEventListener: () => {} })
  keepUsersWithoutReplyStored(name, () => held)
  listeners.add(hear)
  return {
    hold: (...places: UserInStore[]) => {
      held = places
      saveUsersWithoutReply(name, held)
    },
    /** Starts a tab that has stored nothing yet. Resolves to whether each of these users is told about a lost reply. */
    start: async (...people: UserInStore[]) => {
      adoptLostRepliesOfClosedTabs(name)
      held = lostReplies.value
      sendStorageEvents()
      await vi.advanceTimersByTimeAsync(3000)
      held = lostReplies.value
      saveUsersWithoutReply(name, held)
      return Promise.all(people.map(hasLostReply))
    },
    read: (person: typeof anna) => {
      forgetLostReplies(person)
      held = lostReplies.value
      saveUsersWithoutReply(name, held)
    },
    sleep: () => listeners.delete(hear),
    die: () => {
      listeners.delete(hear)
      locks.delete(name)
    },
  }
}

beforeEach(() => {
  phone.clear()
  listeners.clear()
  locks.clear()
  seen = ''
})

test('a user whose tab was closed before the reply came is told once, in the same store; others are not told', async () => {
  const first = await openTab('first')
  first.hold(anna)
  first.die()
  const colleague = await openTab('colleague')
  expect(await colleague.start(bo, annaElsewhere)).toEqual([false, false])
  colleague.die()
  const next = await openTab('next')
  expect(await next.start(anna)).toEqual([true])
  next.read(anna)
  next.die()
  expect(await (await openTab('last')).start(anna)).toEqual([false])
})

test('a user is no longer told about a lost reply after the store\'s data was deleted', async () => {
  const first = await openTab('first')
  first.hold(anna)
  first.die()
  const next = await openTab('next')
  expect(await next.start({ ...anna, Book: 'another' }, anna)).toEqual([false, false])
})

test('submissions of an open tab are not lost when another tab starts or gets a reply', async () => {
  const first = await openTab('first')
  const second = await openTab('second')
  first.hold(anna)
  second.hold(anna)
  expect(await (await openTab('third')).start(anna)).toEqual([false])
  second.hold()
  sendStorageEvents()
  first.die()
  expect(await (await openTab('fourth')).start(anna)).toEqual([true])
})

test('submissions of a sleeping tab count as lost only once the tab is closed', async () => {
  const first = await openTab('first')
  first.hold(anna)
  first.sleep()
  const second = await openTab('second')
  expect(await second.start(anna)).toEqual([false])
  second.die()
  first.die()
  expect(await (await openTab('third')).start(anna)).toEqual([true])
})
