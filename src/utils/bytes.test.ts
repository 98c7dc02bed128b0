/*
 * Checks that "=" counts as zero bits inside a text but shortens the result at its end.
 */
import { expect, test } from 'vitest'
import { ToArrayBuffer } from './bytes.ts'

test('if two Base64 texts are joined, the padding "=" between them is decoded as a zero byte', () => {
  expect([...new Uint8Array(ToArrayBuffer('DQo=YWJj'))]).toEqual([13, 10, 0, 97, 98, 99])
  expect(ToArrayBuffer('YWJjZGU=').byteLength).toBe(5)
})
