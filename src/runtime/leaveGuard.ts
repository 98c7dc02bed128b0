import { onUnmounted, watch } from 'vue'
import { interceptBack } from '#src/runtime/backButton.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { currentPage, navigateBack, pages, usePage } from '#src/runtime/pages.ts'
import { hasUncertainSubmission } from '#src/runtime/submission.ts'
import { translate } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/txt.ts'

/** Goes on once whoever wants to leave a page has said whether what he entered may go. */
let leaveDecision: Promise<unknown> = Promise.resolve()

/**
 * For what is read between a press and what it changes: whoever goes back meanwhile has given that up. Nothing follows then, neither
 * a question on another page nor anything that is sent.
 */
export const ifStillOnPage = async <T>(reading: Promise<T>): Promise<T> => {
  const page = currentPage()
  const answer = await reading
  await leaveDecision
  return !page || pages.includes(page) ? answer : new Promise<never>(() => {})
}

/**
 * Whether the person agrees to lose what was entered. Whoever got no answer reads that it may be saved: else he would enter it
 * twice. Where a page holds several forms and only one goes, it names that one.
 */
export const confirmDropEntries = (question: string = txt('已录入的内容会被清空，是否继续？'), form?: { isUnanswered?: boolean }) => {
  const page = currentPage()
  const isMaybeSaved = form ? form.isUnanswered : page && hasUncertainSubmission(page)
  return showModal({ content: translate(isMaybeSaved ? txt('已录入的内容可能已保存，重新录入前请先核对。是否继续？') : question), danger: true })
}

/** Makes a page ask before the person leaves it, while it holds entries that would be lost. */
export const useLeaveGuard = (hasEntries: () => boolean, question?: string) => {
  const page = usePage()
  const wouldLoseEntries = () => !page.isFinished && hasEntries()
  let release = () => {}
  const leave = async () => await confirmDropEntries(question) ? navigateBack() : updateGuard()
  const updateGuard = (has = wouldLoseEntries()) => {
    release()
    if (has) release = interceptBack(() => { leaveDecision = leave() }, 'entries', page)
  }
  watch(wouldLoseEntries, updateGuard, { immediate: true })
  onUnmounted(() => release())
}
