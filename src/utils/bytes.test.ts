import { expect, test } from 'vitest'
import { ToArrayBuffer } from './bytes.ts'

test('printer data keeps zero bytes where joined texts were padded', () => {
  expect([...new Uint8Array(ToArrayBuffer('DQo=YWJj'))]).toEqual([13, 10, 0, 97, 98, 99])
  expect(ToArrayBuffer('YWJjZGU=').byteLength).toBe(5)
})
