import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { describeInaccessibleFile } from '#server/data/fileOwner.ts'
import { createTestFolder } from '#server/testing/testServer.ts'

test.skipIf(process.platform === 'win32')('a file that belongs to another user is described with its owner and its access rights', () => {
  const folder = createTestFolder()
  const file = join(folder, 'store.db')
  writeFileSync(file, '')
  chmodSync(file, 0o640)
  const look = () => describeInaccessibleFile([join(folder, 'missing'), join(folder, 'too long to look at'.repeat(20)), file])
  expect(look()).toBeUndefined()
  vi.spyOn(process, 'getuid').mockReturnValue(4321)
  expect(look()).toMatch(/store\.db belongs to .+ with rights 640/)
})
