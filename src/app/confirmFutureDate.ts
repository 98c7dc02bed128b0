import { fillTxt } from '#src/app/language.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { rememberConfirmedDay, mayHaveBeenSaved, type Submission } from '#src/runtime/submission.ts'
import { dayFromToday } from '#src/utils/dates.ts'

const maxDaysAhead = 7

/**
 * Asks before a form is saved with a date more than a week ahead, and returns whether to save it. Such a date is often a
 * mistake: in January someone selects December, but not last year, and then no current list or report shows the document.
 * The question isn't asked again for the same form and day, nor if a correction keeps the document's `savedDate`,
 * nor if the form may have been saved already.
 */
export const confirmFutureDate = async (submission: Submission, date: string, savedDate = '') => {
  const day = date.slice(0, 10)
  if (day <= dayFromToday(maxDaysAhead) || day === savedDate.slice(0, 10) || day === submission.meantDay || mayHaveBeenSaved(submission)) {
    return true
  }
  // Keep the date on one line, so that the user notices the year.
  const unbrokenDay = day.replaceAll('-', '-\u2060')
  const isConfirmed = await showModal({ content: fillTxt('单据日期是{}，晚于今天，是否继续？', unbrokenDay) })
  if (isConfirmed) rememberConfirmedDay(submission, day)
  return isConfirmed
}
