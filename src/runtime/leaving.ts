import { onUnmounted, watch } from 'vue'
import { coverPage } from '#src/runtime/covers.ts'
import { showModal } from '#src/runtime/dialogs.ts'
import { navigateBack, usePage } from '#src/runtime/pages.ts'
import { say } from '#src/runtime/translate.ts'
import { txt } from '#src/utils/written.ts'

/** Whether the person agrees to lose what was entered. */
export const mayDropEntries = (question: string = txt('已录入的内容会被清空，是否继续？')) => showModal({ content: say(question), danger: true })

/** Makes a page ask before the person leaves it, while it holds entries that would be lost. */
export const keepEntries = (hasEntries: () => boolean, question?: string) => {
  const page = usePage()
  const wouldLose = () => !page.isFinished && hasEntries()
  let release = () => {}
  const cover = (has = wouldLose()) => {
    release()
    if (has) release = coverPage(async () => await mayDropEntries(question) ? navigateBack() : cover(), false, page)
  }
  watch(wouldLose, cover, { immediate: true })
  onUnmounted(() => release())
}
