import { nextTick, onMounted } from 'vue'
import { isDone, type Reply } from '#model/reply.ts'
import { confirmFutureDate } from '#src/app/confirmFutureDate.ts'
import { translateTxt } from '#src/app/language.ts'
import { may, showNoPermission } from '#src/app/rights.ts'
import { findRefusedField } from '#src/app/textLimits.ts'
import { withSubmission, noReplyText, refusalReason } from '#src/datas/http.ts'
import { interceptBack } from '#src/runtime/backButton.ts'
import { whileLoading, whileSaving } from '#src/runtime/dialogs.ts'
import { removePictureFromRecord } from '#src/runtime/pictureStorage.ts'
import { ifStillOnPage } from '#src/runtime/leaveGuard.ts'
import { isOnTop, navigateBack, pages, usePageState, usePage } from '#src/runtime/pages.ts'
import type { TapOnNotice } from '#src/runtime/liveNotice.ts'
import { resetSubmission, sendSubmission, newSubmission, restoreSubmissionAfterReload, type Submission } from '#src/runtime/submission.ts'
import { useToast } from '#src/runtime/toast.ts'
import { txt } from '#src/utils/txt.ts'

/** Whether the user has the right. If not, shows a notice. */
export const mayOrNotify = (right: number) => {
  if (may(right)) return true
  showNoPermission()
  return false
}

export interface RecheckableRefusal {
  /** The reason depends on data that others may have changed since the page read them. */
  mayBeOutdated?: boolean
}

/**
 * Returns the reason to refuse an action, if there is one. If the reason `mayBeOutdated`, reads the latest data with `renew`
 * and checks again. After a try without a reply (`isUnanswered`) such a reason doesn't count: that try may itself have used
 * up the stock or balance, so only the server can decide.
 */
export const findLatestRefusal = async <Refusal extends RecheckableRefusal>(
  find: () => Refusal | undefined | Promise<Refusal | undefined>, renew: () => Promise<unknown>, isUnanswered = false,
) => {
  const refusal = await find()
  if (!refusal?.mayBeOutdated) return refusal
  if (isUnanswered) return undefined
  await ifStillOnPage(whileLoading(translateTxt('加载中'), renew))
  // Components get the new data with the next rendering, and `find` may read them there.
  await nextTick()
  return find()
}

export type SendForReply = <T>(call: () => Promise<Reply<T>>) => Promise<Reply<T>>

/** Short notices about the page, which vanish with it. */
export const useNotice = () => {
  const page = usePage()
  const toast = useToast()

  /** Shows a short notice, and resolves when it has vanished. Does nothing while `finish` shows a success. */
  const tell = async (text: string, timer?: number, tap?: TapOnNotice) => {
    if (!page.isFinished) await toast.show({ type: 'text', text: translateTxt(text), timer, tap })
  }

  /** Whether all texts can be saved as they were typed. If not, says why and goes to the field. */
  const hasValidTexts = () => {
    const refused = findRefusedField()
    if (!refused) return true
    void tell(refused.text)
    refused.field.focus()
    return false
  }

  return { tell, hasValidTexts }
}

interface FormSubmitOptions {
  /**
   * The submission of the page's own form survives a reload, as its fields do. A page has at most one such form. False for
   * forms on sheets, which begin empty each time, and for other actions, such as deleting a row.
   */
  isPageForm?: boolean
  /** The submissions of all forms on the page, if each form is a document of its own. */
  forms?: () => Submission[]
  /** Called if somebody else has changed the record first, to show their version. */
  onConflict?: () => Promise<unknown>
  /**
   * Called after a refusal, to reload the data that may have caused it. Not called while an earlier try may have been saved:
   * then the form has to be sent again unchanged.
   */
  onRefused?: () => Promise<unknown>
  /** The notice if no reply came. */
  noAnswer?: string
}

/** Sends a form only once at a time, shows notices, and leaves the page after a success. */
export const useFormSubmit = (
  { isPageForm = true, onConflict, onRefused, forms, noAnswer: noAnswerText = noReplyText }: FormSubmitOptions = {},
) => {
  const page = usePage()
  const toast = useToast()
  const { tell, hasValidTexts } = useNotice()
  // Phones have stored pages with this name, so it must never change.
  const submission = isPageForm ? usePageState(newSubmission(), 'entry') : newSubmission()
  // Only after the page was drawn: forms that an older build has stored may not fit the page, and `forms` could fail.
  if (isPageForm) onMounted(() => { page.sent = forms ?? (() => [submission]) })
  /** Whether the last try got no reply, so that the form may have been saved. */
  const isMaybeSaved = () => submission.isUnanswered === true
  const startNewSubmission = () => resetSubmission(submission)

  /** Restores submissions when their page is restored. If one was on its way when the app ended, says that no reply came. */
  const resume = (...submissions: Submission[]) => {
    if (page.restored && submissions.filter(restoreSubmissionAfterReload).length) void tell(noAnswerText)
  }
  if (isPageForm && !forms) resume(submission)

  /**
   * Whether all texts are valid, and the user confirms a date far ahead. `send` checks this itself; call it before `send`
   * only if the page asks further questions in between.
   */
  const isAccepted = async (day = isPageForm ? page.getDocumentDate?.() : undefined, savedDate?: string) =>
    hasValidTexts() && (!day || confirmFutureDate(submission, day, savedDate))

  /**
   * Sends one of several forms on the page. `onAccepted` runs once the server has accepted the form, and has to begin a new
   * submission if the form can be sent again. Without `onAccepted`, this happens by itself.
   */
  const sendForm = async <Answer extends Reply>(form: Submission, call: () => Promise<Answer>, onAccepted?: () => void) => {
    const reply = await whileSaving(() => sendSubmission(form, () => withSubmission(form.RequestID, call, !isPageForm), onAccepted))
    for (const path of reply.LostPictures ?? []) for (const kept of page.kept.values()) removePictureFromRecord(kept, path)
    return reply
  }

  /** Sends the form and returns every reply, for pages that handle refusals themselves. */
  const sendForReply: SendForReply = call => sendForm(submission, call)

  /**
   * Sends the form, unless the user has left the page. Returns the reply if the server has accepted the form, otherwise
   * shows why not. The user may correct the form and try again: if the first try was saved after all, the next one updates
   * it. `refusal` is the notice for a refusal without a reason, or a function that finds the notice; if it finds none, the
   * page handles the refusal itself.
   */
  const send = async <T>(call: () => Promise<Reply<T>>, refusal: string | ((reply: Reply<T>) => string | undefined) = txt('保存失败')) => {
    const isBlocked = () => submission.isOnItsWay || page.isFinished || !isOnTop(page)
    if (isBlocked() || !await isAccepted() || isBlocked()) return undefined
    const reply = await sendForReply(call)
    if (isDone(reply)) return reply
    const text = !reply.ret ? noAnswerText : typeof refusal === 'string' ? refusalReason(reply) || refusal : refusal(reply)
    if (text) void tell(text)
    if (reply.ret === -409) await onConflict?.()
    else if (reply.ret && !isMaybeSaved()) await onRefused?.()
    return undefined
  }

  /**
   * Shows a success, then runs `next` if the user is still on the page. Until then nothing can be sent again, and a reload
   * doesn't bring back the form. A number as `next` is how many pages to go back; the phone's back key then goes back as
   * many.
   */
  const finish = async (text: string, next: number | (() => unknown) = navigateBack, timer?: number) => {
    page.isFinished = true
    const runNext = typeof next === 'number' ? () => navigateBack(next) : next
    const releaseBackKey = typeof next === 'number' ? interceptBack(runNext, 'open', page) : undefined
    await toast.show({ type: 'text', text: translateTxt(text), timer, tap: 'onlyEnds' })
    releaseBackKey?.()
    if (isOnTop(page)) await runNext()
    // If `next` has opened another page above this one, this one can be used again later.
    page.isFinished = !pages.includes(page)
  }

  return { tell, hasValidTexts, isAccepted, isMaybeSaved, resume, sendForm, sendForReply, send, startNewSubmission, finish }
}
