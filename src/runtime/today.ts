import { ref, watch } from 'vue'
import { usePageState, usePage } from '#src/runtime/pages.ts'
import { transDate } from '#src/utils/dates.ts'

/** The shop's day, as the pages know it. */
const today = ref(transDate())

export const isNewDay = () => today.value !== transDate()
export const updateToday = () => { today.value = transDate() }

/** Runs for the day after the one that `kept` knows, at once where that has passed already. */
export const watchDay = (kept: { day: string }, run: (now: string, before: string) => void) => watch(today, now => {
  const before = kept.day
  kept.day = now
  if (now !== before) run(now, before)
}, { immediate: true, flush: 'sync' })

/** Runs when a new day has begun since the page was opened: before anything is read for it, and also after a reload. */
export const onNewDay = (run: (now: string, before: string) => void) => watchDay(usePageState({ day: today.value }, 'day'), run)

/** A date, or month, in a form. One that was chosen ahead has `reached` its day once that has come. */
export interface KeptDate {
  date: string
  reached?: string
}

/** What becomes of it with a new day: today's goes on, another one that was chosen stays, also when its day has come and gone. */
export const updateDateForNewDay = ({ date, reached }: KeptDate, now: string, before: string): KeptDate => {
  const [today, yesterday] = [now.slice(0, date.length), before.slice(0, date.length)]
  if (date === yesterday && date !== reached) return { date: today, reached }
  return { date, reached: date === today ? date : reached }
}

/** A date, or month, that stands at today's goes on with the day; one that was chosen stays. */
export const useCurrentDay = <Field extends string>(form: () => Record<Field, string>, field: Field) => {
  const kept = usePageState<Pick<KeptDate, 'reached'>>({}, 'reached')
  onNewDay((now, before) => {
    const { date, reached } = updateDateForNewDay({ date: form()[field], reached: kept.reached }, now, before)
    form()[field] = date
    kept.reached = reached
  })
}

/** The same for the day on which a page's form is booked: one far ahead is asked about before it is sent. */
export const useBookingDay = <Field extends string>(form: () => Record<Field, string>, field: Field) => {
  usePage().bookedOn = () => form()[field]
  useCurrentDay(form, field)
}
