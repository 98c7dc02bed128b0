import { expect, test, vi } from 'vitest'
import { createFairQueue } from '#server/requests/fairQueue.ts'

test('a caller with many requests waits for callers with few, even after a request that fails', async () => {
  const inTurn = createFairQueue(1)
  const done: string[] = []
  const ask = (caller: string, name: string) => inTurn(caller, () => { done.push(name) })
  const failure = inTurn('flood', () => { throw new Error('broken') })
  const all = [...Array.from({ length: 5 }, (_, index) => ask('flood', `flood ${index}`)), ask('shop', 'sale'), ask('stranger', 'sign-in')]
  await expect(failure).rejects.toThrow('broken')
  await Promise.all(all)
  expect(done).toEqual(['flood 0', 'sale', 'sign-in', 'flood 1', 'flood 2', 'flood 3', 'flood 4'])
})

test('the queue pauses after each request for no longer than the request took, even while many connections arrive', async () => {
  const busy = (time: number) => {
    const until = performance.now() + time
    while (performance.now() < until);
  }
  const inTurn = createFairQueue(1)
  let received = 0
  const receive = () => {
    busy(10)
    received++
    receiving = setImmediate(receive)
  }
  let receiving = setImmediate(receive)
  await Promise.all([inTurn('flood', () => busy(30)), inTurn('shop', () => {})])
  clearImmediate(receiving)
  expect(received).toBeLessThan(10)
})

test('after the machine slept during a request, the next request in the queue begins without a long pause', async () => {
  let slept = 0
  const { now } = performance
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now.call(performance) + slept)
  const inTurn = createFairQueue(1)
  let looks = 0
  const look = () => {
    looks++
    looking = setImmediate(look)
  }
  let looking = setImmediate(look)
  await Promise.all([inTurn('shop', () => { slept = 1_000_000 }), inTurn('other', () => {})])
  clearImmediate(looking)
  clock.mockRestore()
  expect(looks).toBeLessThan(1000)
})
