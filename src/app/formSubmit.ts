import { nextTick, onMounted } from 'vue'
import { isDone, type Reply } from '#model/reply.ts'
import { confirmFutureDate } from '#src/app/confirmFutureDate.ts'
import { translateTxt } from '#src/app/language.ts'
import { may, showNoPermission } from '#src/app/rights.ts'
import { refusedField } from '#src/app/textLimits.ts'
import { withSubmission, noAnswer, refusalReason } from '#src/datas/http.ts'
import { interceptBack } from '#src/runtime/backButton.ts'
import { whileLoading, whileSaving } from '#src/runtime/dialogs.ts'
import { dropPicture } from '#src/runtime/pictureStorage.ts'
import { ifStillOnPage } from '#src/runtime/leaveGuard.ts'
import { isOnTop, navigateBack, pages, usePageState, usePage } from '#src/runtime/pages.ts'
import type { TapOnNotice } from '#src/runtime/liveNotice.ts'
import { resetSubmission, sendSubmission, newSubmission, resumeSubmission, type Submission } from '#src/runtime/submission.ts'
import { useToast } from '#src/runtime/toast.ts'
import { txt } from '#src/utils/txt.ts'

/** Whether the person holds a right; says so when not. */
export const mayChange = (right: number) => {
  if (may(right)) return true
  showNoPermission()
  return false
}

/** What speaks against something. */
export interface RecheckableRefusal {
  /** It goes by what others may have changed since the page has read it. */
  mayBeOutdated?: boolean
}

/**
 * What speaks against something today: `renew` reads anew what others may have changed before anybody is refused for it.
 * What got no answer may have moved that itself: then only the server knows what is left.
 */
export const findLatestRefusal = async <Refusal extends RecheckableRefusal>(
  find: () => Refusal | undefined | Promise<Refusal | undefined>, renew: () => Promise<unknown>, isUnanswered = false,
) => {
  const refusal = await find()
  if (!refusal?.mayBeOutdated) return refusal
  if (isUnanswered) return undefined
  await ifStillOnPage(whileLoading(translateTxt('加载中'), renew))
  // What was read comes to a component with its next drawing.
  await nextTick()
  return find()
}

/** Sends something and answers the reply. */
export type SendForReply = <T>(call: () => Promise<Reply<T>>) => Promise<Reply<T>>

interface FormSubmitOptions {
  /** The forms of the page, where each of them is a document of its own. */
  forms?: () => Submission[]
  /** Shows anew what somebody else has saved since it was read. */
  onConflict?: () => Promise<unknown>
  /**
   * Reads anew what a refusal may have come from.
   * While something may be saved without an answer nothing is read: it is sent again as it was.
   */
  onRefused?: () => Promise<unknown>
  /** What is said where no answer came. */
  noAnswer?: string
}

/** What all pages do alike on which something is entered: speak, send it once, go on. */
export const useFormSubmit = ({ onConflict, onRefused, forms, noAnswer: lost = noAnswer }: FormSubmitOptions = {}) => {
  const page = usePage()
  const toast = useToast()
  // The page's own entry outlives a reload, as what was typed does; a sheet is filled in anew.
  const isPageForm = !page.kept.has('entry')
  const submission = isPageForm ? usePageState(newSubmission(), 'entry') : newSubmission()
  // Forms that an earlier build has kept may not fit the page: it is asked for them once it could be drawn.
  if (isPageForm) onMounted(() => { page.sent = forms ?? (() => [submission]) })
  /** Whether what was sent last may be saved although no answer came. */
  const isMaybeSaved = () => submission.isUnanswered === true
  const startNewSubmission = () => resetSubmission(submission)

  const show = (text: string, timer?: number, tap?: TapOnNotice) => toast.show({ type: 'text', text: translateTxt(text), timer, tap })

  /** Says something in passing; resolves when it is gone. A success stays in sight, whatever a further tap finds wrong. */
  const tell = async (text: string, timer?: number, tap?: TapOnNotice) => { if (!page.isFinished) await show(text, timer, tap) }

  /** These forms come back with their page: says so where one was on its way when the app ended. */
  const resume = (...sent: Submission[]) => { if (page.restored && sent.filter(resumeSubmission).length) void tell(lost) }
  if (isPageForm && !forms) resume(submission)

  /** Whether all texts can be saved as they were typed. Otherwise says why not, and leads to the field. */
  const hasValidTexts = () => {
    const refused = refusedField()
    if (!refused) return true
    void tell(refused.text)
    refused.field.focus()
    return false
  }

  /**
   * Whether it can be saved as it stands, and is meant for its day.
   * `send` asks so by itself; where a page has questions of its own, this one comes first.
   */
  const isAccepted = async (day = isPageForm ? page.bookedOn?.() : undefined, before?: string) =>
    hasValidTexts() && (!day || confirmFutureDate(submission, day, before))

  /** Sends one of the page's forms, and answers the reply; `taken` puts the next one in its place. */
  const sendForm = async <Answer extends Reply>(form: Submission, call: () => Promise<Answer>, taken?: () => void) => {
    const reply = await whileSaving(() => sendSubmission(form, () => withSubmission(form.RequestID, call, !isPageForm), taken))
    for (const path of reply.LostPictures ?? []) for (const kept of page.kept.values()) dropPicture(kept, path)
    return reply
  }

  /** Answers whatever the server replies to what `call` sends, for pages that go on from a refusal. */
  const sendForReply: SendForReply = call => sendForm(submission, call)

  /**
   * Answers the reply once the server has taken what `call` sends. Otherwise says why not, and the person may try again, also
   * with corrections: should the first try have been saved after all, the next one changes it.
   * `refusal` is the text for an answer without a reason, or finds the text itself; where it finds none, the page goes on from there.
   * Whoever has left the page before anything was sent has given it up.
   */
  const send = async <T>(call: () => Promise<Reply<T>>, refusal: string | ((reply: Reply<T>) => string | undefined) = txt('保存失败')) => {
    const isBlocked = () => submission.isOnItsWay || page.isFinished || !isOnTop(page)
    if (isBlocked() || !await isAccepted() || isBlocked()) return undefined
    const reply = await sendForReply(call)
    if (isDone(reply)) return reply
    const text = !reply.ret ? lost : typeof refusal === 'string' ? refusalReason(reply) || refusal : refusal(reply)
    if (text) void tell(text)
    if (reply.ret === -409) await onConflict?.()
    else if (reply.ret && !isMaybeSaved()) await onRefused?.()
    return undefined
  }

  /**
   * Tells of a success and goes on from the page, unless the person has left it meanwhile. Until then nothing is sent again, nor left
   * behind. Where it goes back several pages, `next` says how many: the phone's back key leads as far.
   */
  const finish = async (text: string, next: number | (() => unknown) = navigateBack, timer?: number) => {
    page.isFinished = true
    const goOn = typeof next === 'number' ? () => navigateBack(next) : next
    const release = typeof next === 'number' ? interceptBack(goOn, 'open', page) : undefined
    await show(text, timer, 'onlyEnds')
    release?.()
    if (isOnTop(page)) await goOn()
    // Another page may have opened above it.
    page.isFinished = !pages.includes(page)
  }

  return { tell, hasValidTexts, isAccepted, isMaybeSaved, resume, sendForm, sendForReply, send, startNewSubmission, finish }
}
