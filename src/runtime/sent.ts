import { late } from '#model/late.ts'
import { isDone, type Reply } from '#model/reply.ts'
import { formatTime } from '#src/utils/dates.ts'
import { newID } from '#src/utils/newID.ts'

/** How far something is that is sent from a form. It is kept with the form, and written here alone. */
export interface Sent {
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

export const newSent = (): Sent => ({ RequestID: newID() })

/** What is sent from here on is something new, even if no answer came to what was sent before. */
export const beginSent = (sent: Sent) => { Object.assign(sent, newSent(), { isOnItsWay: false, isUnanswered: false, meantDay: undefined }) }

/** Nobody is asked twice about the day of one form. */
export const confirmDay = (sent: Sent, day: string) => { sent.meantDay = day }

/** For comparing and copying what people have entered: how far it is doesn't belong to that. */
export const notEntered = {
  RequestID: undefined, isOnItsWay: undefined, isUnanswered: undefined, at: undefined, isRefused: undefined, meantDay: undefined,
}

/** Whether it may be saved although no answer came, so far or any more. */
export const mayBeSaved = ({ isOnItsWay, isUnanswered }: Sent) => isOnItsWay === true || isUnanswered === true

/** Whether something that was sent from a page may be saved although no answer came. */
export const mayHaveSaved = ({ sent }: { sent?: () => readonly Sent[] }) => sent?.().some(mayBeSaved) === true

/**
 * Its page comes back. What was on its way when the app ended got no answer: so answers whoever has to tell of it. What can't be saved gets
 * a name of its own: a copied tab holds it too.
 */
export const resumeSent = (sent: Sent) => {
  const wasOnItsWay = sent.isOnItsWay === true
  if (mayBeSaved(sent)) Object.assign(sent, { isOnItsWay: false, isUnanswered: true })
  else sent.RequestID = newID()
  return wasOnItsWay
}

const onTheirWay = new Set<Sent>()

/** Nothing bears the time of a press that was refused. What may be saved stays at its day, as its form does. */
const setTime = (sent: Sent) => {
  const now = formatTime()
  if (!sent.isUnanswered || sent.isRefused && sent.at?.slice(0, 10) === now.slice(0, 10)) sent.at = now
  sent.isRefused = false
}

/** A phone whose clock was wrong hears the right one with a refusal: what it sends is made anew then, with the day that it is. */
const atRightTime = async <Answer extends Reply>(sent: Sent, call: () => Promise<Answer>, tries = 3): Promise<Answer> => {
  const reply = await call()
  if (reply.ret !== late || tries < 2) return reply
  setTime(sent)
  return atRightTime(sent, call, tries - 1)
}

/**
 * Sends what `call` makes of the form at that moment, and answers the reply.
 * Once the server has taken it, its name is gone, and `taken` puts what comes next in its place.
 */
export const deliver = async <Answer extends Reply>(sent: Sent, call: () => Promise<Answer>, taken = () => beginSent(sent)) => {
  setTime(sent)
  // The page is kept at this moment: a phone may end the app right after it.
  sent.isOnItsWay = true
  onTheirWay.add(sent)
  try {
    const reply = await atRightTime(sent, call)
    if (isDone(reply)) {
      sent.isUnanswered = false
      taken()
    } else if (reply.ret) {
      sent.isRefused = true
    } else {
      sent.isUnanswered = true
    }
    return reply
  } finally {
    sent.isOnItsWay = false
    onTheirWay.delete(sent)
  }
}

/** The sign-in has expired: the server has done nothing of what was sent under this name. */
export const refuseSent = (name: string) => {
  for (const sent of onTheirWay) if (sent.RequestID === name) sent.isOnItsWay = false
}
