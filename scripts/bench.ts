import { measureLists } from './bench/lists.ts'
import { measureServer } from './bench/server.ts'

/** Prints what is to be fast beside what is; it is no test and fails nothing. */
const rows = [
  ...await measureServer(),
  ...await measureLists(),
]

const width = Math.max(...rows.map(({ what }) => what.length))
for (const { what, measured, target, reached } of rows) {
  console.log(`${reached ? '✓' : '✗'} ${what.padEnd(width)}  ${measured.padEnd(26)}  ${target}`)
}
