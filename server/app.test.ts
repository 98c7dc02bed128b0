/*
 * Asks the app for its status page and an unknown address through `inject`, which needs no open
 * port.
 */
import { expect, test } from 'vitest'
import { startTestStore } from '#server/testing.ts'

const { app } = startTestStore()
const ask = async (url: string) => (await app.inject({ url })).json()

test('every answer is JSON with a numeric ret', async () => {
  expect(await ask('/salesapi/server.html')).toEqual({ ret: 0 })
  expect((await ask('/salesapi/api/no/such/place')).ret).toBe(404)
})
