import fs from 'node:fs'
import { afterAll, afterEach } from 'vitest'

/**
 * Everything that was printed since the last test. Tests that expect output catch it themselves, for example with
 * `vi.spyOn(console, 'error')`.
 */
let unexpectedOutput = ''

const recordUnexpectedOutput = (output: string | Uint8Array) => {
  unexpectedOutput += Buffer.from(output)
  return true
}
process.stdout.write = recordUnexpectedOutput
process.stderr.write = recordUnexpectedOutput

// The server logs with `fs.writeSync`, which bypasses `process.stdout`, so record its output here too.
const { writeSync } = fs
Object.assign(fs, {
  writeSync: (...given: Parameters<typeof writeSync>) => given[0] === 1 && recordUnexpectedOutput(given[1])
    ? Buffer.byteLength(given[1])
    : writeSync(...given),
})

const failOnOutput = () => {
  const text = unexpectedOutput
  unexpectedOutput = ''
  if (text) throw new Error(`No test expects what was printed:\n${text}`)
}
afterEach(failOnOutput)
afterAll(failOnOutput)
