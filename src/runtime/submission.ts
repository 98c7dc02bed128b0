import { requestExpired } from '#model/requestExpired.ts'
import { isDone, type Reply } from '#model/reply.ts'
import { formatTime } from '#src/utils/dates.ts'
import { newID } from '#src/utils/newID.ts'

/** State of a form that is sent to the server. It is stored with the form, and only changed here. */
export interface Submission {
  /** Stays the same when the form is sent again, even if it was corrected, so that the server creates only one record. */
  RequestID: string
  isOnItsWay?: boolean
  /** There was no reply, so the form may be saved. A later refusal doesn't rule that out. */
  isUnanswered?: boolean
  /** Time of the document. An attempt that follows a lost reply keeps it, since the document may be saved already. */
  at?: string
  /** The server has refused the last attempt. So the next one on the same day gets a new time, even if an earlier one may be saved. */
  isRefused?: boolean
  /** A date far in the future that the user has confirmed for this form. */
  meantDay?: string
}

export const newSubmission = (): Submission => ({ RequestID: newID() })

/** What is sent next is a new record, even if the last submission got no reply. */
export const resetSubmission = (submission: Submission) => {
  Object.assign(submission, newSubmission(), { isOnItsWay: false, isUnanswered: false, meantDay: undefined })
}

/** Remembers the date that the user has confirmed, so that they aren't asked again. */
export const rememberConfirmedDay = (submission: Submission, day: string) => { submission.meantDay = day }

/** To ignore the submission's state when input is compared or copied. */
export const submissionKeys = {
  RequestID: undefined, isOnItsWay: undefined, isUnanswered: undefined, at: undefined, isRefused: undefined, meantDay: undefined,
}

/** Whether the form may be saved although there is no reply, or none yet. */
export const mayHaveBeenSaved = ({ isOnItsWay, isUnanswered }: Submission) => isOnItsWay === true || isUnanswered === true

/** Whether the page has sent something that may be saved although there is no reply. */
export const hasUncertainSubmission = ({ sent }: { sent?: () => readonly Submission[] }) => sent?.().some(mayHaveBeenSaved) === true

/**
 * For a form that comes back after a reload. Returns true if it was being sent when the app ended: then the user has to be
 * told that there was no reply. A form that can't have been saved gets a new id, because a duplicated browser tab holds the
 * same form.
 */
export const restoreSubmissionAfterReload = (submission: Submission): boolean => {
  const wasOnItsWay = submission.isOnItsWay === true
  if (mayHaveBeenSaved(submission)) Object.assign(submission, { isOnItsWay: false, isUnanswered: true })
  else submission.RequestID = newID()
  return wasOnItsWay
}

const submissionsInFlight = new Set<Submission>()

/**
 * Sets the document's time to now. But if an earlier attempt may be saved, its time stays, unless the server has refused a
 * later attempt on the same day.
 */
const updateSubmissionTime = (submission: Submission) => {
  const now = formatTime()
  if (!submission.isUnanswered || submission.isRefused && submission.at?.slice(0, 10) === now.slice(0, 10)) submission.at = now
  submission.isRefused = false
}

/**
 * If the phone's clock was wrong, the server refuses the request and sends the right time. The form is then sent again with
 * the right date.
 */
const callAgainIfClockWasWrong = async <Answer extends Reply>(
  submission: Submission, call: () => Promise<Answer>, tries = 3,
): Promise<Answer> => {
  const reply = await call()
  if (reply.ret !== requestExpired || tries < 2) return reply
  updateSubmissionTime(submission)
  return callAgainIfClockWasWrong(submission, call, tries - 1)
}

/**
 * `call` sends the form as it is at that moment, and resolves to the reply.
 * Once the server has accepted the form, `onAccepted` starts a new submission in its place.
 */
export const sendSubmission = async <Answer extends Reply>(
  submission: Submission, call: () => Promise<Answer>, onAccepted = () => resetSubmission(submission),
) => {
  updateSubmissionTime(submission)
  // This change makes `savedPages.ts` store the page immediately, since a phone may end the app right after it.
  submission.isOnItsWay = true
  submissionsInFlight.add(submission)
  try {
    const reply = await callAgainIfClockWasWrong(submission, call)
    if (isDone(reply)) {
      submission.isUnanswered = false
      onAccepted()
    } else if (reply.ret) {
      submission.isRefused = true
    } else {
      submission.isUnanswered = true
    }
    return reply
  } finally {
    submission.isOnItsWay = false
    submissionsInFlight.delete(submission)
  }
}

/** For a request that was refused because the sign-in has expired: the server has not saved the form with this id. */
export const markSubmissionNotSaved = (requestID: string) => {
  for (const submission of submissionsInFlight) if (submission.RequestID === requestID) submission.isOnItsWay = false
}
