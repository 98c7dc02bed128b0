import { onUnmounted, watch } from 'vue'
import { interceptBack } from '#src/runtime/backButton.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { currentPage, navigateBack, pages, usePage } from '#src/runtime/pages.ts'
import { hasUncertainSubmission } from '#src/runtime/submission.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

/** While the user is asked whether to leave a page and lose their input, this waits for the answer. */
let leaveDecision: Promise<unknown> = Promise.resolve()

/**
 * For data that is read between a press and the question or change that follows. If the user leaves the page meanwhile, this
 * never resolves: no question opens on another page, and nothing is sent.
 */
export const ifStillOnPage = async <T>(reading: Promise<T>): Promise<T> => {
  const page = currentPage()
  const answer = await reading
  await leaveDecision
  return !page || pages.includes(page) ? answer : new Promise<never>(() => {})
}

/**
 * Asks whether unsaved input may be lost, and resolves to the answer. If it was sent without a reply, the question says that
 * it may be saved already, since the user would otherwise enter it twice. Pass `form` if only one of several forms on the
 * page would be lost.
 */
export const confirmDropEntries = (question: string = txt('已录入的内容会被清空，是否继续？'), form?: { isUnanswered?: boolean }) => {
  const page = currentPage()
  const isMaybeSaved = form ? form.isUnanswered : page && hasUncertainSubmission(page)
  return showModal({ content: translate(isMaybeSaved ? txt('已录入的内容可能已保存，重新录入前请先核对。是否继续？') : question), danger: true })
}

/** While the page holds input that would be lost, leaving it opens a question first. */
export const useLeaveGuard = (hasEntries: () => boolean, question?: string) => {
  const page = usePage()
  const wouldLoseEntries = () => !page.isFinished && hasEntries()
  let release = () => {}
  const askToLeave = async () => await confirmDropEntries(question) ? navigateBack() : updateGuard()
  const updateGuard = (has = wouldLoseEntries()) => {
    release()
    if (has) release = interceptBack(() => { leaveDecision = askToLeave() }, 'entries', page)
  }
  watch(wouldLoseEntries, updateGuard, { immediate: true })
  onUnmounted(() => release())
}
