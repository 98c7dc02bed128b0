import { measureLists } from './bench/lists.ts'
import { measurePages } from './bench/pages.ts'
import { measurePickers } from './bench/pickers.ts'
import { measureServer } from './bench/server.ts'
import { measureSize } from './bench/size.ts'
import { startSlowPhone } from './bench/slowPhone.ts'

const measurePhone = async () => {
  const phone = await startSlowPhone()
  try {
    return [...await measurePages(phone), ...await measureLists(phone)]
  } finally {
    await phone.stop()
  }
}

/** Prints what is to be fast beside what is; it is no test and fails nothing. */
// First: a build leaves so much behind in this process that tidying it up would stop the clock of whoever sells.
const server = [...await measureServer(), ...await measurePickers()]
const rows = [await measureSize(), ...server, ...await measurePhone()]

const width = Math.max(...rows.map(({ title }) => title.length))
for (const { title, measured, target, isReached } of rows) {
  console.log(`${isReached ? '✓' : '✗'} ${title.padEnd(width)}  ${measured.padEnd(26)}  ${target}`)
}
