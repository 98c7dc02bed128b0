import fs from 'node:fs'
import { afterAll, afterEach } from 'vitest'

/**
 * Everything that was printed since the last test. Tests that expect output catch it themselves, for example with
 * `vi.spyOn(console, 'error')`.
 */
let unexpectedOutput = ''

const capture = (part: string | Uint8Array) => {
  unexpectedOutput += Buffer.from(part)
  return true
}
process.stdout.write = capture
process.stderr.write = capture

// The server logs with `fs.writeSync`, which bypasses `process.stdout`, so capture its output here too.
const { writeSync } = fs
Object.assign(fs, {
  writeSync: (...given: Parameters<typeof writeSync>) => given[0] === 1 && capture(given[1])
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
