import { measureLists } from './bench/lists.ts'
import { measurePages } from './bench/pages.ts'
import { measureSalesWhilePickersLoad } from './bench/pickers.ts'
import { measureServer } from './bench/server.ts'
import { measureFirstVisitSize } from './bench/size.ts'
import { startSlowPhone } from './bench/slowPhone.ts'

const measureAppOnSlowPhone = async () => {
  const phone = await startSlowPhone()
  try {
    return [...await measurePages(phone), ...await measureLists(phone)]
  } finally {
    await phone.stop()
  }
}

// Measure the server before anything else builds the app in this process: cleaning up the memory after a build would distort the times.
const server = [...await measureServer(), ...await measureSalesWhilePickersLoad()]
const rows = [await measureFirstVisitSize(), ...server, ...await measureAppOnSlowPhone()]

/** Prints each measured value beside its target. The benchmark doesn't fail if a target is missed. */
const width = Math.max(...rows.map(({ title }) => title.length))
for (const { title, measured, target, isReached } of rows) {
  console.log(`${isReached ? '✓' : '✗'} ${title.padEnd(width)}  ${measured.padEnd(26)}  ${target}`)
}
