import { ref, watch } from 'vue'
import { usePageState, usePage } from '#src/runtime/pages.ts'
import { transDate } from '#src/utils/dates.ts'

/** The shop's current date, as the pages know it. */
const today = ref(transDate())

export const isNewDay = () => today.value !== transDate()
export const updateToday = () => { today.value = transDate() }

/** Calls `run` when a later day than `kept.day` has begun; immediately if that is already so, as after a reload. */
export const watchDay = (kept: { day: string }, run: (newDay: string, previousDay: string) => void) => watch(today, now => {
  const before = kept.day
  kept.day = now
  if (now !== before) run(now, before)
}, { immediate: true, flush: 'sync' })

/**
 * Calls `run` when a new day has begun since the page was opened, also after a reload. It runs before the page reads its
 * data for that day.
 */
export const onNewDay = (run: (newDay: string, previousDay: string) => void) => watchDay(usePageState({ day: today.value }, 'day'), run)

/**
 * A date or month in a form. `reached` is set when a date that was chosen ahead becomes today. Such a date doesn't move on
 * with the next day.
 */
export interface KeptDate {
  date: string
  reached?: string
}

/**
 * When a new day begins, a form's date moves on only if it was today's. A date that the user has chosen stays, even when
 * its day comes and goes.
 */
export const updateDateForNewDay = ({ date, reached }: KeptDate, newDay: string, previousDay: string): KeptDate => {
  const [today, yesterday] = [newDay.slice(0, date.length), previousDay.slice(0, date.length)]
  if (date === yesterday && date !== reached) return { date: today, reached }
  return { date, reached: date === today ? date : reached }
}

/** Keeps a date or month in a form at today's when a new day begins. One that the user has chosen stays. */
export const useAutoUpdatedDate = <Field extends string>(form: () => Record<Field, string>, field: Field) => {
  const kept = usePageState<Pick<KeptDate, 'reached'>>({}, 'reached')
  onNewDay((now, before) => {
    const { date, reached } = updateDateForNewDay({ date: form()[field], reached: kept.reached }, now, before)
    form()[field] = date
    kept.reached = reached
  })
}

/** Like `useAutoUpdatedDate`, for the date of the page's document. If that is far ahead, the user is asked before the form is sent. */
export const useAutoUpdatedDocumentDate = <Field extends string>(form: () => Record<Field, string>, field: Field) => {
  usePage().getDocumentDate = () => form()[field]
  useAutoUpdatedDate(form, field)
}
