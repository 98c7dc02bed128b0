import { requestExpired } from '#model/requestExpired.ts'
import { isDone, type Reply } from '#model/reply.ts'
import { formatTime } from '#src/utils/dates.ts'
import { newID } from '#src/utils/newID.ts'

/** How far something is that is sent from a form. It is kept with the form, and written here alone. */
export interface Submission {
  /** By this name the server knows it again: however often it comes, and corrected meanwhile, it makes one thing of it. */
  RequestID: string
  isOnItsWay?: boolean
  /** No answer came: it may be saved. A later refusal doesn't tell. */
  isUnanswered?: boolean
  /** When it was sent first: a try after midnight leaves it at its time. */
  at?: string
  /** The server has refused it since. */
  isRefused?: boolean
  /** The day far ahead that the person has confirmed for it. */
  meantDay?: string
}

export const newSubmission = (): Submission => ({ RequestID: newID() })

/** What is sent from here on is something new, even if no answer came to what was sent before. */
export const resetSubmission = (submission: Submission) => {
  Object.assign(submission, newSubmission(), { isOnItsWay: false, isUnanswered: false, meantDay: undefined })
}

/** Nobody is asked twice about the day of one form. */
export const confirmDay = (submission: Submission, day: string) => { submission.meantDay = day }

/** For comparing and copying what people have entered: how far it is doesn't belong to that. */
export const submissionKeys = {
  RequestID: undefined, isOnItsWay: undefined, isUnanswered: undefined, at: undefined, isRefused: undefined, meantDay: undefined,
}

/** Whether it may be saved although no answer came, so far or any more. */
export const mayHaveBeenSaved = ({ isOnItsWay, isUnanswered }: Submission) => isOnItsWay === true || isUnanswered === true

/** Whether something that was sent from a page may be saved although no answer came. */
export const hasUncertainSubmission = ({ sent }: { sent?: () => readonly Submission[] }) => sent?.().some(mayHaveBeenSaved) === true

/**
 * Its page comes back. What was on its way when the app ended got no answer: so answers whoever has to tell of it. What can't be saved gets
 * a name of its own: a copied tab holds it too.
 */
export const resumeSubmission = (submission: Submission) => {
  const wasOnItsWay = submission.isOnItsWay === true
  if (mayHaveBeenSaved(submission)) Object.assign(submission, { isOnItsWay: false, isUnanswered: true })
  else submission.RequestID = newID()
  return wasOnItsWay
}

const submissionsInFlight = new Set<Submission>()

/** Nothing bears the time of a press that was refused. What may be saved stays at its day, as its form does. */
const setSubmissionTime = (submission: Submission) => {
  const now = formatTime()
  if (!submission.isUnanswered || submission.isRefused && submission.at?.slice(0, 10) === now.slice(0, 10)) submission.at = now
  submission.isRefused = false
}

/** A phone whose clock was wrong hears the right one with a refusal: what it sends is made anew then, with the day that it is. */
const callWithServerTime = async <Answer extends Reply>(
  submission: Submission, call: () => Promise<Answer>, tries = 3,
): Promise<Answer> => {
  const reply = await call()
  if (reply.ret !== requestExpired || tries < 2) return reply
  setSubmissionTime(submission)
  return callWithServerTime(submission, call, tries - 1)
}

/**
 * `call` sends the form as it is at that moment, and resolves to the reply.
 * Once the server has accepted the form, `onAccepted` starts a new submission in its place.
 */
export const sendSubmission = async <Answer extends Reply>(
  submission: Submission, call: () => Promise<Answer>, onAccepted = () => resetSubmission(submission),
) => {
  setSubmissionTime(submission)
  // The page is kept at this moment: a phone may end the app right after it.
  submission.isOnItsWay = true
  submissionsInFlight.add(submission)
  try {
    const reply = await callWithServerTime(submission, call)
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

/** The sign-in has expired: the server has done nothing of what was sent under this name. */
export const markNotSaved = (name: string) => {
  for (const submission of submissionsInFlight) if (submission.RequestID === name) submission.isOnItsWay = false
}
