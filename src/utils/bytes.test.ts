import { expect, test } from 'vitest'
import { ToArrayBuffer } from './bytes.ts'

test('joined Base64 texts are decoded with a zero byte for padding in their middle', () => {
  expect([...new Uint8Array(ToArrayBuffer('DQo=YWJj'))]).toEqual([13, 10, 0, 97, 98, 99])
  expect(ToArrayBuffer('YWJjZGU=').byteLength).toBe(5)
})
