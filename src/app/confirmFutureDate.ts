import { fillTxt } from '#src/app/language.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { confirmDay, mayHaveBeenSaved, type Submission } from '#src/runtime/submission.ts'
import { dayFromToday } from '#src/utils/dates.ts'

const maxDaysAhead = 7

/**
 * Whether a form is meant for its day. Who turns the wheels back to December in January, but not the year, would save it where no list or
 * report of these days shows it: a day far ahead is asked about, once on each form. Where a correction leaves it as it was `before`, nobody
 * is asked, nor where the form may be saved already.
 */
export const confirmFutureDate = async (submission: Submission, date: string, before = '') => {
  const day = date.slice(0, 10)
  if (day <= dayFromToday(maxDaysAhead) || day === before.slice(0, 10) || day === submission.meantDay || mayHaveBeenSaved(submission)) {
    return true
  }
  // No line ends within it: the year is what people have to see.
  const unbrokenDay = day.replaceAll('-', '-\u2060')
  const isConfirmed = await showModal({ content: fillTxt('单据日期是{}，晚于今天，是否继续？', unbrokenDay) })
  if (isConfirmed) confirmDay(submission, day)
  return isConfirmed
}
